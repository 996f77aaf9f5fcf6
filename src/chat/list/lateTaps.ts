/** From seeing a row to touching it people take at least this long. */
const AIMING_MS = 250;

/** The chat whose row stands at this height of the window, as the list was laid out at one time. */
export type RowAt = (clientY: number) => string | undefined;

/** Tells the taps that were aimed at another row than the one that has just moved to their place. */
export function createLateTaps({
  now = () => performance.now(),
  onDrawn = (run: () => void): unknown => requestAnimationFrame(run),
} = {}) {
  let left: { rowAt: RowAt; at: number }[] = [];
  const isRecent = ({ at }: { at: number }, time: number) => time - at < AIMING_MS;
  return {
    /** The rows have moved by themselves; `rowAt` is how they stood before. Nobody sees it before it is drawn. */
    noteMove(rowAt: RowAt): void {
      const move = { rowAt, at: now() };
      left = [...left.filter((earlier) => isRecent(earlier, now())), move];
      onDrawn(() => {
        move.at = now();
      });
    },
    /** `touchedAt`: a busy page hears of a touch some time after it. */
    isLate: (clientY: number, rowAt: RowAt, touchedAt: number): boolean =>
      left.some((move) => isRecent(move, touchedAt) && move.rowAt(clientY) !== rowAt(clientY)),
  };
}
