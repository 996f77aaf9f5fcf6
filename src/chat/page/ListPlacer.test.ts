// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ListPlacer } from './ListPlacer';

const VIEW_PX = 400;
const ROW_PX = 40;
const COUNT = 100;

let view: HTMLElement;
let rows: HTMLElement;
let placer: ListPlacer;

const heightOf = (element: Element): number =>
  element === view
    ? VIEW_PX
    : Number(element.getAttribute('data-height')) ||
      [...element.children].reduce((sum, part) => sum + heightOf(part), 0);

/** Laid out from the lower edge, as the browser does it. */
function bottomOf(element: Element): number {
  if (element === view) return VIEW_PX;
  if (element === rows) return VIEW_PX - view.scrollTop;
  let bottom = element.parentElement ? bottomOf(element.parentElement) : 0;
  for (let next = element.nextElementSibling; next; next = next.nextElementSibling) bottom -= heightOf(next);
  return bottom;
}

const rowOf = (n: number) => rows.querySelector<HTMLElement>(`[data-msg-id="m${n}"]`) as HTMLElement;
const topOf = (element: Element) => element.getBoundingClientRect().top;
const append = (n: number) =>
  rows.lastElementChild?.insertAdjacentHTML(
    'beforeend',
    `<p><span data-msg-id="m${n}" data-height="${ROW_PX}"></span></p>`,
  );

/** What the list does in each frame. */
function place({ isFollowing = view.scrollTop === 0, isMoving = false } = {}) {
  const isMoved = placer.place(isFollowing);
  placer.hold({ isFollowing: view.scrollTop === 0, isMoving });
  return isMoved;
}
function scrollTo(offset: number) {
  view.scrollTop = offset;
  placer.noteScroll();
}

beforeEach(() => {
  vi.spyOn(Element.prototype, 'getBoundingClientRect').mockImplementation(function (this: Element) {
    return new DOMRect(0, bottomOf(this) - heightOf(this), 0, heightOf(this));
  });
  view = document.createElement('main');
  rows = view.appendChild(document.createElement('div'));
  rows.append(document.createElement('div'));
  for (let n = 0; n < COUNT; n += 1) append(n);
  placer = new ListPlacer(view, rows);
  place();
});
afterEach(() => vi.restoreAllMocks());

test('the row that is read stays where it is, whatever comes, grows or goes below it', () => {
  scrollTo(-1000);
  place();
  const top = topOf(rowOf(70));
  append(COUNT);
  rowOf(90).dataset.height = '300';
  rowOf(95).parentElement?.remove();
  expect(topOf(rowOf(70))).not.toBe(top);
  expect(place()).toBe(false);
  expect(topOf(rowOf(70))).toBe(top);
  // when it is deleted itself, the one before it does
  const before = topOf(rowOf(69));
  rowOf(70).parentElement?.remove();
  place();
  expect(topOf(rowOf(69))).toBe(before);
});

test('a text that is unfolded goes on below, also at the newest end; folded again, its end stays', () => {
  const text = rowOf(COUNT - 1);
  const top = topOf(text);
  placer.noteTap(text);
  text.dataset.height = '3000';
  expect(place()).toBe(true);
  expect([topOf(text), view.scrollTop]).toEqual([top, ROW_PX - 3000]);

  scrollTo(-100);
  place();
  const end = bottomOf(text);
  placer.noteTap(text);
  text.dataset.height = String(ROW_PX);
  expect(place()).toBe(false);
  expect(bottomOf(text)).toBe(end);
});

test('a turn of the phone and back leaves the lowest row in view', () => {
  scrollTo(-1000);
  place();
  const lowest = rowOf(74);
  expect(bottomOf(lowest)).toBe(VIEW_PX);
  for (const [width, height] of [
    [800, 20],
    [400, ROW_PX],
  ] as const) {
    vi.spyOn(view, 'clientWidth', 'get').mockReturnValue(width);
    for (let n = 0; n < COUNT; n += 1) rowOf(n).dataset.height = String(height);
    place();
    expect(bottomOf(lowest)).toBe(VIEW_PX);
  }
});

test('a new message is gone to, but calls nobody back who has just left', () => {
  scrollTo(-30);
  place();
  placer.goTo({ to: 'newest' });
  expect(place()).toBe(true);
  expect(view.scrollTop).toBe(0);
  placer.goTo({ to: 'newest' });
  scrollTo(-100);
  expect(place()).toBe(false);
  expect(view.scrollTop).toBe(-100);
});

test('a found message stays in the middle until the list rests, whatever arrives', () => {
  const middleOf = (element: Element) => topOf(element) + heightOf(element) / 2;
  placer.goTo({ to: 'message', id: 'm50' });
  expect(place()).toBe(true);
  expect(middleOf(rowOf(50))).toBe(VIEW_PX / 2);
  rowOf(50).dataset.height = '100';
  placer.goTo({ to: 'newest' });
  place();
  expect(middleOf(rowOf(50))).toBe(VIEW_PX / 2);

  placer.endSeeking();
  const top = topOf(rowOf(50));
  rowOf(48).dataset.height = '100';
  expect(place()).toBe(false);
  expect(topOf(rowOf(50))).toBe(top);
  placer.goTo({ to: 'newest' });
  place();
  expect(view.scrollTop).toBe(0);
});

test('the line above the first unread message is gone to once, when it shows', () => {
  placer.goTo({ to: 'unread', id: 'm50' });
  rowOf(50).dataset.height = '0';
  expect(place()).toBe(false);
  rowOf(50).dataset.height = String(ROW_PX);
  rowOf(50).insertAdjacentHTML('beforebegin', '<hr data-vq-role="unread-divider" data-height="20">');
  expect(place()).toBe(true);
  expect(topOf(rowOf(50))).toBe(VIEW_PX / 10 + 20);
  scrollTo(-100);
  expect(place()).toBe(false);
});
