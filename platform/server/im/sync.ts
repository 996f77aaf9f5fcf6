/*
 * Tells a device what has changed for its user since a clock value, one part at a time and page by
 * page. `sync` picks the reader for the part, the reader fetches at most one page of rows, and
 * `pageOf` sorts them into items and IDs of removed things. Nothing is kept between calls: the
 * caller asks again with a larger `offset` while `more` is true. The parts that only correct what
 * a device already holds stay empty when `since` is 0.
 */
import type { MessageChange, SyncAnswer, SyncPart, SyncParts } from '@platform/wire';
import type { ImFriendApplication, ImMessage } from '@/im/types';
import { type ConversationRow, requireSide, type SideRow, stateWriter } from './conversations';
import { FRIEND_REQUESTS } from './friendActions';
import { BLACKS, type BlackRow, blackRecord, FRIENDS, type FriendRow, friendRecord } from './friends';
import { GROUP_REQUESTS, type GroupRequestRow, groupRequestRecord, ownRequestRecord } from './groupRequests';
import { groupRecord, groupRow, MEMBERS, type MemberRow, memberRecord } from './groups';
import type { Im } from './im';
import { rowsFor } from './messages';

/**
 * Stands in the limit of the queries and in the test for `more`, and must be the same in both.
 */
const PAGE = 500;
/**
 * Counted in characters of JSON, not bytes. It is tested before a row is added, so a page can
 * exceed it by its last item.
 */
const PAGE_LENGTH = 2 * 1024 * 1024;

interface Query {
  userID: string;
  /** Changes at this clock value come again: a broken connection may have swallowed some of its events. */
  since: number;
  offset: number;
}

type PartReader<P extends SyncPart> = (im: Im, query: Query) => SyncAnswer<P>;

/** Rows that are gone are paged with the others, so that no removal moves a page. */
function pageOf<Row, Item>(rows: Row[], toItem: (row: Row) => Item, goneID: (row: Row) => string | null = () => null) {
  const items: Item[] = [];
  const gone: string[] = [];
  // Removed rows add nothing to it. With items of 1.5 million characters each, two are taken,
  // which makes 3 million, and the third row ends the page.
  let length = 0;
  for (const row of rows) {
    // the newest messages of a few hundred chats may be long ones
    if (length > PAGE_LENGTH) return { items, gone, more: true };
    const id = goneID(row);
    if (id === null) {
      const item = toItem(row);
      items.push(item);
      length += JSON.stringify(item).length;
    } else gone.push(id);
  }
  // A full page counts as having more behind it: exactly 500 rows give true, and the next page
  // comes back empty with false; 499 rows give false at once.
  return { items, gone, more: rows.length === PAGE };
}

/**
 * The mapped type makes a part without a reader a compile error. Readers that order by IDs keep a
 * row in its place when it changes again between two pages; ordered by `ver` it would move to the
 * end and a neighbour could be skipped.
 */
