import { FacadeVFS } from '@journeyapps/wa-sqlite/src/FacadeVFS.js';
import * as SQLite from '@journeyapps/wa-sqlite/src/sqlite-constants.js';
import { FileLocked, PageFile } from './pageFile';

const isFull = (failure: unknown) => failure instanceof DOMException && failure.name === 'QuotaExceededError';

/**
 * What SQLite takes for its disk: each database file is a `PageFile`. Journals and temporary files never
 * reach it, as both are kept in memory.
 */
export class PageFileSystem extends FacadeVFS {
  override mxPathname = 512;
  #directory: string;
  #files = new Map<number, PageFile>();

  constructor(directory: string, module: SqliteModule) {
    super('pages', module);
    this.#directory = directory;
  }

  #run(work: () => void, failureCode: number): number {
    try {
      work();
      return SQLite.SQLITE_OK;
    } catch (failure) {
      console.error('local database:', failure);
      return failureCode;
    }
  }

  #file(fileID: number): PageFile {
    const file = this.#files.get(fileID);
    if (!file) throw new Error('file is not open');
    return file;
  }

  /** The whole of the file that is open, as last committed. */
  image(): Promise<Blob> {
    const [file] = this.#files.values();
    return file ? file.image() : Promise.reject(new Error('no file is open'));
  }

  override async jOpen(path: string | null, fileID: number, flags: number, flagsOut: DataView): Promise<number> {
    if (!path || !(flags & SQLite.SQLITE_OPEN_MAIN_DB)) return SQLite.SQLITE_CANTOPEN;
    try {
      this.#files.set(fileID, await PageFile.open(path.slice(this.#directory.length)));
      flagsOut.setInt32(0, flags, true);
      return SQLite.SQLITE_OK;
    } catch (failure) {
      console.error('local database:', failure);
      return failure instanceof FileLocked ? SQLite.SQLITE_BUSY : SQLite.SQLITE_CANTOPEN;
    }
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

  override async jRead(fileID: number, target: Uint8Array, offset: number): Promise<number> {
    try {
      return (await this.#file(fileID).read(target, offset)) ? SQLite.SQLITE_OK : SQLite.SQLITE_IOERR_SHORT_READ;
    } catch (failure) {
      console.error('local database:', failure);
      return SQLite.SQLITE_IOERR_READ;
    }
  }

  override jWrite(fileID: number, source: Uint8Array, offset: number): number {
    return this.#run(() => this.#file(fileID).write(source.slice(), offset), SQLite.SQLITE_IOERR_WRITE);
  }

  override jTruncate(fileID: number, size: number): number {
    return this.#run(() => this.#file(fileID).truncate(size), SQLite.SQLITE_IOERR_TRUNCATE);
  }

  override async jSync(fileID: number): Promise<number> {
    try {
      await this.#file(fileID).sync();
      return SQLite.SQLITE_OK;
    } catch (failure) {
      console.error('local database:', failure);
      return isFull(failure) ? SQLite.SQLITE_FULL : SQLite.SQLITE_IOERR_FSYNC;
    }
  }

  override jFileSize(fileID: number, sizeOut: DataView): number {
    return this.#run(() => sizeOut.setBigInt64(0, BigInt(this.#file(fileID).size), true), SQLite.SQLITE_IOERR_FSTAT);
  }
}
