import { nationalNumber } from '@/format/phone';
import type { Db } from './database';

/** Phone numbers are stored in their national form, and of an answer only its letters count. */
export function oneFormForEach(db: Db): void {
  const phones = db.all<{ userID: string; areaCode: string; phoneNumber: string }>(
    "select userID, areaCode, phoneNumber from users where phoneNumber <> ''",
  );
  for (const { userID, areaCode, phoneNumber } of phones) {
    const number = nationalNumber(areaCode, phoneNumber) || phoneNumber;
    // of two accounts with one number, each keeps it as it was written
    if (number !== phoneNumber) db.run('update or ignore users set phoneNumber = ? where userID = ?', number, userID);
  }
  addColumn(db, 'security', 'isLettersOnly integer not null default 0');
}

/**
 * What existing data folders need so that their tables are those of this version, oldest first. Whoever changes a
 * table writes the change into its `create table`, which makes it for new folders, and adds a step here. Steps that
 * have landed never change or move. A new table needs none.
 */
const STEPS: readonly ((db: Db) => void)[] = [
  (db) => {
    addColumn(db, 'users', 'aiOperator integer not null default 0');
    db.run("update users set aiOperator = 1 where role = 'admin'");
  },
  (db) => addColumn(db, 'users', 'mayPostMoments integer not null default 1'),
  // made again by its `create index`, in the order of the log
  (db) => db.exec('drop index if exists aiActivityByTime'),
  (db) => addColumn(db, 'im_user_conversations', 'toldReadSeq integer'),
  (db) => {
    addColumn(db, 'im_user_conversations', 'endName text');
    addColumn(db, 'im_user_conversations', 'endFace text');
    db.run(
      `update im_user_conversations set (endName, endFace) = (select g.groupName, g.faceURL from im_groups g
       where 'sg_' || g.groupID = conversationID) where endSeq is not null`,
    );
  },
  (db) => {
    db.exec(`
      create table heldObjects (key text primary key) strict;
      create table oldMessages (nextRow integer not null, lastRow integer not null) strict;
      insert into oldMessages select 1, max(rowid) from im_messages having max(rowid) > 0;
      insert or ignore into heldObjects
        select o.key from im_groups join objects o on o.key = substr(faceURL, 9)
        union select o.key from im_users join objects o on o.key = substr(faceURL, 9) where ownerID <> userID
        union select o.key from moments m, json_each(images) f join objects o on o.key = substr(f.value, 9)
          where ownerID <> userID
        union select o.key from moments join objects o
          on o.key in (substr(nullif(video, '') ->> 'url', 9), substr(nullif(video, '') ->> 'coverURL', 9)) where ownerID <> userID;
    `);
  },
  (db) => {
    addColumn(db, 'users', "verifiedNickname text not null default ''");
    db.run('update users set verifiedNickname = nickname where verifiedAt > 0');
  },
  oneFormForEach,
  (db) =>
    db.run(
      `update moments set content =
         replace(replace(content, 'only your friends see.',
           'only your friends see. Comments are read by all friends of whoever posted.'),
           '只有好友能看到。', '只有好友能看到；评论则会被发布者的所有好友看到。')
       where requestID = 'first-0' and userID = '10000' and pinned = 1`,
    ),
  // what holds a file is noted now, and everything that uses one notes it
  (db) =>
    db.exec(`
      drop table heldObjects;
      create table heldObjects (holder text not null, key text not null, primary key (holder, key)) strict, without rowid;
      delete from oldMessages;
      insert into oldMessages select 1, max(rowid) from im_messages having max(rowid) > 0;
      insert or ignore into heldObjects
        select userID, o.key from im_users join objects o on o.key = substr(faceURL, 9)
        union select faceURL, o.key from im_groups join objects o on o.key = substr(faceURL, 9)
        union select endFace, o.key from im_user_conversations join objects o on o.key = substr(endFace, 9)
        union select m.id, o.key from moments m, json_each(images) f join objects o on o.key = substr(f.value, 9)
        union select id, o.key from moments join objects o
          on o.key in (substr(nullif(video, '') ->> 'url', 9), substr(nullif(video, '') ->> 'coverURL', 9));
    `),
  (db) => db.run("update users set verifiedNickname = '' where state = 'deleted'"),
  (db) => addColumn(db, 'objects', 'pixels integer not null default 0'),
];

/** For a step: the column stands at the end of the table's definition. Tables that came later have it already. */
export function addColumn(db: Db, table: string, definition: string): void {
  const columns = db.all<{ name: string }>('select name from pragma_table_info(?)', table);
  const [name] = definition.split(' ', 1);
  if (columns.length === 0 || columns.some((column) => column.name === name)) return;
  db.exec(`alter table ${table} add column ${definition}`);
}

/** Brings the tables of an earlier version up to this one, each step once; runs before any table is used. */
export function upgradeTables(db: Db, steps = STEPS): void {
  const isNew = !db.get('select 1 from sqlite_master');
  const version = db.get<{ user_version: number }>('pragma user_version')?.user_version ?? 0;
  if (version > steps.length) throw new Error('This data folder belongs to a newer version of the platform');
  for (const [index, step] of steps.entries()) {
    if (index < version) continue;
    db.transact(() => {
      if (!isNew) step(db);
      db.exec(`pragma user_version = ${index + 1}`);
    });
  }
}
