import { FacadeVFS } from '@journeyapps/wa-sqlite/src/FacadeVFS.js';
import * as SQLite from '@journeyapps/wa-sqlite/src/sqlite-constants.js';
import { HeldFile } from './heldFile';
import { PageFile } from './pageFile';
import type { StoredFile } from './storedFile';
import { FileGone, isFull, StoredPages } from './storedPages';

function codeOf(failure: unknown, otherwise: number): number {
  console.error('local database:', failure);
  if (failure instanceof FileGone) return SQLite.SQLITE_CORRUPT;
  return isFull(failure) ? SQLite.SQLITE_FULL : otherwise;
}

/** What SQLite takes for its disk. Journals and temporary files never reach it, as both are kept in memory. */
abstract class FileSystem<File extends StoredFile> extends FacadeVFS {
  override mxPathname = 512;
  #files = new Map<number, File>();
  /** the one that SQLite opens next */
  #next?: File;

  protected abstract create(stored: StoredPages): File;

  /** Comes before SQLite opens the file. Whoever asks for it closes it, unless SQLite does so. */
  async open(fileName: string): Promise<File> {
    const file = this.create(await StoredPages.open(fileName));
    try {
      await file.load();
    } catch (failure) {
      file.close();
      throw failure;
    }
    this.#next = file;
    return file;
  }

  protected run(work: () => void, failureCode: number): number {
    try {
      work();
      return SQLite.SQLITE_OK;
    } catch (failure) {
      return codeOf(failure, failureCode);
    }
  }

  protected file(fileID: number): File {
    const file = this.#files.get(fileID);
    if (!file) throw new Error('file is not open');
    return file;
  }

  override jOpen(path: string | null, fileID: number, flags: number, flagsOut: DataView): number {
    if (!path || !this.#next || !(flags & SQLite.SQLITE_OPEN_MAIN_DB)) return SQLite.SQLITE_CANTOPEN;
    this.#files.set(fileID, this.#next);
    this.#next = undefined;
    flagsOut.setInt32(0, flags, true);
    return SQLite.SQLITE_OK;
  }

  override jClose(fileID: number): number {
    this.#files.get(fileID)?.close();
    this.#files.delete(fileID);
    return SQLite.SQLITE_OK;
  }

  override jAccess(_path: string, _flags: number, resultOut: DataView): number {
    // Asked about journals only.
    resultOut.setInt32(0, 0, true);
    return SQLite.SQLITE_OK;
  }

  override jWrite(fileID: number, source: Uint8Array, offset: number): number {
    return this.run(() => this.file(fileID).write(source.slice(), offset), SQLite.SQLITE_IOERR_WRITE);
  }

  override jTruncate(fileID: number, size: number): number {
    return this.run(() => this.file(fileID).truncate(size), SQLite.SQLITE_IOERR_TRUNCATE);
  }

  override jFileSize(fileID: number, sizeOut: DataView): number {
    return this.run(() => sizeOut.setBigInt64(0, BigInt(this.file(fileID).size), true), SQLite.SQLITE_IOERR_FSTAT);
  }
}

/** For the SQLite that waits for its disk: only what it asks for is read. */
export class PageFileSystem extends FileSystem<PageFile> {
  protected create(stored: StoredPages): PageFile {
    return new PageFile(stored);
  }

  override async jRead(fileID: number, target: Uint8Array, offset: number): Promise<number> {
    try {
      return (await this.file(fileID).read(target, offset)) ? SQLite.SQLITE_OK : SQLite.SQLITE_IOERR_SHORT_READ;
    } catch (failure) {
      return codeOf(failure, SQLite.SQLITE_IOERR_READ);
    }
  }

  override async jSync(fileID: number): Promise<number> {
    try {
      await this.file(fileID).sync();
      return SQLite.SQLITE_OK;
    } catch (failure) {
      return codeOf(failure, SQLite.SQLITE_IOERR_FSYNC);
    }
  }
}

/** For the SQLite of web views that cannot suspend it. */
export class HeldFileSystem extends FileSystem<HeldFile> {
  protected create(stored: StoredPages): HeldFile {
    return new HeldFile(stored);
  }

  override jRead(fileID: number, target: Uint8Array, offset: number): number {
    return this.file(fileID).read(target, offset) ? SQLite.SQLITE_OK : SQLite.SQLITE_IOERR_SHORT_READ;
  }

  override jSync(fileID: number): number {
    return this.run(() => this.file(fileID).sync(), SQLite.SQLITE_IOERR_FSYNC);
  }
}
