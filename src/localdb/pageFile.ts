import { StoredFile } from './storedFile';
import { type Pages, readEach, readPart } from './storedPages';

const BLOCK_PAGES = 16;
const BLOCKS_HELD = 4;
const PAGES_AHEAD = 64;
/** the first byte of a page that holds the places of a table's other pages */
const INNER_PAGE = 5;

/** A file whose pages are read when SQLite asks for them, for a SQLite that can wait. */
export class PageFile extends StoredFile {
  /** pages that were fetched together, by the offset of the first; the latest last */
  #blocks = new Map<number, Pages>();
  /** the page that comes after another one in its table, as far as that is known; both by their offset */
  #following = new Map<number, number>();
  /** pages that a scan will ask for next */
  #ahead: Pages = new Map();
  #latest = -1;

  async read(target: Uint8Array, offset: number): Promise<boolean> {
    const start = this.pageStart(offset);
    return this.fill(
      target,
      offset,
      this.written.get(start) ?? (offset < this.size ? await this.#load(start) : undefined),
    );
  }

  /** Every request takes its time, so each gets what will probably be wanted next. */
  async #load(start: number): Promise<Uint8Array | undefined> {
    const isScan = this.#following.get(this.#latest) === start;
    this.#latest = start;
    if (isScan && !this.#ahead.has(start)) this.#ahead = await this.#loadAhead(start);
    const page = this.#ahead.get(start) ?? (await this.#loadNear(start));
    // SQLite keeps what it has read.
    this.#ahead.delete(start);
    if (page) this.#noteOrder(page, start);
    return page;
  }

  /** The next pages of a table, which may lie anywhere in the file. */
  #loadAhead(start: number): Promise<Pages> {
    const offsets: number[] = [];
    for (let next: number | undefined = start; next !== undefined && offsets.length < PAGES_AHEAD; ) {
      offsets.push(next);
      next = this.#following.get(next);
    }
    return this.stored.use('readonly', (stored) => readEach(stored, offsets));
  }

  #noteOrder(page: Uint8Array, start: number): void {
    // The file's own header stands before the first one.
    const header = start === 0 ? 100 : 0;
    if (page[header] !== INNER_PAGE) return;
    const view = new DataView(page.buffer, page.byteOffset, page.byteLength);
    const offsetAt = (place: number) => (view.getUint32(place) - 1) * this.pageSize;
    let before: number | undefined;
    for (let cell = 0; cell < view.getUint16(header + 3); cell += 1) {
      const pointer = header + 12 + 2 * cell;
      const place = pointer + 2 <= page.byteLength ? view.getUint16(pointer) : page.byteLength;
      // A damaged page is for SQLite to find.
      if (place + 4 > page.byteLength) return;
      const offset = offsetAt(place);
      if (before !== undefined) this.#following.set(before, offset);
      before = offset;
    }
    if (before !== undefined) this.#following.set(before, offsetAt(header + 8));
  }

  async #loadNear(start: number): Promise<Uint8Array | undefined> {
    const first = start - (start % (BLOCK_PAGES * this.pageSize));
    const block = this.#blocks.get(first) ?? (await this.#loadBlock(first));
    this.#blocks.delete(first);
    this.#blocks.set(first, block);
    for (const oldest of this.#blocks.keys()) {
      if (this.#blocks.size <= BLOCKS_HELD) break;
      this.#blocks.delete(oldest);
    }
    return block.get(start);
  }

  #loadBlock(first: number): Promise<Pages> {
    return this.stored.use('readonly', (stored) => readPart(stored, first, first + BLOCK_PAGES * this.pageSize));
  }

  #forgetLoaded(): void {
    this.#blocks.clear();
    this.#ahead.clear();
  }

  override truncate(size: number): void {
    super.truncate(size);
    this.#forgetLoaded();
  }

  sync(): Promise<void> {
    // Some of them may be among those that are written now.
    this.#forgetLoaded();
    return this.store();
  }
}
