import { endOf, resultOf } from '@/base/indexedDb';
import { type Pages, readEach, readPart, type StoredPages } from './storedPages';

/** One SQLite file. What is written stays in memory until `store`, which stores all of it or nothing. */
export abstract class StoredFile {
  protected stored: StoredPages;
  protected written: Pages = new Map();
  protected pageSize = 0;
  #storedSize = 0;
  #hasFailed = false;
  size = 0;

  constructor(stored: StoredPages) {
    this.stored = stored;
  }

  /** Comes first. */
  async load(): Promise<void> {
    const last = await this.stored.use('readonly', (pages) => resultOf(pages.openCursor(null, 'prev')));
    if (!last) return;
    this.pageSize = last.value.byteLength;
    this.size = Number(last.key) + this.pageSize;
    this.#storedSize = this.size;
  }

  protected pageStart(offset: number): number {
    return offset - (offset % this.pageSize);
  }

  /** Fills the target, which lies within the page; false when the file ends before. */
  protected fill(target: Uint8Array, offset: number, page: Uint8Array | undefined): boolean {
    const start = offset % this.pageSize;
    if (page) target.set(page.subarray(start, start + target.byteLength));
    else target.fill(0);
    return offset < this.size;
  }

  write(page: Uint8Array<ArrayBuffer>, offset: number): void {
    this.pageSize ||= page.byteLength;
    if (page.byteLength !== this.pageSize || offset % this.pageSize !== 0) throw new Error('not a whole page');
    this.written.set(offset, page);
    this.size = Math.max(this.size, offset + page.byteLength);
  }

  truncate(size: number): void {
    this.size = Math.min(this.size, size);
    for (const offset of this.written.keys()) if (offset >= size) this.written.delete(offset);
  }

  /** On failure the file is again what it was after the last success. */
  protected async store(): Promise<void> {
    try {
      if (this.#hasFailed) await this.#dropUnchanged();
      if (this.written.size === 0 && this.size === this.#storedSize) return;
      await this.stored.use('readwrite', (pages) => this.#storeIn(pages));
      this.#storedSize = this.size;
      this.#hasFailed = false;
    } catch (failure) {
      this.#hasFailed = true;
      this.size = this.#storedSize;
      throw failure;
    } finally {
      this.written.clear();
    }
  }

  #storeIn(pages: IDBObjectStore): Promise<void> {
    const { transaction } = pages;
    try {
      if (this.size < this.#storedSize || this.#hasFailed) pages.delete(IDBKeyRange.lowerBound(this.size));
      for (const [offset, page] of this.written) pages.put(page, offset);
      transaction.commit();
    } catch (failure) {
      // Short of memory, the browser may refuse one page, and would store those before it.
      transaction.abort();
      throw failure;
    }
    return endOf(transaction);
  }

  /**
   * After a failure the old pages are written back, as the browser may have stored the new ones all the same. Mostly it has
   * not: a full storage must not refuse what it holds.
   */
  async #dropUnchanged(): Promise<void> {
    const stored = await this.stored.use('readonly', (pages) => readEach(pages, [...this.written.keys()]));
    for (const [offset, page] of this.written) {
      if (stored.get(offset)?.every((byte, index) => byte === page[index])) this.written.delete(offset);
    }
  }

  /** Comes after each statement: what it has committed is stored then. */
  async settle(): Promise<void> {}

  /** The whole file as last stored. */
  async image(): Promise<Blob> {
    const pages = await this.stored.use('readonly', (stored) => readPart(stored, 0, this.#storedSize));
    const count = this.#storedSize / this.pageSize || 0;
    const nothing = new Uint8Array(this.pageSize);
    return new Blob(Array.from({ length: count }, (_, index) => pages.get(index * this.pageSize) ?? nothing));
  }

  close(): void {
    this.stored.close();
  }
}
