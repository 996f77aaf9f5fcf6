/*
 * Keeps group members in the local database and answers the app's questions about them from there.
 * A stored version marks a group whose whole list is held; without one, only the own record can be
 * relied on. Reads first check the own record and fetch the list if it is not held, while somebody
 * outside the group is answered straight from the server. Events then change single rows and move
 * the version on. Two maps of running promises keep simultaneous callers from fetching twice or
 * reading a half-written list.
 */
import type { ImEvents, JoinedGroup } from '@platform/wire';
import { containsWords } from '@/format/searchFold';
import type { ImGroupMember } from '@/im/types';
import type { Connection } from './connection';
import { CODE, CoreError } from './coreError';
import type { CoreEnvironment } from './environment';
import type { LocalDatabase } from './localDatabase';
import { memberRecord } from './records';

const LIST = 'members';
/**
 * A list of 1,200 members goes in with three calls, of 500, 500 and 200 rows.
 */
const ROWS_PER_INSERT = 500;
const FETCH_WITHIN_MS = 20_000;

type MemberEvents = Pick<ImEvents, 'OnGroupMemberAdded' | 'OnGroupMemberDeleted' | 'OnGroupMemberInfoChanged'>;

interface MemberParts {
  selfID: string;
  db: LocalDatabase;
  request: Connection['request'];
  emit: CoreEnvironment['emit'];
  /** false until the joined groups were fetched for the first time */
  isSynced(): boolean;
}

export type Members = ReturnType<typeof createMembers>;

/**
 * The own record of every joined group is always stored. The whole list of a group is fetched when somebody first
 * asks for it and kept current from then on.
 */
