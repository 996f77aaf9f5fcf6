/** A text that was sent to the server and may have arrived there, although no answer says so. */
interface OpenUpload {
  /** by which the server tells whether it did */
  id: string;
  text: string;
}

/** One conversation's draft; the short names are those of the stored text. */
export interface DraftEntry {
  /** the text on this device, null while it is not known */
  l: string | null;
  /** the server's copy as last seen */
  s: string;
  /** the server's time of that copy, 0 when unknown */
  t: number;
  u?: OpenUpload;
}

/** The server's copy. */
export interface ServerDraft {
  text: string;
  /** 0 when unknown */
  at: number;
  /** when it was written, by the server; `at` may be when it was listed */
  writtenAt?: number;
  /** the last text of this device's that the server has had, when it tells */
  arrived?: string;
}

export const NO_DRAFT: DraftEntry = { l: '', s: '', t: 0 };

export const isDraftDirty = ({ l, s, u }: DraftEntry): boolean => l !== null && (u !== undefined || l !== s);

interface Change {
  /** the lines of the old text from `start` up to `end` became `lines` */
  start: number;
  end: number;
  lines: string[];
}

const linesOf = (text: string) => (text ? text.split('\n') : []);

function changeOf(before: string[], after: string[]): Change {
  const limit = Math.min(before.length, after.length);
  let start = 0;
  while (start < limit && before[start] === after[start]) start += 1;
  let same = 0;
  while (same < limit - start && before.at(-1 - same) === after.at(-1 - same)) same += 1;
  return { start, end: before.length - same, lines: after.slice(start, after.length - same) };
}

/**
 * One text out of two that were both made of `base`. Whoever empties a field, or sends what stands in it, means the text
 * that they saw: what was written elsewhere meanwhile stays. Where both have changed the same lines all of them stay,
 * `mine` below.
 */
export function mergeTexts(base: string, mine: string, theirs: string): string {
  if (theirs === base || theirs === mine) return mine;
  if (mine === base) return theirs;
  const lines = linesOf(base);
  const here = changeOf(lines, linesOf(mine));
  const there = changeOf(lines, linesOf(theirs));
  const start = Math.min(here.start, there.start);
  const end = Math.max(here.end, there.end);
  const withMerged = (merged: string[]) => [...lines.slice(0, start), ...merged, ...lines.slice(end)].join('\n');

  const isSamePlace = here.start === there.start && here.end === there.end;
  for (const [upper, lower] of isSamePlace ? [] : [[there, here] as const, [here, there] as const]) {
    if (upper.end <= lower.start) {
      return withMerged([...upper.lines, ...lines.slice(upper.end, lower.start), ...lower.lines]);
    }
  }
  const versionOf = (change: Change) => [
    ...lines.slice(start, change.start),
    ...change.lines,
    ...lines.slice(change.end, end),
  ];
  const kept = versionOf(there);
  return withMerged([...kept, ...versionOf(here).filter((line) => !kept.includes(line))]);
}

/** Takes in what the server holds; the same entry when that is nothing new. */
export function mergeServerDraft(entry: DraftEntry, { text, at, arrived }: ServerDraft): DraftEntry {
  if (at > 0 && entry.t > 0 && at <= entry.t) return entry;
  const base = arrived ?? (entry.u?.text === text ? text : entry.s);
  return { l: mergeTexts(base, entry.l ?? entry.s, text), s: text, t: Math.max(entry.t, at) };
}
