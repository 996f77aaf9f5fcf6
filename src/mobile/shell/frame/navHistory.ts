import { createLane } from '@/base/lane';

/**
 * The browser's history holds one entry for each page of the visible stack: its address is the page's path,
 * its state the page's index. All changes run one after the other, since a move back completes only with
 * its popstate event.
 *
 * While something lies over a tab's root there is one entry more, the guard: without it "back" would leave the app.
 */
const HISTORY_GO_TIMEOUT_MS = 800;
/** A slow device may answer that late; later than this the move has been refused. */
const HISTORY_GO_LATE_MS = 10_000;

interface OwnMove {
  index: number;
  startedAt: number;
}

/** Where the app's own moves lead to, until the browser has answered them. */
let ownMoves: OwnMove[] = [];
let endMove: (() => void) | undefined;
const inOrder = createLane();
let isGuarded = false;

const indexOf = (state: unknown): number => {
  const index = (state as { vq?: unknown } | null)?.vq;
  return typeof index === 'number' ? index : 0;
};

const enqueue = (operation: () => void | Promise<void>): Promise<void> =>
  inOrder(operation).catch(() => {
    // A browser may refuse a change of its history.
  });

function go(delta: number): Promise<void> {
  return new Promise((resolve) => {
    ownMoves.push({ index: indexOf(history.state) + delta, startedAt: Date.now() });
    const timer = setTimeout(resolve, HISTORY_GO_TIMEOUT_MS);
    endMove = () => {
      clearTimeout(timer);
      resolve();
    };
    history.go(delta);
  });
}

export const pushHistoryEntry = (index: number, path: string) =>
  enqueue(() => {
    // A page takes the place of the guard.
    if (isGuarded) history.replaceState({ vq: index }, '', `#${path}`);
    else history.pushState({ vq: index }, '', `#${path}`);
    isGuarded = false;
  });

export const moveHistory = (delta: number) => enqueue(() => go(delta));

/** Puts the guard over the root's entry or takes it away. */
export const guardHistory = (wanted: boolean) =>
  enqueue(() => {
    if (wanted === isGuarded) return;
    isGuarded = wanted;
    if (!wanted) return go(-1);
    history.pushState({ vq: 1 }, '');
  });

/** Goes forward to the guard that the user has just left. */
export const restoreGuard = () =>
  enqueue(() => {
    isGuarded = true;
    return go(1);
  });

/** Makes the history show these pages. */
export const mirrorStackToHistory = (paths: string[]) =>
  enqueue(async () => {
    isGuarded = false;
    const current = indexOf(history.state);
    // as after a reload
    if (current > 0 && current === paths.length - 1 && location.hash === `#${paths[current]}`) return;
    if (current > 0) await go(-current);
    for (const [index, path] of paths.entries()) {
      if (index === 0) history.replaceState({ vq: 0 }, '', `#${path}`);
      else history.pushState({ vq: index }, '', `#${path}`);
    }
  });

interface HistoryWatcher {
  /** the user went to the entry with this index */
  onMove: (index: number) => void;
  /** a slow browser has answered a move of the app only now, after further changes */
  onLateAnswer: (index: number) => void;
  /** the user went back from the guard */
  onGuardLeft: () => void;
}

/** Tells of the user's moves; those of the app itself are left out. */
export function watchHistory({ onMove, onLateAnswer, onGuardLeft }: HistoryWatcher): () => void {
  const onPop = (event: PopStateEvent) => {
    const arrived = indexOf(event.state);
    const now = Date.now();
    const position = ownMoves.findIndex(
      ({ index, startedAt }) => index === arrived && now < startedAt + HISTORY_GO_LATE_MS,
    );
    const own = ownMoves[position];
    if (own) {
      // the browser answers in order: those before this one are answered too
      ownMoves = ownMoves.slice(position + 1);
      if (now < own.startedAt + HISTORY_GO_TIMEOUT_MS) endMove?.();
      else onLateAnswer(arrived);
      return;
    }
    const hasLeftGuard = isGuarded && event.state !== null;
    isGuarded = false;
    if (hasLeftGuard) onGuardLeft();
    else onMove(arrived);
  };
  window.addEventListener('popstate', onPop);
  return () => window.removeEventListener('popstate', onPop);
}
