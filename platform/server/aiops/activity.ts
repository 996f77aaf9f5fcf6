/*
 * Keeps the log of what is said for an operator and serves it page by page. speak posts a message
 * and logs it through logSaid, which takes moment comments as well. listActivity reads rows back,
 * and itemsOf gives them today's names, with the logged ones to fall back on. Deleting takes the
 * words away where they were said but leaves the row, with deletedAt set. Rows belong to the
 * operator in userID, whoever the speaker was.
 */
import { newID } from '@platform/server/account/secrets';
import { findUser, findUsers } from '@platform/server/account/users';
import { removeForAll } from '@platform/server/chats/removeForAll';
import { badRequest, notAllowed } from '@platform/server/http/refusal';
import { deleteComment } from '@platform/server/moments/momentTalk';
import type { Platform } from '@platform/server/platform';
import type { AiActivityItem } from '@/api/aiOpsApi';
import { splitGraphemes } from '@/format/graphemes';
import { startOfDay } from './dayHours';

const PREVIEW_GRAPHEMES = 80;

type Kind = 'group_message' | 'moment_comment' | 'private_reply' | 'dm_proactive';

/**
 * commentID and seq tell deleteActivity what to take back: a comment, or a message in
 * conversationID. What a sentence doesn't have is stored as an empty string or 0, and a deletedAt
 * of 0 means that it still stands.
 */
interface ActivityRow {
  id: string;
  kind: Kind;
  speakerID: string;
  speakerName: string;
  targetID: string;
  targetName: string;
  replyToID: string;
  text: string;
  conversationID: string;
  seq: number;
  clientMsgID: string;
  commentID: string;
  createdAt: number;
  deletedAt: number;
}

type Said = Pick<ActivityRow, 'kind' | 'speakerID' | 'targetID' | 'text'> &
  Partial<Pick<ActivityRow, 'replyToID' | 'conversationID' | 'seq' | 'clientMsgID' | 'commentID'>>;

