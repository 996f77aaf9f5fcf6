/*
 * Keeps the posts: their tables, storing, deleting, paging and the records the app receives. A
 * post is never removed as a row; deleting empties it and leaves the request ID, which
 * `isPublished` checks before a new one is stored. `listMoments` picks the rows for a page and
 * `momentRecords` adds authors and counts as one reader may see them. Lists run by time and ID
 * together, newest first, and `pageOf` derives the next cursor from the last row.
 */
import { newID } from '@platform/server/account/secrets';
import { findUsers } from '@platform/server/account/users';
import { markMomentGone } from '@platform/server/aiops/activityMarks';
import type { Db } from '@platform/server/database';
import { Refusal } from '@platform/server/http/refusal';
import { holdObjects } from '@platform/server/objects/heldObjects';
import type { Platform } from '@platform/server/platform';
import type { Moment, MomentAuthor } from '@/api/momentsApi';
import { OFFICIAL_ACCOUNT_ID } from '@/format/names';
import type { Audience } from './audience';

/**
 * The query for a page asks for one row more, which tells whether another page follows.
 */
const PAGE_SIZE = 20;

/**
 * `deletedAt` is 0 for what still stands. The request IDs are unique per person across deleted
 * rows too, which is what blocks late repeats. The cascades act when a post's row is really
 * deleted, not when it is marked.
 */
export const momentTables = `
  create table if not exists moments (
    id text primary key,
    userID text not null,
    content text not null,
    images text not null,
    video text not null,
    pinned integer not null,
    requestID text not null,
    createdAt integer not null,
    deletedAt integer not null default 0,
    unique (userID, requestID)
  ) strict;
  create index if not exists momentsByAuthor on moments (userID, createdAt, id);
  create table if not exists momentLikes (
    momentID text not null references moments on delete cascade,
    userID text not null,
    createdAt integer not null,
    primary key (momentID, userID)
  ) strict;
  create table if not exists momentComments (
    id text primary key,
    momentID text not null references moments on delete cascade,
    userID text not null,
    content text not null,
    requestID text not null,
    createdAt integer not null,
    deletedAt integer not null default 0,
    unique (userID, requestID)
  ) strict;
  create index if not exists commentsByMoment on momentComments (momentID, createdAt, id);
  create table if not exists momentNotices (
    id text primary key,
    userID text not null,
    type text not null,
    actorID text not null,
    momentID text not null references moments on delete cascade,
    commentID text not null,
    createdAt integer not null,
    readAt integer not null default 0,
    unique (userID, momentID, actorID, commentID)
  ) strict;
  create index if not exists noticesByReader on momentNotices (userID, createdAt, id);
`;

export interface MomentRow {
  id: string;
  userID: string;
  content: string;
  /** JSON text of the paths */
  images: string;
  /** JSON text, or '' */
  video: string;
  pinned: 0 | 1;
  createdAt: number;
}

/**
 * Two posts may share a time, so the ID decides between them; with the time alone a page could
 * skip or repeat posts.
 */
export interface Cursor {
  cursorCreatedAt: number;
  /** '' for the first page */
  cursorID: string;
}

/** The page after it begins with this post. */
export const cursorBefore = ({ createdAt, id }: MomentRow): Cursor => ({
  cursorCreatedAt: createdAt,
  cursorID: `${id}~`,
});

export type MomentVideo = NonNullable<Moment['video']>;

/**
 * `at` is the current time unless given; `withdrawMoment` sets it to 0.
 */
interface NewMoment {
  userID: string;
  content: string;
  images?: string[];
  video?: MomentVideo;
  pinned?: boolean;
  requestID: string;
  at?: number;
}

/** A request whose answer got lost comes again. Refused when its post is gone by then: only a new request brings it back. */
export function isPublished(db: Db, userID: string, requestID: string): boolean {
  // Deleted posts are looked at as well, since they have to be told apart from requests that never
  // came.
  const earlier = db.get<{ deletedAt: number }>(
    'select deletedAt from moments where userID = ? and requestID = ?',
    userID,
    requestID,
  );
  if (earlier?.deletedAt) throw new Refusal(20304, 'This post is gone');
  return earlier !== undefined;
}

/**
 * Deleted posts count too, so deleting does not make room for new ones. Placeholders from
 * `withdrawMoment` have time 0 and fall outside.
 */
export const countMomentsSince = (db: Db, userID: string, since: number) =>
  db.all('select 1 from moments where userID = ? and createdAt > ?', userID, since).length;

export function storeMoment(db: Db, moment: NewMoment): string {
  const { userID, content, images = [], video, pinned = false, requestID, at = Date.now() } = moment;
  const id = newID();
  // Throws when the person has used this request ID before, so callers have to look first.
  db.run(
    `insert into moments (id, userID, content, images, video, pinned, requestID, createdAt)
     values (?, ?, ?, ?, ?, ?, ?, ?)`,
    id,
    userID,
    content,
    JSON.stringify(images),
    video ? JSON.stringify(video) : '',
    pinned ? 1 : 0,
    requestID,
    at,
  );
  // Records the media under the post's ID; `deleteMoment` calls it again with '' for the same ID.
  holdObjects(db, id, JSON.stringify([images, video]));
  return id;
}

export function requireMoment(db: Db, id: string): MomentRow {
  const row = db.get<MomentRow>('select * from moments where id = ? and deletedAt = 0', id);
  if (!row) throw new Refusal(20304, 'This post is gone');
  return row;
}

