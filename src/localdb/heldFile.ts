import { StoredFile } from './storedFile';
import { isFull, type Pages } from './storedPages';

/** A file whose pages are all in memory, for a SQLite that cannot wait: what it has synced is stored by `settle`. */
export class HeldFile extends StoredFile {
  /** as they are stored */
  #pages: Pages = new Map();
  #isSynced = false;

  override async load(): Promise<void> {
    await super.load();
    await this.stored.use('readonly', (stored) => {
      // Read by `getAll`, they take WebKit half as much memory again.
      const reading = stored.openCursor();
      return new Promise<void>((resolve, reject) => {
        reading.onerror = () => reject(reading.error);
        reading.onsuccess = () => {
          const page = reading.result;
          if (!page) return resolve();
          this.#pages.set(Number(page.key), page.value);
          page.continue();
        };
      });
    });
  }

  read(target: Uint8Array, offset: number): boolean {
    const start = this.pageStart(offset);
    return this.fill(
      target,
      offset,
      this.written.get(start) ?? (offset < this.size ? this.#pages.get(start) : undefined),
    );
  }

  sync(): void {
    this.#isSynced = true;
  }

  /** SQLite notices by the file's change counter when its last commit is gone. */
  override async settle(): Promise<void> {
    if (!this.#isSynced) return;
    this.#isSynced = false;
    try {
      await this.store();
    } catch (failure) {
      console.error('local database:', failure);
      // Writes back what stood there before. If that fails as well, the next commit does it.
      await this.store().catch(() => {});
      throw isFull(failure) ? new Error('database or disk is full') : failure;
    }
  }

  /** After a failure the next call writes the old pages back, also those that were cut off. */
  protected override async store(): Promise<void> {
    const written = new Map(this.written);
    const { size } = this;
    try {
      await super.store();
      for (const [offset, page] of written) this.#pages.set(offset, page);
    } catch (failure) {
      for (const [offset, page] of this.#pages) {
        if (written.has(offset) || offset >= size) this.written.set(offset, page);
      }
      throw failure;
    }
  }
}
