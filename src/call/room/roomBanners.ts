/** How long a trouble lasts before it shows, and how long what shows stays. */
export const ROOM_HEALTH_TUNING = {
  showDebounceMs: 1500,
  minShowMs: 2000,
  icePollMs: 1000,
  peerStallMs: 6000,
} as const;

interface BannerActions {
  onShow(): void;
  onHide(): void;
}

/** A banner that neither flickers nor shows for a hiccup. */
export function createDebouncedBanner({ onShow, onHide }: BannerActions) {
  const { showDebounceMs, minShowMs } = ROOM_HEALTH_TUNING;
  let shownAt: number | null = null;
  let showing: ReturnType<typeof setTimeout> | undefined;
  let hiding: ReturnType<typeof setTimeout> | undefined;
  let disposed = false;

  const cancelShow = () => {
    clearTimeout(showing);
    showing = undefined;
  };
  const cancelHide = () => {
    clearTimeout(hiding);
    hiding = undefined;
  };
  const show = () => {
    cancelShow();
    shownAt = Date.now();
    onShow();
  };
  const hide = () => {
    cancelHide();
    shownAt = null;
    onHide();
  };

  return {
    isShown: () => shownAt !== null,
    set(isWanted: boolean, isImmediate = false) {
      if (disposed) return;
      if (isWanted) {
        cancelHide();
        if (shownAt !== null) return;
        if (isImmediate) show();
        else showing ??= setTimeout(show, showDebounceMs);
        return;
      }
      cancelShow();
      if (shownAt === null || hiding) return;
      const left = shownAt + minShowMs - Date.now();
      if (left <= 0) hide();
      else hiding = setTimeout(hide, left);
    },
    dispose() {
      disposed = true;
      cancelShow();
      cancelHide();
    },
  };
}

interface PeerTroubles {
  isGone: boolean;
  isLost: boolean;
  isStalled: boolean;
  /** while this side is down nothing can be said about the other one */
  isSelfDown: boolean;
}

/** Says that the other side is away, for whatever reason. */
export function createPeerDownBanner(actions: BannerActions) {
  const banner = createDebouncedBanner(actions);
  let troubles: PeerTroubles = { isGone: false, isLost: false, isStalled: false, isSelfDown: false };
  const update = (change: Partial<PeerTroubles>) => {
    troubles = { ...troubles, ...change };
    const { isGone, isLost, isStalled, isSelfDown } = troubles;
    banner.set(isGone || isLost || (isStalled && !isSelfDown), isGone);
  };
  return {
    update,
    isGone: () => troubles.isGone,
    isShown: banner.isShown,
    clear: () => update({ isGone: false, isLost: false, isStalled: false }),
    dispose: banner.dispose,
  };
}

/** Tells from a growing count whether anything still arrives. */
export function createStallDetector(stallMs: number) {
  let last: { count: number; since: number } | undefined;
  return (count: number | undefined, now: number): boolean => {
    if (count === undefined) {
      last = undefined;
      return false;
    }
    if (last?.count !== count) {
      last = { count, since: now };
      return false;
    }
    return now - last.since >= stallMs;
  };
}
