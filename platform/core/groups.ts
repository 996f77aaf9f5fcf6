/*
 * Stores joined groups and requests to join, and answers the app from these rows. Events and sync
 * answers are written first; events are then passed on to the app, while a sync emits nothing
 * here. A group that is left takes its member rows with it, and a changed name or picture is
 * copied to the group's chat. Looking up groups by ID is the exception among the reads: it asks
 * the server first and falls back to the stored rows.
 */
import type { ImEvents, SyncAnswer } from '@platform/wire';
import { containsWords } from '@/format/searchFold';
import type { ImGroup, ImGroupApplication } from '@/im/types';
import type { Connection } from './connection';
import type { Conversations } from './conversations';
import { isNoConnection } from './coreError';
import type { CoreEnvironment } from './environment';
import type { LocalDatabase } from './localDatabase';
import type { Members } from './members';
import { groupRecord, groupRequestRecord } from './records';

type GroupEvents = Pick<
  ImEvents,
  | 'OnJoinedGroupAdded'
  | 'OnJoinedGroupDeleted'
  | 'OnGroupDismissed'
  | 'OnGroupInfoChanged'
  | 'OnGroupApplicationAdded'
  | 'OnGroupApplicationAccepted'
  | 'OnGroupApplicationRejected'
>;

interface GroupParts {
  selfID: string;
  db: LocalDatabase;
  conversations: Conversations;
  members: Members;
  request: Connection['request'];
  emit: CoreEnvironment['emit'];
}