/** Its request ID stays, so that a late repeat does not bring the post back. */
export function deleteMoment({ db }: Platform, { id }: MomentRow) {
  // All steps or none, so that no likes or notices outlast their post.
  db.transact(() => {
    markMomentGone(db, id);
    // Pictures become '[]' and not '', so that the column still parses as JSON.
    db.run("update moments set deletedAt = ?, content = '', images = '[]', video = '' where id = ?", Date.now(), id);
    // The row is updated and not deleted, so the cascades do not fire and the dependent rows have
    // to go by hand.
    for (const table of ['momentLikes', 'momentComments', 'momentNotices']) {
      db.run(`delete from ${table} where momentID = ?`, id);
    }
    holdObjects(db, id, '');
  });
}

/** Deletes what was published under this request ID, or keeps it from being published when it comes later. */
export function withdrawMoment(platform: Platform, userID: string, requestID: string) {
  const { db } = platform;
  db.transact(() => {
    // Finds deleted posts too, so withdrawing a second time stores nothing new.
    const find = () => db.get<MomentRow>('select * from moments where userID = ? and requestID = ?', userID, requestID);
    // Stores an empty post to claim the request ID and deletes it right after. When the real
    // request arrives, `isPublished` finds it deleted and refuses. Time 0 keeps it out of the
    // posting limits.
    if (!find()) storeMoment(db, { userID, content: '', requestID, at: 0 });
    const moment = find();
    if (moment) deleteMoment(platform, moment);
  });
}

/** `rows` hold at least one more than the page when there is a next one. */
export function pageOf<Row extends { id: string; createdAt: number }>(rows: Row[], size = PAGE_SIZE) {
  // From 21 rows and a size of 20 come 20 items, the cursor of the twentieth and `hasMore` true.
  // No rows give 0, '' and false.
  const items = rows.slice(0, size);
  const last = items.at(-1);
  return {
    items,
    next: { nextCursorAt: last?.createdAt ?? 0, nextCursorID: last?.id ?? '', hasMore: rows.length > size },
  };
}

/** Newest first. What is pinned comes with the first page, however old it is. */
export function listMoments(db: Db, authorIDs: string[], { cursorCreatedAt, cursorID }: Cursor) {
  // The authors travel as one JSON text, so the statement is the same for any number of them; an
  // empty list finds nothing.
  const rows = db.all<MomentRow>(
    `select * from moments where userID in (select value from json_each(?1)) and deletedAt = 0 and pinned = 0
     and (?3 = '' or (createdAt, id) < (?2, ?3)) order by createdAt desc, id desc limit ${PAGE_SIZE + 1}`,
    JSON.stringify(authorIDs),
    cursorCreatedAt,
    cursorID,
  );
  const { items, next } = pageOf(rows);
  // Joined after the cursor was derived, so pinned posts do not shift the paging. With two of them
  // the first page can hold 22 posts.
  const pinned = cursorID
    ? []
    : db.all<MomentRow>(
        `select * from moments where userID in (select value from json_each(?)) and deletedAt = 0 and pinned = 1
         order by createdAt desc, id desc`,
        JSON.stringify(authorIDs),
      );
  return { rows: [...pinned, ...items], next };
}

/** Names and pictures as they are now. */
export function authorsOf(db: Db, userIDs: string[]): (userID: string) => MomentAuthor {
  // Each person is looked up once, however often the ID occurs.
  const users = new Map(findUsers(db, [...new Set(userIDs)]).map((user) => [user.userID, user]));
  return (userID) => {
    // Somebody who is not found keeps the ID, with an empty name and picture.
    const { nickname = '', faceURL = '' } = users.get(userID) ?? {};
    return { userID, nickname, faceURL };
  };
}

/**
 * A like or a comment, reduced to where it stands and who made it.
 */
interface Said {
  momentID: string;
  userID: string;
}

/** The posts as the reader sees them: whom the reader cannot hear is not counted. */
export function momentRecords(db: Db, rows: MomentRow[], readerID: string, { hears }: Audience): Moment[] {
  // Likes and comments are fetched for all rows at once and then divided among the posts, rather
  // than queried post by post.
  const ids = JSON.stringify(rows.map(({ id }) => id));
  const authorOf = authorsOf(
    db,
    rows.map(({ userID }) => userID),
  );
  // Whether a voice is heard depends on the post's author as well as on the speaker, so the check
  // is made per post.
  const under = (said: Said[], { id, userID }: MomentRow) =>
    said.filter(({ momentID, userID: speakerID }) => momentID === id && hears(userID, speakerID));
  const likes = db.all<Said>(
    'select momentID, userID from momentLikes where momentID in (select value from json_each(?))',
    ids,
  );
  const comments = db.all<Said>(
    `select momentID, userID from momentComments
     where momentID in (select value from json_each(?)) and deletedAt = 0`,
    ids,
  );
  return rows.map((row) => {
    const heardLikes = under(likes, row);
    // `video` is left out for posts without one: spreading '' adds no field.
    return {
      id: row.id,
      author: authorOf(row.userID),
      content: row.content,
      images: (JSON.parse(row.images) as string[]).map((url) => ({ url })),
      ...(row.video && { video: JSON.parse(row.video) as MomentVideo }),
      createdAt: row.createdAt,
      likeCount: heardLikes.length,
      liked: heardLikes.some(({ userID }) => userID === readerID),
      commentCount: under(comments, row).length,
      pinned: row.pinned === 1,
      interactionsDisabled: row.userID === OFFICIAL_ACCOUNT_ID,
    };
  });
}
