import { openObjectStore, resultOf } from '@/base/indexedDb';

export const PAGES_STORE = 'pages';
const BLOCK_PAGES = 16;
const BLOCKS_HELD = 4;
const PAGES_AHEAD = 64;
/** the first byte of a page that holds the places of a table's other pages */
const INNER_PAGE = 5;

function completed(transaction: IDBTransaction): Promise<void> {
  return new Promise((resolve, reject) => {
    transaction.oncomplete = () => resolve();
    transaction.onabort = () => reject(transaction.error ?? new DOMException('storing was aborted', 'AbortError'));
  });
}

/** How it shows that the browser has closed the connection: its disk was short, or a phone had paused the app. */
const CLOSED = ['InvalidStateError', 'AbortError', 'UnknownError'];
const isClosed = (failure: unknown) => failure instanceof DOMException && CLOSED.includes(failure.name);

export class FileLocked extends Error {}

/** Holds the file's name for this worker; resolves to the release, rejects at once when somebody else holds it. */
function lockFile(name: string): Promise<() => void> {
  // Web views without locks have one connection at most: the IM core then opens a single file.
  if (!navigator.locks) return Promise.resolve(() => {});
  return new Promise((resolve, reject) => {
    navigator.locks
      .request(`vrelmoot-localdb:${name}`, { ifAvailable: true }, (lock) => {
        if (!lock) throw new FileLocked(`${name} is open in another place`);
        return new Promise<void>((release) => resolve(release));
      })
      .catch(reject);
  });
}

/** Waits for whoever still closes it. */
export async function deletePageFile(name: string): Promise<void> {
  await resultOf(indexedDB.deleteDatabase(name));
}

/**
 * The pages of one SQLite file in an object database of their own, keyed by their offset.
 * What is written stays in memory until `sync`, which stores all of it or nothing.
 */
export class PageFile {
  #name: string;
  #database: IDBDatabase;
  #unlock: () => void;
  #written = new Map<number, Uint8Array>();
  #storedSize: number;
  #pageSize: number;
  #hasFailed = false;
  /** pages that were fetched together, by the offset of the first; the latest last */
  #blocks = new Map<number, Map<number, Uint8Array>>();
  /** the page that comes after another one in its table, as far as that is known; both by their offset */
  #following = new Map<number, number>();
  /** pages that a scan will ask for next */
  #ahead = new Map<number, Uint8Array>();
  #latest = -1;
  size: number;

  private constructor(name: string, database: IDBDatabase, unlock: () => void, size: number, pageSize: number) {
    this.#name = name;
    this.#database = database;
    this.#unlock = unlock;
    this.#storedSize = size;
    this.#pageSize = pageSize;
    this.size = size;
  }

  static async open(name: string): Promise<PageFile> {
    const unlock = await lockFile(name);
    try {
      const database = await openObjectStore(name, PAGES_STORE);
      const last = await resultOf(database.transaction(PAGES_STORE).objectStore(PAGES_STORE).openCursor(null, 'prev'));
      const pageSize: number = last?.value.byteLength ?? 0;
      return new PageFile(name, database, unlock, last ? Number(last.key) + pageSize : 0, pageSize);
    } catch (failure) {
      unlock();
      throw failure;
    }
  }

  /** Begins again over a new connection when the browser has closed this one. */
  async #use<T>(mode: IDBTransactionMode, work: (pages: IDBObjectStore) => Promise<T>): Promise<T> {
    const run = () =>
      work(this.#database.transaction(PAGES_STORE, mode, { durability: 'relaxed' }).objectStore(PAGES_STORE));
    try {
      return await run();
    } catch (failure) {
      if (!isClosed(failure)) throw failure;
      this.#database.close();
      this.#database = await openObjectStore(this.#name, PAGES_STORE);
      return run();
    }
  }

