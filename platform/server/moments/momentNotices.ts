/*
 * Stores notices of likes, comments and replies, and signals the person concerned. Reading goes
 * through `noticesFor`, which joins each notice with its post and its comment or like and filters
 * by what the reader may see and hear now. The list, the summary and the count in a new signal all
 * build on it, so they agree with each other. Notices of ended friendships or withdrawn likes stay
 * stored and are hidden at reading.
 */
import { newID } from '@platform/server/account/secrets';
import type { Platform } from '@platform/server/platform';
import type { MomentNotification } from '@/api/momentsApi';
import { CUSTOM_MESSAGE_TYPE } from '@/messages/customTypes';
import { parseReplyMarker } from '@/moments/replyMarker';
import { createAudience } from './audience';
import { authorsOf, type Cursor, type MomentVideo, pageOf } from './moments';

/** Older notices are not looked at any more. */
const NOTICES_MAX = 1000;
/**
 * Counted in code points, so a surrogate pair is not cut in half.
 */
const DIGEST_CHARS = 60;

/**
 * `userID` is the one who is told, `actorID` the one who did it.
 */
interface NewNotice {
  userID: string;
  type: MomentNotification['type'];
  actorID: string;
  momentID: string;
  commentID?: string;
  at: number;
}

/** Tells a person once of a like or comment, unless one of the two has blocked or removed the other. */
export function notify(platform: Platform, { userID, type, actorID, momentID, commentID = '', at }: NewNotice) {
  const { db, im } = platform;
  if (im.estrangedFrom(userID).includes(actorID)) return;
  // Unique per reader, post, actor and comment. Likes carry '' as the comment, so liking, unliking
  // and liking again leaves one notice, while each comment gets its own.
  const { changes } = db.run(
    `insert into momentNotices (id, userID, type, actorID, momentID, commentID, createdAt) values (?, ?, ?, ?, ?, ?, ?)
     on conflict do nothing`,
    newID(),
    userID,
    type,
    actorID,
    momentID,
    commentID,
    at,
  );
  if (changes === 0) return;
  // Counted after the insert, so the new notice is included if the reader may see it.
  const { unreadCount } = noticeSummary(platform, userID);
  im.signal([userID], { customType: CUSTOM_MESSAGE_TYPE.MomentsNotifyNew, unreadCount, data: { unreadCount } });
}

interface NoticeRow {
  id: string;
  type: MomentNotification['type'];
  actorID: string;
  momentID: string;
  createdAt: number;
  readAt: number;
  authorID: string;
  momentContent: string;
  images: string;
  video: string;
  comment: string;
}

/** Newest first, without those of people whom the reader does not hear any more and of likes that were taken back. */
function noticesFor({ db, im }: Platform, readerID: string) {
  const { sees, hears } = createAudience(im, readerID);
  // A notice needs its comment undeleted or its like still present. A like given again therefore
  // brings its old notice back, with the old time and read state.
  const rows = db.all<NoticeRow>(
    `select n.id, n.type, n.actorID, n.momentID, n.createdAt, n.readAt, m.userID as authorID,
       m.content as momentContent, m.images, m.video, coalesce(c.content, '') as comment
     from momentNotices n join moments m on m.id = n.momentID
     left join momentComments c on c.id = n.commentID and c.deletedAt = 0
     left join momentLikes l on l.momentID = n.momentID and l.userID = n.actorID and n.type = 'like'
     where n.userID = ? and (c.id is not null or l.userID is not null)
     order by n.createdAt desc, n.id desc limit ${NOTICES_MAX}`,
    readerID,
  );
  const visible = rows.filter(({ authorID, actorID }) => sees(authorID) && hears(authorID, actorID));
  // Compares the rows before filtering, since the limit applies to them and not to the visible
  // ones.
  return { visible, isCapped: rows.length === NOTICES_MAX };
}

export function noticeSummary(platform: Platform, readerID: string) {
  const { visible, isCapped } = noticesFor(platform, readerID);
  const unread = visible.filter(({ readAt }) => readAt === 0);
  // A Set keeps the order of first appearance: unread notices from b, a, b, c, d give b, a, c.
  const actorIDs = [...new Set(unread.map(({ actorID }) => actorID))].slice(0, 3);
  // The count is capped when the limit was reached and everything visible is unread: 1000 rows
  // with 990 visible and unread give 990, capped; one read among them gives 989, not capped.
  return {
    unreadCount: unread.length,
    countCapped: isCapped && unread.length === visible.length,
    actors: actorIDs.map(authorsOf(platform.db, actorIDs)),
  };
}

/**
 * The cover of a video, else the first picture, else '' for a post of text alone.
 */
const thumbOf = ({ images, video }: NoticeRow) =>
  video ? (JSON.parse(video) as MomentVideo).coverURL : ((JSON.parse(images) as string[])[0] ?? '');

export function listNotices(platform: Platform, readerID: string, { cursorCreatedAt, cursorID }: Cursor) {
  // Mirrors the order of the query. After the cursor (500, 'm') come (500, 'k') and anything
  // older, but not (500, 'p').
  const isAfterCursor = ({ createdAt, id }: NoticeRow) =>
    createdAt < cursorCreatedAt || (createdAt === cursorCreatedAt && id < cursorID);
  const { visible } = noticesFor(platform, readerID);
  const { items, next } = pageOf(cursorID ? visible.filter(isAfterCursor) : visible);
  const authorOf = authorsOf(
    platform.db,
    items.map(({ actorID }) => actorID),
  );
  const notifications = items.map(
    (row): MomentNotification => ({
      id: row.id,
      type: row.type,
      actor: authorOf(row.actorID),
      content: parseReplyMarker(row.comment).text,
      createdAt: row.createdAt,
      momentID: row.momentID,
      momentThumb: thumbOf(row),
      momentDigest: [...row.momentContent].slice(0, DIGEST_CHARS).join(''),
    }),
  );
  return { notifications, ...next };
}

export function markNoticesRead(platform: Platform, userID: string, before: number) {
  const { db, im } = platform;
  // Notices newer than `before` stay unread. Those hidden from the list are marked too.
  const { changes } = db.run(
    'update momentNotices set readAt = ? where userID = ? and readAt = 0 and createdAt <= ?',
    Date.now(),
    userID,
    before,
  );
  if (changes > 0) im.signal([userID], { customType: CUSTOM_MESSAGE_TYPE.MomentsNotifyRead });
  return { unreadCount: noticeSummary(platform, userID).unreadCount };
}
