import { dbResult, StatedFailure } from './dbResult';
import { databaseMethod } from './openDatabase';
import { objectToRow } from './rows';
import { insertSql, sameRow, sql, updateSql } from './sqlText';
import { selectRecords } from './statements';

/** The files that the IM core was asked to send, by the name that it knows them by. */
const files = new Map<string, Blob>();

function fileOf(name: string): Blob {
  const file = files.get(name);
  if (!file) throw new StatedFailure('file not found');
  return file;
}

export const fileMethods = {
  fileMapSet(name: string, file: Blob) {
    files.set(name, file);
    return dbResult(name);
  },

  fileMapClear() {
    files.clear();
    return dbResult('');
  },

  wasmOpen: (name: string) => dbResult(fileOf(name).size),

  wasmClose(name: string) {
    files.delete(name);
    return dbResult(name);
  },

  wasmRead: async (name: string, offset: number, length: number) =>
    new Uint8Array(
      await fileOf(name)
        .slice(offset, offset + length)
        .arrayBuffer(),
    ),

  getUpload: databaseMethod(async (database, partHash: string) => {
    const [upload] = await selectRecords(
      database,
      sql`SELECT * FROM local_uploads WHERE part_hash = ${partHash} LIMIT 1`,
    );
    if (!upload) throw new StatedFailure(`no upload with partHash = ${partHash}`);
    return upload;
  }),

  insertUpload: databaseMethod((database, upload: string) =>
    database.exec(insertSql('local_uploads', [objectToRow(JSON.parse(upload))])),
  ),

  updateUpload: databaseMethod((database, upload: string) => {
    const row = objectToRow(JSON.parse(upload));
    return database.exec(updateSql('local_uploads', row, sameRow(row, 'part_hash')));
  }),

  deleteUpload: databaseMethod((database, partHash: string) =>
    database.exec(sql`DELETE FROM local_uploads WHERE part_hash = ${partHash}`),
  ),
};