const PARTS: { [P in SyncPart]: PartReader<P> } = {
  friends: (im, { userID, since, offset }) =>
    pageOf(
      im.db.all<FriendRow>(
        `${FRIENDS} where f.ownerUserID = ? and f.ver >= ? order by f.userID limit ${PAGE} offset ?`,
        userID,
        since,
        offset,
      ),
      friendRecord,
      (row) => (row.gone ? row.userID : null),
    ),

  blacks: (im, { userID, since, offset }) =>
    pageOf(
      im.db.all<BlackRow>(
        `${BLACKS} where b.ownerUserID = ? and b.ver >= ? order by b.userID limit ${PAGE} offset ?`,
        userID,
        since,
        offset,
      ),
      blackRecord,
      (row) => (row.gone ? row.userID : null),
    ),

  friendRequests: (im, { userID, since, offset }) =>
    pageOf(
      im.db.all<ImFriendApplication>(
        `${FRIEND_REQUESTS} where (r.fromUserID = ?1 or r.toUserID = ?1) and r.ver >= ?2
         order by r.fromUserID, r.toUserID limit ${PAGE} offset ?3`,
        userID,
        since,
        offset,
      ),
      (request) => request,
    ),

  groups: (im, { userID, since, offset }) => {
    // Either version brings the row, so a changed group also reaches members whose own row stayed
    // the same.
    const mine = im.db.all<MemberRow>(
      `${MEMBERS} join im_groups g on g.groupID = m.groupID where m.userID = ?1 and (m.ver >= ?2 or g.ver >= ?2)
       order by m.groupID limit ${PAGE} offset ?3`,
      userID,
      since,
      offset,
    );
    const groups = mine.flatMap((me) => {
      const group = groupRow(im, me.groupID);
      return group ? [{ me, group }] : [];
    });
    return pageOf(
      groups,
      ({ me, group }) => ({ group: groupRecord(group), me: memberRecord(me), memberVer: group.memberVer }),
      ({ me }) => (me.gone ? me.groupID : null),
    );
  },

  groupRequests: (im, { userID, since, offset }) =>
    pageOf(
      im.db.all<GroupRequestRow>(
        `${GROUP_REQUESTS} where r.userID = ? and r.ver >= ? order by r.groupID limit ${PAGE} offset ?`,
        userID,
        since,
        offset,
      ),
      (row) => ownRequestRecord(im, row),
    ),

  adminRequests: (im, { userID, since, offset }) =>
    pageOf(
      im.db.all<GroupRequestRow>(
        `${GROUP_REQUESTS} join im_group_members m on m.groupID = r.groupID and m.userID = ? and m.gone = 0
         and m.roleLevel >= 60 where r.ver >= ? order by r.groupID, r.userID limit ${PAGE} offset ?`,
        userID,
        since,
        offset,
      ),
      groupRequestRecord,
    ),

  // One joined row holds both the shared conversation and the user's side of it, hence `row` twice
  // for `stateWriter`.
  conversations: (im, { userID, since, offset }) =>
    pageOf(
      im.db.all<SideRow & ConversationRow>(
        `select s.*, c.type, c.groupID, c.maxSeq, c.lastTime from im_user_conversations s
         join im_conversations c on c.conversationID = s.conversationID
         where s.userID = ?1 and (s.ver >= ?2 or c.ver >= ?2) order by s.conversationID limit ${PAGE} offset ?3`,
        userID,
        since,
        offset,
      ),
      (row) => stateWriter(im, row)(row),
    ),

  changes: (im, { userID, since, offset }) => {
    if (since === 0) return { items: [], gone: [], more: false };
    // Collects the seqs of changed messages and of those this user deleted, as `[4,9]` per
    // conversation; `union` lists a seq that is both only once. `changed > 0` looks redundant, but
    // SQLite uses the partial index only when the query repeats its condition. `cross join` fixes
    // the order: changed messages first, then the user's side of each.
    const changed = im.db.all<{ conversationID: string; seqs: string }>(
      `select conversationID, json_group_array(seq) as seqs from (
         select m.conversationID, m.seq from im_messages m cross join im_user_conversations s
         on s.userID = ?1 and s.conversationID = m.conversationID where m.changed > 0 and m.changed >= ?2
         union select conversationID, seq from im_deleted where userID = ?1 and ver >= ?2)
       group by conversationID order by conversationID limit ${PAGE} offset ?3`,
      userID,
      since,
      offset,
    );
    return pageOf(changed, ({ conversationID, seqs }): MessageChange => {
      const { conversation, side } = requireSide(im, userID, conversationID);
      // `?5` is filled by `seqs`, so it depends on `rowsFor` binding four values of its own before
      // it.
      const items = rowsFor(im, side, conversation, 'seq in (select value from json_each(?5))', seqs);
      return { conversationID, items, conversation: stateWriter(im, conversation)(side) };
    });
  },

  reads: (im, { userID, since, offset }) => {
    // `readVer` starts at 0, so without this line a first sync would list every peer.
    if (since === 0) return { items: [], gone: [], more: false };
    // Compares `readVer`, not `ver`, so other changes to the peer's row stay out. A `toldReadSeq`
    // takes precedence over the real position: told 7 and read 12 gives 7, told null gives 12.
    return pageOf(
      im.db.all<SyncParts['reads']>(
        `select peer.conversationID, coalesce(peer.toldReadSeq, peer.hasReadSeq) as hasReadSeq, peer.readTime from im_user_conversations mine
         join im_conversations c on c.conversationID = mine.conversationID and c.type = 1
         join im_user_conversations peer on peer.conversationID = mine.conversationID and peer.userID <> mine.userID
         where mine.userID = ? and peer.readVer >= ? order by peer.conversationID limit ${PAGE} offset ?`,
        userID,
        since,
        offset,
      ),
      (position) => position,
    );
  },

  // also what was heard already: a page that was reloaded while it rang has to ring again
  signals: (im, { userID, offset }) =>
    pageOf(
      im.db.all<{ message: string }>(
        `select message from im_signals where userID = ? and expireTime > ? order by ver limit ${PAGE} offset ?`,
        userID,
        im.now(),
        offset,
      ),
      ({ message }): ImMessage => JSON.parse(message),
    ),
};

export const sync = (
  im: Im,
  userID: string,
  { part, since, offset }: { part: SyncPart; since: number; offset: number },
) => PARTS[part](im, { userID, since, offset });
