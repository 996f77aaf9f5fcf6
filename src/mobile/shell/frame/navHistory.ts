/**
 * The browser's history holds one entry for each page of the visible stack: its address is the page's path,
 * its state the page's index. All changes run one after the other, since a move back completes only with
 * its popstate event.
 */
const HISTORY_GO_TIMEOUT_MS = 800;

let expectedPops = 0;
let endMove: (() => void) | undefined;
let chain: Promise<void> = Promise.resolve();

const indexOf = (state: unknown): number => {
  const index = (state as { vq?: unknown } | null)?.vq;
  return typeof index === 'number' ? index : 0;
};

function enqueue(operation: () => void | Promise<void>): Promise<void> {
  chain = chain.then(operation).catch(() => {
    // A browser that refuses one change of its history must not block the next.
  });
  return chain;
}

function go(delta: number): Promise<void> {
  return new Promise((resolve) => {
    expectedPops += 1;
    const timer = setTimeout(() => {
      expectedPops = Math.max(0, expectedPops - 1);
      resolve();
    }, HISTORY_GO_TIMEOUT_MS);
    endMove = () => {
      clearTimeout(timer);
      resolve();
    };
    history.go(delta);
  });
}

export const pushHistoryEntry = (index: number, path: string) =>
  enqueue(() => history.pushState({ vq: index }, '', `#${path}`));

export const moveHistory = (delta: number) => enqueue(() => go(delta));

/** Makes the history show these pages. */
export const mirrorStackToHistory = (paths: string[]) =>
  enqueue(async () => {
    const current = indexOf(history.state);
    if (current > 0) await go(-current);
    for (const [index, path] of paths.entries()) {
      if (index === 0) history.replaceState({ vq: 0 }, '', `#${path}`);
      else history.pushState({ vq: index }, '', `#${path}`);
    }
  });

/** Calls `onMove` with the index that the user went to; moves of the app itself are left out. */
export function watchHistory(onMove: (index: number) => void): () => void {
  const onPop = (event: PopStateEvent) => {
    if (expectedPops > 0) {
      expectedPops -= 1;
      endMove?.();
      return;
    }
    onMove(indexOf(event.state));
  };
  window.addEventListener('popstate', onPop);
  return () => window.removeEventListener('popstate', onPop);
}
