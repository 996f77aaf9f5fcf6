import { type MomentsContext, warn } from './momentsContext';
import { withChange, withoutMoment } from './momentsState';

/** Hearts: shown at once, settled later. */
export function createLikeActions({ api, getState, update, sameUser }: MomentsContext) {
  const running = new Set<string>();
  /** when the user last tapped a heart: an answer that was asked for before knows less */
  const tappedAt = new Map<string, number>();
  let clock = 0;
  const note = (id: string) => {
    clock += 1;
    tappedAt.set(id, clock);
  };

  /** Gives false when it failed, and nothing when nothing was tried. */
  async function toggleLike(id: string): Promise<boolean | undefined> {
    const moment = getState().byId[id];
    if (!moment || moment.interactionsDisabled || running.has(id)) return undefined;
    const isCurrent = sameUser();
    const show = (liked: boolean) =>
      update((state) =>
        withChange(state, id, ({ likeCount }) => ({ liked, likeCount: Math.max(0, likeCount + (liked ? 1 : -1)) })),
      );
    const target = !moment.liked;
    running.add(id);
    note(id);
    show(target);
    try {
      await (target ? api.like(id) : api.unlike(id));
      return true;
    } catch (error) {
      if (!isCurrent()) return undefined;
      if (api.isMomentGone(error)) {
        update((state) => withoutMoment(state, id));
        return true;
      }
      show(!target);
      warn('toggleLike', error);
      return false;
    } finally {
      if (isCurrent()) {
        running.delete(id);
        note(id);
      }
    }
  }

  return {
    toggleLike,
    /** Gives the question whether the heart of a post was tapped since now. */
    tappedSince: () => {
      const before = clock;
      return (id: string) => (tappedAt.get(id) ?? 0) > before;
    },
    reset: () => {
      running.clear();
      tappedAt.clear();
    },
  };
}
