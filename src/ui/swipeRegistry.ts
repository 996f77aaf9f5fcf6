/** The one swipe row of the app that is open, and the clicks that only closed it. */
interface OpenRow {
  key: string;
  element: HTMLElement;
  close: () => void;
}

/** how long after a drag or an action a click still belongs to it */
export const CLICK_SUPPRESSION_MS = 400;
const CROSS_ROW_SUPPRESSION_MS = 4 * CLICK_SUPPRESSION_MS;

let openRow: OpenRow | null = null;
let swallowClicksUntil = 0;
let listening: AbortController | null = null;
let idleTimer: ReturnType<typeof setTimeout> | undefined;

export const swallowClicksFor = (ms: number) => {
  swallowClicksUntil = performance.now() + ms;
};

function listen() {
  clearTimeout(idleTimer);
  if (listening) return;
  listening = new AbortController();
  const options = { capture: true, signal: listening.signal };
  document.addEventListener(
    'pointerdown',
    ({ target }) => {
      swallowClicksUntil = 0;
      if (!openRow || !(target instanceof Element) || openRow.element.contains(target)) return;
      openRow.close();
      if (target.closest('[data-vq-role="swipe"]')) swallowClicksFor(CROSS_ROW_SUPPRESSION_MS);
    },
    options,
  );
  document.addEventListener(
    'click',
    (event) => {
      if (performance.now() >= swallowClicksUntil) return;
      swallowClicksUntil = 0;
      event.preventDefault();
      event.stopPropagation();
    },
    options,
  );
  document.addEventListener('scroll', () => openRow?.close(), options);
}

/** Closes the row that was open before. */
export function registerOpenRow(row: OpenRow) {
  if (openRow && openRow.key !== row.key) openRow.close();
  openRow = row;
  listen();
}

export function closeOtherRows(key: string) {
  if (openRow && openRow.key !== key) openRow.close();
}

export function forgetOpenRow(key: string) {
  if (openRow?.key !== key) return;
  openRow = null;
  clearTimeout(idleTimer);
  idleTimer = setTimeout(() => {
    listening?.abort();
    listening = null;
  }, CROSS_ROW_SUPPRESSION_MS);
}
