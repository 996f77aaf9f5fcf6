// The package declares neither its JSPI build nor the base class of its file systems.
declare module '@journeyapps/wa-sqlite/dist/wa-sqlite-jspi.mjs' {
  export default function ModuleFactory(config?: object): Promise<SqliteModule>;
}

declare module '@journeyapps/wa-sqlite/src/FacadeVFS.js' {
  import { Base } from '@journeyapps/wa-sqlite/src/VFS.js';

  export class FacadeVFS extends Base {
    jOpen(path: string | null, fileID: number, flags: number, flagsOut: DataView): number | Promise<number>;
    jDelete(path: string, syncDirectory: number): number | Promise<number>;
    jAccess(path: string, flags: number, resultOut: DataView): number | Promise<number>;
    jClose(fileID: number): number | Promise<number>;
    jRead(fileID: number, target: Uint8Array, offset: number): number | Promise<number>;
    jWrite(fileID: number, source: Uint8Array, offset: number): number | Promise<number>;
    jTruncate(fileID: number, size: number): number | Promise<number>;
    jSync(fileID: number, flags: number): number | Promise<number>;
    jFileSize(fileID: number, sizeOut: DataView): number | Promise<number>;
  }
}

type SqliteModule = object;
