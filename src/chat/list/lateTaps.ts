/** From seeing a row to touching it people take at least this long. */
const AIMING_MS = 250;

/** The chat whose row stands at this height of the window, as the list was laid out at one time. */
export type RowAt = (clientY: number) => string | undefined;

/** Tells which chat a tap was aimed at when the rows have moved just before it. */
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
    /** Nothing when no row has moved since. `touchedAt`: a busy page hears of a touch some time after it. */
    aimedAt: (clientY: number, touchedAt: number): string | undefined =>
      left.find((move) => isRecent(move, touchedAt))?.rowAt(clientY),
  };
}