/** Joined groups and requests to join: what is stored and what the app reads. */
export function createGroups({ selfID, db, conversations, members, request, emit }: GroupParts) {
  // The deletion is posted first, so a group that is already stored is replaced and not inserted a
  // second time.
  const putGroup = (group: ImGroup) =>
    Promise.all([db.run('deleteGroup', group.groupID), db.run('insertGroup', groupRecord(group))]);

  // Removes the group and what is kept of its members. The chat is not touched here.
  async function forgetGroup(groupID: string) {
    await db.run('deleteGroup', groupID);
    await members.forget(groupID);
  }

  function renameChats(groups: ImGroup[], held?: Set<string>) {
    const byID = new Map(groups.map((group) => [group.groupID, group]));
    const renamed = conversations.all().flatMap((conversation) => {
      const group = byID.get(conversation.groupID);
      return group ? [{ ...conversation, showName: group.groupName, faceURL: group.faceURL }] : [];
    });
    return conversations.store(renamed, held);
  }

  async function putRequest(request: ImGroupApplication) {
    // The applicant decides the table. For the user 'ann', her own request goes to the group
    // requests, and one from 'ben', which she may decide on, goes to the admin requests. Deletion
    // and insertion must use the same side, or the old row would stay.
    const own = request.userID === selfID;
    // Set after the spread, so the time of the request replaces whatever creation time the record
    // carries.
    const row = { ...groupRequestRecord(request), createTime: request.reqTime };
    await Promise.all([
      db.run(own ? 'deleteGroupRequest' : 'deleteAdminGroupRequest', request.groupID, request.userID),
      db.run(own ? 'insertGroupRequest' : 'insertAdminGroupRequest', row),
    ]);
  }

  async function requestChanged(event: keyof GroupEvents, request: ImGroupApplication) {
    await putRequest(request);
    emit(event, request);
  }

  const events: { [K in keyof GroupEvents]: (data: GroupEvents[K]) => Promise<void> } = {
    async OnJoinedGroupAdded(group) {
      await putGroup(group);
      await renameChats([group]);
      emit('OnJoinedGroupAdded', group);
    },
    async OnJoinedGroupDeleted(group) {
      await forgetGroup(group.groupID);
      emit('OnJoinedGroupDeleted', group);
    },
    async OnGroupDismissed(group) {
      await forgetGroup(group.groupID);
      emit('OnGroupDismissed', group);
    },
    async OnGroupInfoChanged(group) {
      // An update and not a deletion with an insert, so this event does not add a group that has
      // no row.
      await db.run('updateGroup', group.groupID, groupRecord(group));
      await renameChats([group]);
      emit('OnGroupInfoChanged', group);
    },
    OnGroupApplicationAdded: (request) => requestChanged('OnGroupApplicationAdded', request),
    OnGroupApplicationAccepted: (request) => requestChanged('OnGroupApplicationAccepted', request),
    OnGroupApplicationRejected: (request) => requestChanged('OnGroupApplicationRejected', request),
  };

  // Serves both kinds of sync, because `putRequest` finds the right table for each row by itself.
  const putRequests = async ({ items }: { items: ImGroupApplication[] }) => {
    await Promise.all(items.map(putRequest));
  };

  const requestsFrom = async (method: 'getSendGroupApplication' | 'getAdminGroupApplication') =>
    (await db.list<ImGroupApplication>(method)).map(groupRequestRecord);

  return {
    events,
    sync: {
      async groups({ items, gone }: SyncAnswer<'groups'>, held: Set<string>) {
        // Groups that are gone lose their member rows too, which the plain deletion further down
        // would leave behind.
        for (const groupID of gone) await forgetGroup(groupID);
        // Before the groups: one that is listed without the own record counts as left.
        await members.syncOwn(items);
        const groups = items.map(({ group }) => groupRecord(group));
        // Only groups that already have a row need the deletion. With g1 stored and g1 and g2 in
        // the answer, g1 is deleted and both are inserted.
        const stored = await db.list<ImGroup>(
          'getGroups',
          groups.map(({ groupID }) => groupID),
        );
        const writes = stored.map(({ groupID }) => db.run('deleteGroup', groupID));
        if (groups.length > 0) writes.push(db.run('batchInsertGroup', groups));
        await Promise.all(writes);
        await renameChats(groups, held);
      },
      groupRequests: putRequests,
      adminRequests: putRequests,
    },
    // The groups go in one statement, but the requests are listed first and deleted by group and
    // applicant, one after the other.
    async clear() {
      await db.run('deleteAllGroup');
      for (const request of await requestsFrom('getSendGroupApplication')) {
        await db.run('deleteGroupRequest', request.groupID, request.userID);
      }
      for (const request of await requestsFrom('getAdminGroupApplication')) {
        await db.run('deleteAdminGroupRequest', request.groupID, request.userID);
      }
      await members.clear();
    },
    reads: {
      // Pages follow the order in which the database lists the groups; nothing is sorted here. The
      // cut comes before the conversion, so just the rows of the page are converted.
      async getJoinedGroupListPage({ offset, count }: { offset: number; count: number }) {
        const groups = await db.list<ImGroup>('getJoinedGroupList');
        return groups.slice(offset, offset + count).map(groupRecord);
      },
      async searchGroups(given: { keywordList: string[]; isSearchGroupID?: boolean; isSearchGroupName?: boolean }) {
        const { keywordList, isSearchGroupID, isSearchGroupName } = given;
        if (!isSearchGroupID && !isSearchGroupName) return [];
        const groups = (await db.list<ImGroup>('getJoinedGroupList')).map(groupRecord);
        return groups
          .filter(({ groupID, groupName }) => {
            // A field that is switched off becomes false and cannot match.
            const texts = [isSearchGroupID && groupID, isSearchGroupName && groupName];
            return keywordList.some((keyword) => texts.some((text) => text && containsWords(text, keyword)));
          })
          .sort((a, b) => b.createTime - a.createTime);
      },
      /** Also groups that the user is not in; unknown ones are left out. */
      async getSpecifiedGroupsInfo(groupIDs: string[]) {
        try {
          // The await keeps a rejection inside this try; without it the stored groups below would
          // never be used.
          return await request('getSpecifiedGroupsInfo', groupIDs, {
            async apply(fresh) {
              // Only joined groups have a row to update.
              await Promise.all(fresh.map((group) => db.run('updateGroup', group.groupID, groupRecord(group))));
              return fresh;
            },
          });
        } catch (error) {
          // Any other failure leaves the list empty and is thrown again. The Set keeps an ID that
          // is asked for twice from counting twice: for g1, g1 and g2 two stored rows are enough,
          // while g1 alone gives 1 < 2 and the error stands.
          const stored = isNoConnection(error) ? await db.list<ImGroup>('getGroups', groupIDs) : [];
          // A missing group would count as unknown to everybody.
          if (stored.length < new Set(groupIDs).size) throw error;
          return stored.map(groupRecord);
        }
      },
      getGroupApplicationListAsRecipient: () => requestsFrom('getAdminGroupApplication'),
      getGroupApplicationListAsApplicant: () => requestsFrom('getSendGroupApplication'),
    },
  };
}