/** Names go into the log too: it still tells who spoke where when account or group are gone. */
export function logSaid({ db, im, now }: Platform, operatorID: string, said: Said): void {
  // The target may be a group, a person or a moment, so not finding a user is normal here. A
  // group's name goes before a nickname, and a target with neither is logged without a name.
  const [speaker, target] = [findUser(db, said.speakerID), findUser(db, said.targetID)];
  db.run(
    `insert into aiActivity (id, userID, kind, speakerID, speakerName, targetID, targetName, replyToID, text,
     conversationID, seq, clientMsgID, commentID, createdAt) values (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
    newID(),
    operatorID,
    said.kind,
    said.speakerID,
    speaker?.nickname ?? '',
    said.targetID,
    im.group(said.targetID)?.groupName ?? target?.nickname ?? '',
    said.replyToID ?? '',
    said.text,
    said.conversationID ?? '',
    said.seq ?? 0,
    said.clientMsgID ?? '',
    said.commentID ?? '',
    now(),
  );
}

/** Says it, and writes it down. */
export function speak(
  platform: Platform,
  operatorID: string,
  said: Pick<Said, 'speakerID' | 'targetID' | 'text' | 'replyToID'> & { kind: Exclude<Kind, 'moment_comment'> },
): void {
  const { db, im } = platform;
  // Message and log entry share a transaction, so that a failure of one does not leave the other
  // behind.
  db.transact(() => {
    const to = said.kind === 'group_message' ? { groupID: said.targetID } : { recvID: said.targetID };
    const posted = im.post({ sendID: said.speakerID, ...to, contentType: 101, content: { content: said.text } });
    // What post returns is laid over said, so that the row can carry the place of the message,
    // without which deleteActivity could not take it back.
    logSaid(platform, operatorID, { ...said, ...posted });
  });
}

/**
 * People are fetched in one query for the whole page, not row by row. Deleted accounts are missing
 * from the map: speaker and target then show their logged names, and replyTo is left out.
 */
function itemsOf({ db, im }: Platform, rows: ActivityRow[]): AiActivityItem[] {
  const people = new Map(
    findUsers(db, [...new Set(rows.flatMap((row) => [row.speakerID, row.targetID, row.replyToID]))]).map((user) => [
      user.userID,
      user,
    ]),
  );
  return rows.map((row) => {
    const [speaker, answered] = [people.get(row.speakerID), people.get(row.replyToID)];
    const targetName = im.group(row.targetID)?.groupName || people.get(row.targetID)?.nickname || row.targetName;
    // Cut by graphemes, so that an emoji made of several code points isn't torn apart. A text of
    // 80 stays whole; one of 81 is cut to 80 and gets the ellipsis.
    const graphemes = splitGraphemes(row.text);
    const type = { group_message: 'group', moment_comment: 'moment', private_reply: 'user', dm_proactive: 'user' }[
      row.kind
    ];
    return {
      id: row.id,
      kind: row.kind,
      aiUser: {
        userID: row.speakerID,
        nickname: speaker?.nickname ?? row.speakerName,
        faceURL: speaker?.faceURL ?? '',
      },
      target: { type, id: row.targetID, name: targetName },
      ...(answered && { replyTo: { userID: answered.userID, nickname: answered.nickname } }),
      text: row.text,
      preview: graphemes.length > PREVIEW_GRAPHEMES ? `${graphemes.slice(0, PREVIEW_GRAPHEMES).join('')}…` : row.text,
      createdAt: row.createdAt,
      deletedAt: row.deletedAt,
      clientMsgID: row.clientMsgID,
    };
  });
}

interface ActivityQuery {
  kinds?: string[];
  aiUserID?: string;
  groupID?: string;
  cursor?: string;
  limit: number;
}

/**
 * Pages go by position, not by offset, so entries that are added meanwhile neither repeat nor hide
 * any. rowid settles the order of rows with the same createdAt. Filters left empty don't narrow
 * the list.
 */
export function listActivity(platform: Platform, operatorID: string, query: ActivityQuery) {
  const { db, im } = platform;
  const { kinds = [], aiUserID = '', groupID = '', cursor = '', limit } = query;
  // A cursor '1700.42' goes on with the rows that come before time 1700 and rowid 42. Without a
  // cursor, or with one that is not made of numbers, place becomes 0, which switches the condition
  // off and gives the first page.
  const [time, place] = cursor.split('.').map(Number);
  const rows = db.all<ActivityRow & { place: number }>(
    `select *, rowid as place from aiActivity where userID = ?1
     and (?2 = '[]' or kind in (select value from json_each(?2)))
     and (?3 = '' or speakerID = ?3) and (?4 = '' or (targetID = ?4 and kind = 'group_message'))
     and (?6 = 0 or (createdAt, rowid) < (?5, ?6)) order by createdAt desc, rowid desc limit ?7`,
    operatorID,
    JSON.stringify(kinds),
    aiUserID,
    groupID,
    time || 0,
    place || 0,
    limit + 1,
  );
  // One row more than limit was asked for, and it is not shown. With a limit of 20, a 21st row
  // proves that there is another page, whose cursor is then taken from the 20th.
  const shown = rows.slice(0, limit);
  const last = shown.at(-1);
  // The groups to filter by don't depend on the current filters, so the choice stays the same
  // while one is set. They are the 100 spoken in most recently. A renamed group has several logged
  // names, and max picks one of them in case the group itself no longer has any.
  const groups = db.all<{ id: string; name: string }>(
    `select targetID as id, max(targetName) as name from aiActivity where userID = ? and kind = 'group_message'
     group by targetID order by max(createdAt) desc limit 100`,
    operatorID,
  );
  return {
    items: itemsOf(platform, shown),
    facets: { groups: groups.map((group) => ({ ...group, name: im.group(group.id)?.groupName || group.name })) },
    nextCursor: rows.length > limit && last ? `${last.createdAt}.${last.place}` : '',
  };
}

/** Takes it away where it was said; the log keeps it. */
export function deleteActivity(platform: Platform, operatorID: string, id: string): void {
  const { db, im } = platform;
  // An entry of another operator is answered just like one that doesn't exist.
  const row = db.get<ActivityRow>('select * from aiActivity where id = ? and userID = ?', id, operatorID);
  if (!row) throw badRequest('Nothing in your log');
  // a repeat of a request whose answer was lost
  if (row.deletedAt > 0) return;
  // what was said in the operator's own name is taken back like any other message of theirs
  if (row.speakerID === operatorID && im.mayReach(operatorID, row.targetID)) throw notAllowed('Not for the others now');
  db.transact(() => {
    // Both ways act in the name of the speaker, whose words these are, not of the operator.
    if (row.commentID) deleteComment(platform, row.commentID, row.speakerID);
    else if (row.seq > 0) removeForAll(platform, row.conversationID, [row.seq], row.speakerID);
    // The mark is set even if there was neither a comment nor a message to take back.
    db.run('update aiActivity set deletedAt = ? where id = ?', Date.now(), id);
  });
}

/**
 * Entries deleted since still count, as they were said today. A kind without entries has no row in
 * the result and becomes 0. The kind 'dm_proactive' is not reported.
 */
export function countToday({ db, now }: Platform, operatorID: string) {
  const rows = db.all<{ kind: Kind; count: number }>(
    'select kind, count(*) as count from aiActivity where userID = ? and createdAt >= ? group by kind',
    operatorID,
    startOfDay(now()),
  );
  const countOf = (kind: Kind) => rows.find((row) => row.kind === kind)?.count ?? 0;
  return {
    groupMessages: countOf('group_message'),
    momentComments: countOf('moment_comment'),
    privateReplies: countOf('private_reply'),
  };
}

/** What was said there lately, the latest first. */
export const lastSaid = ({ db }: Platform, targetID: string, limit = 30) =>
  db.all<Pick<ActivityRow, 'speakerID' | 'text'>>(
    'select speakerID, text from aiActivity where targetID = ? order by createdAt desc, rowid desc limit ?',
    targetID,
    limit,
  );
