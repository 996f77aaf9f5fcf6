import { openObjectStore, resultOf } from '@/base/indexedDb';

export const PAGES_STORE = 'pages';

/** How it shows that the browser has closed the connection: its disk was short, or a phone had paused the app. */
const CLOSED = ['InvalidStateError', 'AbortError', 'UnknownError'];
const isClosed = (failure: unknown) => failure instanceof DOMException && CLOSED.includes(failure.name);

export const isFull = (failure: unknown) => failure instanceof DOMException && failure.name === 'QuotaExceededError';

/** In SQLite's words: the IM core then begins a new file. */
export class FileGone extends Error {
  override message = 'database disk image is malformed';
}

/** Deleted in the meantime, it stays so: a part of the file must not take the place of the whole. */
async function openAgain(fileName: string): Promise<IDBDatabase> {
  const opening = indexedDB.open(fileName, 1);
  let isGone = false;
  opening.onupgradeneeded = () => {
    isGone = true;
    opening.transaction?.abort();
  };
  return resultOf(opening).catch((failure) => Promise.reject(isGone ? new FileGone() : failure));
}

/** Holds the file's name for this worker; resolves to the release, rejects at once when somebody else holds it. */
function lockFile(name: string): Promise<() => void> {
  // Web views without locks have one connection at most: the IM core then opens a single file.
  if (!navigator.locks) return Promise.resolve(() => {});
  return new Promise((resolve, reject) => {
    navigator.locks
      .request(`vrelmoot-localdb:${name}`, { ifAvailable: true }, (lock) => {
        if (!lock) throw new Error(`${name} is open in another place`);
        return new Promise<void>((release) => resolve(release));
      })
      .catch(reject);
  });
}

/** Waits for whoever still closes it. */
export async function deletePages(fileName: string): Promise<void> {
  await resultOf(indexedDB.deleteDatabase(fileName));
}

/** By their offset in the file. */
export type Pages = Map<number, Uint8Array<ArrayBuffer>>;

export async function readPart(stored: IDBObjectStore, start: number, end: number): Promise<Pages> {
  const range = IDBKeyRange.bound(start, end, false, true);
  const [offsets, pages] = await Promise.all([resultOf(stored.getAllKeys(range)), resultOf(stored.getAll(range))]);
  return new Map(offsets.map((offset, index) => [Number(offset), pages[index]]));
}

export async function readEach(stored: IDBObjectStore, offsets: number[]): Promise<Pages> {
  const pages = await Promise.all(
    offsets.map((offset) => resultOf<Uint8Array<ArrayBuffer> | undefined>(stored.get(offset))),
  );
  return new Map(offsets.flatMap((offset, index) => (pages[index] ? [[offset, pages[index]]] : [])));
}

/** The pages of one SQLite file, in an object database of their own. Those that SQLite never wrote are missing. */
export class StoredPages {
  #fileName: string;
  #database: IDBDatabase;
  #unlock: () => void;

  private constructor(fileName: string, database: IDBDatabase, unlock: () => void) {
    this.#fileName = fileName;
    this.#database = database;
    this.#unlock = unlock;
  }

  static async open(fileName: string): Promise<StoredPages> {
    const unlock = await lockFile(fileName);
    try {
      return new StoredPages(fileName, await openObjectStore(fileName, PAGES_STORE), unlock);
    } catch (failure) {
      unlock();
      throw failure;
    }
  }

  /** Begins again over a new connection when the browser has closed this one. */
  async use<T>(mode: IDBTransactionMode, work: (pages: IDBObjectStore) => Promise<T>): Promise<T> {
    const run = () =>
      work(this.#database.transaction(PAGES_STORE, mode, { durability: 'relaxed' }).objectStore(PAGES_STORE));
    try {
      return await run();
    } catch (failure) {
      if (!isClosed(failure)) throw failure;
      this.#database.close();
      this.#database = await openAgain(this.#fileName);
      return run();
    }
  }

  close(): void {
    this.#database.close();
    this.#unlock();
  }
}
