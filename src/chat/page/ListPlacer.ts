import { growthBelow, type HeldRow, heldRowsOf, lastRowOf, lowestRowOf, measureAgain } from './heldRows';
import type { ListGoal } from './listState';

const NEAR_NEWEST_PX = 48;
/** The line above the first unread message comes to stand this far down the visible area. */
const UNREAD_PLACE = 0.1;

/** Another page may lie over the chat, and a row that was added does not show at once. */
export const isShown = (element: Element) => element.getBoundingClientRect().height > 0;

const isNearNewest = (offset: number) => offset >= -NEAR_NEWEST_PX;

/**
 * Brings the message list to where it belongs, before the rows are seen; nobody else scrolls it. That is where its goal
 * lies, or else where the rows that are read stay in their place. Offset 0 shows the newest message, and what is added
 * above moves nothing.
 */
export class ListPlacer {
  readonly #view: HTMLElement;
  readonly #rows: HTMLElement;
  #goal?: ListGoal;
  /** on its way to the newest message: what arrives meanwhile belongs to it */
  #isGliding = false;
  /** the rows that are read */
  #held: HeldRow[] = [];
  /** the same after a turn of the phone and back */
  #lowest: HeldRow[] = [];
  /** the row that was tapped since, as it was */
  #tapped?: { row: Element; top: number; height: number };
  /** as the list was left last */
  #offset = 0;
  #width = 0;

  /** `view` scrolls, `rows` holds the messages in their blocks. */
  constructor(view: HTMLElement, rows: HTMLElement) {
    this.#view = view;
    this.#rows = rows;
  }

  /** a row that was asked for has to come into view */
  get isSeeking(): boolean {
    return this.#goal !== undefined && this.#goal.to !== 'newest';
  }

  get isNearNewest(): boolean {
    return this.#isGliding || isNearNewest(this.#view.scrollTop);
  }

  /** the row in the middle of what can be seen */
  get readRow(): Element | undefined {
    return this.#held[0]?.element;
  }

  /** Whoever looks for a message is called away by nothing that arrives. */
  goTo(goal: ListGoal): void {
    if (this.#goal?.to !== 'message' || goal.to === 'message') this.#goal = goal;
  }

  /** The list rests, or a person scrolls it: a found message need not be kept in the middle, nor a lost one waited for. */
  endSeeking(): void {
    this.#isGliding = false;
    if (this.isSeeking) this.#goal = undefined;
  }

  glideToNewest(): void {
    if (this.#view.scrollTop === 0) return;
    this.#isGliding = true;
    this.#view.scrollTo({ top: 0, behavior: 'smooth' });
  }

  /** Whoever leaves the newest end is not called back by what arrived there just now. */
  noteScroll(): void {
    const isLeaving = isNearNewest(this.#offset) && !isNearNewest(this.#view.scrollTop);
    if (isLeaving && this.#goal?.to === 'newest') this.#goal = undefined;
  }

  /** A row that grows by a tap, as a folded text does, grows downwards: that is where one reads on. */
  noteTap(row: Element): void {
    const { top, height } = row.getBoundingClientRect();
    this.#tapped = { row, top, height };
  }

  /** Tells whether the list went somewhere: it may have left its newest end, or reached it. */
  place(isFollowing: boolean): boolean {
    const isTurned = this.#view.clientWidth !== this.#width;
    if (!isTurned && this.#view.scrollTop !== this.#offset) this.#lowest = [];
    if (!isFollowing) this.#keepPlace(isTurned && this.#lowest.length > 0 ? this.#lowest : this.#held);
    const isOpened = this.#keepTop();
    return this.#goal ? this.#approach(this.#goal) : isOpened;
  }

  /** From now on the rows that can be seen stay where they are. */
  hold({ isFollowing, isMoving }: { isFollowing: boolean; isMoving: boolean }): void {
    const [view, rows] = [this.#view, this.#rows];
    [this.#offset, this.#width] = [view.scrollTop, view.clientWidth];
    // While the list moves the row in the middle has to do, should the phone be turned just then.
    if (isMoving) this.#lowest = [];
    else this.#lowest = this.#lowest.length > 0 ? measureAgain(this.#lowest, rows) : lowestRowOf(view, rows);
    // Rows that are added while the list follows lie below the last one, should the reader have left by then.
    this.#held = isFollowing ? lastRowOf(rows) : heldRowsOf(view, rows, isMoving);
  }

  /** Makes up for what has changed below the rows. A list that became shorter may have moved by itself. */
  #keepPlace(held: readonly HeldRow[]): void {
    const growth = growthBelow(held, this.#rows);
    if (Math.abs(growth) < 0.5) return;
    const { scrollTop } = this.#view;
    this.#view.scrollTop = (growth < 0 ? Math.min(scrollTop, this.#offset) : scrollTop) - growth;
  }

  #keepTop(): boolean {
    const before = this.#tapped;
    this.#tapped = undefined;
    const now = before?.row.getBoundingClientRect();
    if (!before || !now || now.height <= before.height) return false;
    this.#scrollBy(now.top - before.top);
    return true;
  }

  #approach(goal: ListGoal): boolean {
    if (goal.to === 'newest') {
      this.#goal = undefined;
      this.#view.scrollTop = 0;
      return true;
    }
    const row = this.#rowOf(goal.id);
    if (!row || !isShown(row)) return false;
    const visible = this.#view.getBoundingClientRect();
    if (goal.to === 'unread') {
      this.#goal = undefined;
      const line = row.parentElement?.querySelector('[data-vq-role="unread-divider"]') ?? row;
      this.#scrollBy(line.getBoundingClientRect().top - (visible.top + visible.height * UNREAD_PLACE));
    } else {
      // It stays the goal: its neighbours still grow.
      const { top, height } = row.getBoundingClientRect();
      this.#scrollBy(top + height / 2 - (visible.top + visible.height / 2));
    }
    return true;
  }

  #rowOf(messageID: string): HTMLElement | undefined {
    const rows = this.#rows.querySelectorAll<HTMLElement>('[data-msg-id]');
    return [...rows].find(({ dataset }) => dataset.msgId === messageID);
  }

  #scrollBy(distance: number): void {
    if (Math.abs(distance) > 1) this.#view.scrollTop += distance;
  }
}
