/** From seeing a row to touching it people take at least this long. */
const AIMING_MS = 250;

/** The chat whose row stands at this height of the window, as the list was laid out at one time. */
export type RowAt = (clientY: number) => string | undefined;

/** Tells the taps that were aimed at another row than the one that has just moved to their place. */
export function createLateTaps(now = () => performance.now()) {
  let left: { rowAt: RowAt; at: number }[] = [];
  const isRecent = ({ at }: { at: number }) => now() - at < AIMING_MS;
  return {
    /** The rows have moved by themselves; `rowAt` is how they stood before. */
    noteMove(rowAt: RowAt): void {
      left = [...left.filter(isRecent), { rowAt, at: now() }];
    },
    isLate: (clientY: number, rowAt: RowAt): boolean =>
      left.some((move) => isRecent(move) && move.rowAt(clientY) !== rowAt(clientY)),
  };
}
