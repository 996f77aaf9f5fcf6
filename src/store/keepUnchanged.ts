function isSameRecord(a: object, b: object): boolean {
  const keys = Object.keys(b);
  if (keys.length !== Object.keys(a).length) return false;
  return keys.every((key) => Object.is(a[key as keyof typeof a], b[key as keyof typeof b]));
}

/** The old record when the new one says the same, so that what shows it is not drawn again. */
export const sameOr = <T extends object>(previous: T | undefined, next: T): T =>
  previous && previous !== next && isSameRecord(previous, next) ? previous : next;

/** The same for a list, down to the list itself when nothing in it changed. */
export function keepUnchanged<T extends object>(previous: T[], next: T[], idOf: (item: T) => string): T[] {
  const known = new Map(previous.map((item) => [idOf(item), item]));
  const kept = next.map((item) => sameOr(known.get(idOf(item)), item));
  const isSameList = kept.length === previous.length && kept.every((item, index) => item === previous[index]);
  return isSameList ? previous : kept;
}