  /** Fills the target, which lies within one page; false when the file ends before. */
  async read(target: Uint8Array, offset: number): Promise<boolean> {
    if (offset >= this.size) {
      target.fill(0);
      return false;
    }
    const start = offset - (offset % this.#pageSize);
    const page = this.#written.get(start) ?? (await this.#load(start));
    if (page) target.set(page.subarray(offset - start, offset - start + target.byteLength));
    else target.fill(0);
    return true;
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
  #loadAhead(start: number): Promise<Map<number, Uint8Array>> {
    const offsets: number[] = [];
    for (let next: number | undefined = start; next !== undefined && offsets.length < PAGES_AHEAD; ) {
      offsets.push(next);
      next = this.#following.get(next);
    }
    return this.#use('readonly', async (stored) => {
      const pages = await Promise.all(offsets.map((offset) => resultOf<Uint8Array | undefined>(stored.get(offset))));
      return new Map(offsets.flatMap((offset, index) => (pages[index] ? [[offset, pages[index]]] : [])));
    });
  }

  #noteOrder(page: Uint8Array, start: number): void {
    // The file's own header stands before the first one.
    const header = start === 0 ? 100 : 0;
    if (page[header] !== INNER_PAGE) return;
    const view = new DataView(page.buffer, page.byteOffset, page.byteLength);
    const offsetAt = (place: number) => (view.getUint32(place) - 1) * this.#pageSize;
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
    const first = start - (start % (BLOCK_PAGES * this.#pageSize));
    const block = this.#blocks.get(first) ?? (await this.#loadBlock(first));
    this.#blocks.delete(first);
    this.#blocks.set(first, block);
    for (const oldest of this.#blocks.keys()) {
      if (this.#blocks.size <= BLOCKS_HELD) break;
      this.#blocks.delete(oldest);
    }
    return block.get(start);
  }

  async #loadBlock(first: number): Promise<Map<number, Uint8Array>> {
    const range = IDBKeyRange.bound(first, first + BLOCK_PAGES * this.#pageSize, false, true);
    const [offsets, pages] = await this.#use('readonly', (stored) =>
      Promise.all([resultOf(stored.getAllKeys(range)), resultOf(stored.getAll(range))]),
    );
    return new Map(offsets.map((offset, index) => [Number(offset), pages[index]]));
  }

  #forgetLoaded(): void {
    this.#blocks.clear();
    this.#ahead.clear();
  }

  write(page: Uint8Array, offset: number): void {
    this.#pageSize ||= page.byteLength;
    if (page.byteLength !== this.#pageSize || offset % this.#pageSize !== 0) throw new Error('not a whole page');
    this.#written.set(offset, page);
    this.size = Math.max(this.size, offset + page.byteLength);
  }

  truncate(size: number): void {
    this.size = Math.min(this.size, size);
    this.#forgetLoaded();
    for (const offset of this.#written.keys()) if (offset >= size) this.#written.delete(offset);
  }

  /** On failure the file is again what it was after the last successful sync. */
  async sync(): Promise<void> {
    if (this.#hasFailed) await this.#dropUnchanged();
    // Some of them may be among those that are written now.
    this.#forgetLoaded();
    if (this.#written.size === 0 && this.size === this.#storedSize) return;
    try {
      await this.#use('readwrite', (pages) => {
        if (this.size < this.#storedSize) pages.delete(IDBKeyRange.lowerBound(this.size));
        for (const [offset, page] of this.#written) pages.put(page, offset);
        pages.transaction.commit();
        return completed(pages.transaction);
      });
      this.#storedSize = this.size;
      this.#hasFailed = false;
    } catch (failure) {
      this.#hasFailed = true;
      this.size = this.#storedSize;
      throw failure;
    } finally {
      this.#written.clear();
    }
  }

  /** After a failed commit SQLite writes the old pages back. They are stored: a full storage must not refuse them. */
  async #dropUnchanged(): Promise<void> {
    for (const [offset, page] of this.#written) {
      const stored = await this.#load(offset);
      if (stored?.every((byte, index) => byte === page[index])) this.#written.delete(offset);
    }
  }

  /** The whole file as last synced. */
  async image(): Promise<Blob> {
    return new Blob(await this.#use('readonly', (pages) => resultOf(pages.getAll())));
  }

  close(): void {
    this.#database.close();
    this.#unlock();
  }
}
