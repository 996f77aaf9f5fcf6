const REMEMBERED_MAX = 1000;

/** By what it is a picture of: the URL under which it was shown first. The browser still holds it. */
const shown = new Map<string, string>();

/** Whoever draws the picture again, perhaps larger, need not begin with an empty place. */
export const shownPictureOf = (source: string): string | undefined => shown.get(source);

export function noteShownPicture(source: string, url: string): void {
  if (shown.has(source)) return;
  shown.set(source, url);
  const [oldest] = shown.keys();
  if (shown.size > REMEMBERED_MAX && oldest !== undefined) shown.delete(oldest);
}

/** Takes the place of the first one. */
export function noteSharperPicture(source: string, url: string): void {
  shown.delete(source);
  noteShownPicture(source, url);
}
