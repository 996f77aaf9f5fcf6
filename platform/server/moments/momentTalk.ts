/*
 * Holds what people say under a post: likes and comments. Adding either goes through `openMoment`,
 * which refuses posts that are gone, official or not visible to the person, then writes the row
 * and calls `notify` in the same transaction. Taking a like back or deleting a comment needs no
 * friendship. Deleted comments keep their row, which both the repeat check and the paging rely on.
 */
import { newID } from '@platform/server/account/secrets';
import { Refusal } from '@platform/server/http/refusal';
import type { Platform } from '@platform/server/platform';
import { OFFICIAL_ACCOUNT_ID } from '@/format/names';
import { parseReplyMarker } from '@/moments/replyMarker';
import { createAudience } from './audience';
import { notify } from './momentNotices';
import { authorsOf, type MomentRow, requireMoment } from './moments';

/**
 * Counts the comments the reader may hear, not the stored ones.
 */
const COMMENTS_PAGE = 500;

interface CommentRow {
  id: string;
  momentID: string;
  userID: string;
  content: string;
  createdAt: number;
  /**
   * 0 while the comment stands.
   */
  deletedAt: number;
}

/** A post under which this person may say something. */
function openMoment({ db, im }: Platform, momentID: string, userID: string): MomentRow {
  const moment = requireMoment(db, momentID);
  // Comes before the check for friends, so a stranger too gets this code for an official post.
  if (moment.userID === OFFICIAL_ACCOUNT_ID) throw new Refusal(20307, 'Nobody likes or comments here');
  if (!createAudience(im, userID).sees(moment.userID)) throw new Refusal(20303, 'Only for friends');
  return moment;
}

// Likes

export function likeMoment(platform: Platform, momentID: string, userID: string, at = Date.now()) {
  const { db } = platform;
  // The like and its notice are stored together or not at all.
  db.transact(() => {
    const moment = openMoment(platform, momentID, userID);
    const { changes } = db.run(
      'insert into momentLikes (momentID, userID, createdAt) values (?, ?, ?) on conflict do nothing',
      momentID,
      userID,
      at,
    );
    // Ends here for a repeated like, which changed nothing, and for people who like their own
    // post.
    if (changes === 0 || moment.userID === userID) return;
    notify(platform, { userID: moment.userID, type: 'like', actorID: userID, momentID, at });
  });
}

/** Also for whoever is no friend any more. */
export function unlikeMoment({ db }: Platform, momentID: string, userID: string) {
  requireMoment(db, momentID);
  // The notice of the like stays in its table; `noticesFor` hides it as long as there is no like
  // to match it.
  db.run('delete from momentLikes where momentID = ? and userID = ?', momentID, userID);
}

// Comments

interface NewComment {
  momentID: string;
  userID: string;
  /** may begin with a reply marker */
  content: string;
  /** The same one again makes no second comment, and is refused when the first one is gone. */
  requestID: string;
  at?: number;
}

export function addComment(platform: Platform, comment: NewComment): string {
  const { db } = platform;
  const { momentID, userID, content, requestID, at = Date.now() } = comment;
  return db.transact(() => {
    // Runs ahead of the repeat check, so even a repeated request is refused once the two are no
    // longer friends.
    const moment = openMoment(platform, momentID, userID);
    // Looks at deleted comments as well, or a late repeat would run into the unique request ID at
    // the insert.
    const earlier = db.get<CommentRow>(
      'select * from momentComments where userID = ? and requestID = ?',
      userID,
      requestID,
    );
    if (earlier?.deletedAt) throw new Refusal(20305, 'This comment is gone');
    if (earlier) return earlier.id;
    const id = newID();
    db.run(
      'insert into momentComments (id, momentID, userID, content, requestID, createdAt) values (?, ?, ?, ?, ?, ?)',
      id,
      momentID,
      userID,
      content,
      requestID,
      at,
    );
    // The answered comment must stand under the same post. A marker that names a deleted comment
    // or one from elsewhere finds nothing, and the new comment is then treated like any other.
    const answered = db.get<CommentRow>(
      'select * from momentComments where id = ? and momentID = ? and deletedAt = 0',
      parseReplyMarker(content).replyToCommentID ?? '',
      momentID,
    );
    const told = { actorID: userID, momentID, commentID: id, at };
    const answeredID = answered?.userID;
    // Nobody is told twice or of their own words. If alice answers chen under ben's post, chen
    // gets a reply and ben a comment. If she answers ben there, he gets just the reply; if she
    // answers herself, ben gets just the comment.
    if (answeredID && answeredID !== userID) notify(platform, { ...told, userID: answeredID, type: 'reply' });
    if (moment.userID !== userID && moment.userID !== answeredID) {
      notify(platform, { ...told, userID: moment.userID, type: 'comment' });
    }
    return id;
  });
}

/** Newest first, from the one before `cursorID` on. */
export function listComments({ db, im }: Platform, momentID: string, readerID: string, cursorID: string) {
  const { userID: authorID } = requireMoment(db, momentID);
  const { sees, hears } = createAudience(im, readerID);
  if (!sees(authorID)) throw new Refusal(20303, 'Only for friends');
  // The query has no limit because unheard people are filtered out afterwards; a limit in it could
  // leave pages short. A comment deleted since still serves as cursor, since its row keeps its
  // time.
  const heard = db
    .all<CommentRow>(
      `select * from momentComments where momentID = ?1 and deletedAt = 0
       and (?2 = '' or (createdAt, id) < (select createdAt, id from momentComments where id = ?2))
       order by createdAt desc, id desc`,
      momentID,
      cursorID,
    )
    .filter(({ userID }) => hears(authorID, userID));
  const rows = heard.slice(0, COMMENTS_PAGE);
  const authorOf = authorsOf(
    db,
    rows.map(({ userID }) => userID),
  );
  return {
    comments: rows.map(({ id, userID, content }) => ({ id, author: authorOf(userID), content })),
    hasMore: heard.length > rows.length,
  };
}

export function deleteComment({ db }: Platform, id: string, userID: string) {
  // One statement checks and deletes. An unknown ID, somebody else's comment and one already
  // deleted change no row and get the same refusal. The row keeps its request ID, by which
  // `addComment` recognises a late repeat.
  const { changes } = db.run(
    "update momentComments set deletedAt = ?, content = '' where id = ? and userID = ? and deletedAt = 0",
    Date.now(),
    id,
    userID,
  );
  if (changes === 0) throw new Refusal(20305, 'This comment is gone');
}
