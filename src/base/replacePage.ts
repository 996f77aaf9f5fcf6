/**
 * Has the browser load a page in the place of this one. While that one is on its way, Chromium calls it off at every
 * move in the history, be it somebody's or the app's own, and a page that has ended stays: then it is asked for again,
 * a moment later, since what is asked for during the move may get lost with it.
 */
export function replacePage(load: () => void): void {
  window.addEventListener('popstate', () => setTimeout(load, 100));
  load();
}