export function createMembers({ selfID, db, request, emit, isSynced }: MemberParts) {
  // Whoever asks while a group's list is on its way gets the same promise.
  const fetching = new Map<string, Promise<unknown>>();
  /** While a list is written anew, the own record is missing from it. */
  const replacing = new Map<string, Promise<unknown>>();

  // null means that the list is not held. A version of 0 is kept apart from that and counts as
  // held.
  const heldVersion = async (groupID: string) =>
    (await db.record<{ version: number }>('getVersionSync', LIST, groupID))?.version ?? null;

  const holdVersion = (groupID: string, version: number) =>
    db.run('setVersionSync', {
      tableName: LIST,
      entityID: groupID,
      versionID: '',
      version,
      createTime: 0,
      uidList: [],
    });

  // The delete makes room for the insert, so this works for new and known members alike. Both are
  // posted before either is awaited: the database works in order, so no read gets in between and
  // misses the member.
  const putMember = (member: ImGroupMember) =>
    Promise.all([
      db.run('deleteGroupMember', member.groupID, member.userID),
      db.run('insertGroupMember', memberRecord(member)),
    ]);

  // Rows and version have to go together. A version left behind would pass off an empty table as
  // the complete list.
  const forget = (groupID: string) =>
    Promise.all([db.run('deleteGroupAllMembers', groupID), db.run('deleteVersionSync', LIST, groupID)]);

  async function insertAll(members: ImGroupMember[]) {
    const rows = members.map(memberRecord);
    for (let start = 0; start < rows.length; start += ROWS_PER_INSERT) {
      await db.run('batchInsertGroupMember', rows.slice(start, start + ROWS_PER_INSERT));
    }
  }

  // Waits for a running replacement, as its first step deletes the own row and null would be taken
  // for having left the group. If the replacement fails, this fails too.
  async function ownRecord(groupID: string): Promise<ImGroupMember | null> {
    await replacing.get(groupID);
    return db.record<ImGroupMember>('getGroupMemberInfoByGroupIDUserID', groupID, selfID);
  }

  // The version comes last: if an insert fails, none is held, and the next one who asks fetches
  // the list again instead of trusting a part of it.
  async function replaceAll(groupID: string, members: ImGroupMember[], version: number) {
    await forget(groupID);
    await insertAll(members);
    await holdVersion(groupID, version);
  }

  function fetchWhole(groupID: string): Promise<unknown> {
    const running = fetching.get(groupID);
    if (running) return running;
    const fetched = request(
      'members',
      { groupID },
      {
        withinMs: FETCH_WITHIN_MS,
        async apply({ members, ver }) {
          // `finally` runs later than the next line even if the work ends quickly, so the entry is
          // set before it is removed.
          const replaced = replaceAll(groupID, members, ver).finally(() => replacing.delete(groupID));
          replacing.set(groupID, replaced);
          await replaced;
        },
      },
    ).finally(() => fetching.delete(groupID));
    fetching.set(groupID, fetched);
    return fetched;
  }

  /** null once the whole list is stored; somebody outside the group gets the few members that the server shows. */
  async function ofOutsiders(groupID: string): Promise<ImGroupMember[] | null> {
    // The own record decides who is inside. For members the list is fetched only while no version
    // is held; after that the callers read the database.
    if (await ownRecord(groupID)) {
      if ((await heldVersion(groupID)) === null) await fetchWhole(groupID);
      return null;
    }
    // This answer is not stored, so every question from outside goes to the server again.
    return (await request('members', { groupID }, { withinMs: FETCH_WITHIN_MS })).members;
  }

  async function memberChanged(event: keyof MemberEvents, member: ImGroupMember, ver: number | undefined) {
    // Additions and changes of others are skipped while the list is not held, since the later
    // fetch brings them anyway. The own record is kept current in both cases, and deletions need
    // no check.
    const isHeld = (await heldVersion(member.groupID)) !== null;
    if (event === 'OnGroupMemberDeleted') await db.run('deleteGroupMember', member.groupID, member.userID);
    else if (isHeld || member.userID === selfID) await putMember(member);
    // Moved on only after the row was written. An event without a version leaves the old one,
    // which then differs from the server's at the next sync and causes a new fetch.
    if (isHeld && ver) await holdVersion(member.groupID, ver);
    emit(event, member);
  }

  async function some(groupID: string, userIDs: string[]): Promise<ImGroupMember[]> {
    const outside = await ofOutsiders(groupID);
    if (outside) return outside.filter(({ userID }) => userIDs.includes(userID));
    return (await db.list<ImGroupMember>('getGroupSomeMemberInfo', groupID, userIDs)).map(memberRecord);
  }

  /** An answer without the record locks the chat as "left", so it must never come out of ignorance. */
  async function own(groupID: string): Promise<ImGroupMember[]> {
    const member = await ownRecord(groupID);
    if (!member && !isSynced()) throw new CoreError(CODE.NotFound, 'the groups are not synced yet');
    return member ? [memberRecord(member)] : [];
  }

  return {
    forget,
    events: {
      OnGroupMemberAdded: (member: ImGroupMember, ver?: number) => memberChanged('OnGroupMemberAdded', member, ver),
      OnGroupMemberDeleted: (member: ImGroupMember, ver?: number) => memberChanged('OnGroupMemberDeleted', member, ver),
      OnGroupMemberInfoChanged: (member: ImGroupMember, ver?: number) =>
        memberChanged('OnGroupMemberInfoChanged', member, ver),
    },
    // A group not stored yet gets just the own record. If the held version equals the server's,
    // nothing is touched. If it differs, say 7 against 9, or none is held, the list is forgotten
    // and the own record written anew; the whole list waits until somebody asks.
    async syncOwn(groups: JoinedGroup[]) {
      const stored = new Set(await db.list<string>('getGroupMemberAllGroupIDs'));
      const added: ImGroupMember[] = [];
      for (const { group, me, memberVer } of groups) {
        const { groupID } = group;
        if (!stored.has(groupID)) added.push(me);
        else if ((await heldVersion(groupID)) !== memberVer) {
          // Posted together: whoever finds no own record takes the group for left.
          await Promise.all([forget(groupID), db.run('insertGroupMember', memberRecord(me))]);
        }
      }
      await insertAll(added);
    },
    async clear() {
      for (const groupID of await db.list<string>('getGroupMemberAllGroupIDs')) await forget(groupID);
    },
    reads: {
      // For the own record alone no whole list is fetched. An empty list of IDs goes this way too,
      // as `every` is true for it.
      getSpecifiedGroupMembersInfo: ({ groupID, userIDList }: { groupID: string; userIDList: string[] }) =>
        userIDList.every((userID) => userID === selfID) ? own(groupID) : some(groupID, userIDList),
      getUsersInGroup: async ({ groupID, userIDList }: { groupID: string; userIDList: string[] }) =>
        (await some(groupID, userIDList)).map(({ userID }) => userID),
      async getGroupMemberList(given: { groupID: string; filter: number; offset: number; count: number }) {
        const { groupID, filter, offset, count } = given;
        const outside = await ofOutsiders(groupID);
        // Cuts the page here, because no database query does it: offset 20 and count 20 give the
        // entries 20 to 39.
        if (outside) return outside.slice(offset, offset + count);
        const rows = await db.list<ImGroupMember>('getGroupMemberListSplit', groupID, filter, offset, count, '');
        return rows.map(memberRecord);
      },
      async searchGroupMembers(given: {
        groupID: string;
        keywordList: string[];
        isSearchUserID?: boolean;
        isSearchMemberNickname?: boolean;
        offset: number;
        count: number;
      }) {
        const { groupID, keywordList, isSearchUserID, isSearchMemberNickname, offset, count } = given;
        // Only the first keyword is searched for.
        const [keyword = ''] = keywordList;
        // Outsiders find nobody. For members this call also makes sure that the whole list is
        // stored before it is read below.
        if (await ofOutsiders(groupID)) return [];
        const members = (await db.list<ImGroupMember>('getGroupMemberListByGroupID', groupID)).map(memberRecord);
        // Filtered and sorted before the page is cut, with the latest to join first, so the pages
        // follow on from one another.
        return members
          .filter(({ userID, nickname }) => {
            // A field takes part only if its flag is set; with neither flag nobody matches.
            const texts = [isSearchUserID && userID, isSearchMemberNickname && nickname];
            return texts.some((text) => text && containsWords(text, keyword));
          })
          .sort((a, b) => b.joinTime - a.joinTime)
          .slice(offset, offset + count);
      },
    },
  };
}
