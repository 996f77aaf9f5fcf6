import { isUnanswered } from '@/api/errorText';
import type { Moment } from '@/api/momentsApi';
import { withRetry } from '@/api/withRetry';
import { type MomentsContext, warn } from './momentsContext';
import { withChange, withComments, withoutMoment } from './momentsState';
import { endAllRequests, sendOnce } from './unsentText';

/** What is said under posts. */
export function createCommentActions({ api, getState, update, sameUser, noteChange }: MomentsContext) {
  /** comments that are being loaded: only the latest load of a post counts */
  const loads = new Map<string, symbol>();
  /** posts whose comments did not come */
  const missed = new Set<string>();

  async function ensureComments(id: string, force = false): Promise<void> {
    if (!force && (getState().comments[id] || loads.has(id))) return;
    const load = Symbol(id);
    loads.set(id, load);
    const isLatest = () => loads.get(id) === load;
    try {
      const comments = await api.listComments(id);
      if (!isLatest()) return;
      missed.delete(id);
      update((state) => (state.byId[id] ? withComments(state, id, comments) : state));
    } catch (error) {
      if (!isLatest()) return;
      warn('listComments', error);
      if (api.isMomentGone(error)) {
        missed.delete(id);
        update((state) => withoutMoment(state, id));
      } else {
        missed.add(id);
      }
    } finally {
      if (isLatest()) loads.delete(id);
    }
  }

  /** `target`: where it was written, as for `sendOnce` */
  async function addComment(momentID: string, content: string, target: string): Promise<boolean> {
    const isCurrent = sameUser();
    const sendAs = (requestID: string) => {
      const send = () => {
        if (!isCurrent()) throw new Error('somebody else has signed in');
        return api.addComment(momentID, content, requestID);
      };
      return withRetry(send, { isRetryable: (error) => isCurrent() && isUnanswered(error), sleep: api.sleep });
    };
    try {
      await sendOnce(target, content, sendAs, api.isCommentGone);
    } catch (error) {
      if (!isCurrent()) return false;
      warn('addComment', error);
      if (api.isMomentGone(error)) update((state) => withoutMoment(state, momentID));
      return false;
    }
    if (!isCurrent()) return true;
    noteChange();
    update((state) => withChange(state, momentID, ({ commentCount }) => ({ commentCount: commentCount + 1 })));
    await ensureComments(momentID, true);
    return true;
  }

  async function deleteComment(momentID: string, commentID: string): Promise<boolean> {
    const isCurrent = sameUser();
    endAllRequests();
    try {
      await api.deleteComment(commentID);
    } catch (error) {
      if (!api.isCommentGone(error)) {
        warn('deleteComment', error);
        return false;
      }
    }
    if (!isCurrent()) return true;
    noteChange();
    const { comments } = getState();
    const others = comments[momentID]?.filter(({ id }) => id !== commentID);
    if (others) update((state) => withComments(state, momentID, others));
    update((state) =>
      withChange(state, momentID, ({ commentCount }) => ({ commentCount: Math.max(0, commentCount - 1) })),
    );
    return true;
  }

  return {
    ensureComments,
    addComment,
    deleteComment,
    /** Asks again for the comments that did not come. */
    loadMissed: () => {
      for (const id of missed) void ensureComments(id, true);
    },
    /**
     * Which of these posts, as they come from the server, may have other comments than those held here. One that was
     * deleted and written anew leaves their number as it was: whoever wants to see how things are gets all of them anew.
     */
    changedAmong: (moments: readonly Moment[], isWanted: boolean) => {
      const { byId, comments } = getState();
      const isChanged = ({ id, commentCount }: Moment) =>
        missed.has(id) ||
        (comments[id] !== undefined && (byId[id]?.commentCount !== commentCount || (isWanted && commentCount > 0)));
      return moments.filter(isChanged);
    },
    reset: () => {
      for (const held of [loads, missed]) held.clear();
    },
  };
}
