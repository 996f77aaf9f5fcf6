/*
 * Writes what the server reports about friends, blocked users and requests into the local
 * database, and answers the app's reads from there. A single change comes through the event
 * handlers, which store it, rename the chat if a friend is concerned, and then tell the app. The
 * answer of a sync is stored in bulk, and no event is emitted here for it. Chats hold their own
 * copy of a friend's name and picture, so a change to a friend has to be carried over to the
 * conversations as well.
 */
import type { ImEvents, SyncAnswer } from '@platform/wire';
import { containsWords } from '@/format/searchFold';
import { type ImBlockedUser, type ImFriend, type ImFriendApplication, SESSION_TYPE } from '@/im/types';
import type { Conversations } from './conversations';
import type { CoreEnvironment } from './environment';
import type { LocalDatabase } from './localDatabase';
import { blockedRecord, friendRecord, friendRequestRecord } from './records';

type FriendEvents = Pick<
  ImEvents,
  | 'OnFriendAdded'
  | 'OnFriendDeleted'
  | 'OnFriendInfoChanged'
  | 'OnBlackAdded'
  | 'OnBlackDeleted'
  | 'OnFriendApplicationAdded'
  | 'OnFriendApplicationAccepted'
  | 'OnFriendApplicationRejected'
>;

interface FriendParts {
  selfID: string;
  db: LocalDatabase;
  conversations: Conversations;
  emit: CoreEnvironment['emit'];
}

/**
 * An empty remark falls through to the nickname.
 */
const shownName = ({ remark, nickname }: ImFriend) => remark || nickname;

/** Friends, blocked users and friend requests: what is stored and what the app reads. */
export function createFriends({ selfID, db, conversations, emit }: FriendParts) {
  // What is written anew is posted together with its deletion, here and in a sync, so that no reader sees it missing.
  const putFriend = (friend: ImFriend) =>
    Promise.all([
      db.run('deleteFriend', friend.userID, selfID),
      db.run('insertFriend', friendRecord({ ...friend, ownerUserID: selfID })),
    ]);
  const putBlocked = (blocked: ImBlockedUser) =>
    Promise.all([
      db.run('deleteBlack', blocked.userID, selfID),
      db.run('insertBlack', blockedRecord({ ...blocked, ownerUserID: selfID })),
    ]);
  // The old row is looked up by sender and recipient, so a request that was answered or sent again
  // takes the place of the earlier one.
  const putRequest = (request: ImFriendApplication) =>
    Promise.all([
      db.run('deleteFriendRequestBothUserID', request.fromUserID, request.toUserID),
      db.run('insertFriendRequest', friendRequestRecord(request)),
    ]);

  /** The chat with somebody is called as that person is. */
  function renameChats(friends: ImFriend[], held?: Set<string>) {
    const byID = new Map(friends.map((friend) => [friend.userID, friend]));
    // For chats that are not single, or whose partner is not among the given friends, `friend` is
    // falsy and the chat is left out of the write.
    const renamed = conversations.all().flatMap((conversation) => {
      const friend = conversation.conversationType === SESSION_TYPE.single && byID.get(conversation.userID);
      return friend ? [{ ...conversation, showName: shownName(friend), faceURL: friend.faceURL }] : [];
    });
    return conversations.store(renamed, held);
  }

  const isFriend = async (userID: string) => (await db.record('getFriendInfoByFriendUserID', userID, selfID)) !== null;

  // Stored before it is emitted, so that a handler which reads the list at once finds the change.
  async function requestChanged(event: keyof FriendEvents, request: ImFriendApplication) {
    await putRequest(request);
    emit(event, request);
  }

  // The mapped type demands a handler for each name in FriendEvents, so a name added there does
  // not compile until it is handled here.
  const events: { [K in keyof FriendEvents]: (data: FriendEvents[K]) => Promise<void> } = {
    async OnFriendAdded(friend) {
      // The app appends an added friend unchecked.
      const event = (await isFriend(friend.userID)) ? 'OnFriendInfoChanged' : 'OnFriendAdded';
      // Has to come after the question above: once the row is written, `isFriend` says yes for
      // everybody, and a new friend would be reported as a mere change.
      await putFriend(friend);
      await renameChats([friend]);
      emit(event, friend);
    },
    async OnFriendInfoChanged(friend) {
      await putFriend(friend);
      await renameChats([friend]);
      emit('OnFriendInfoChanged', friend);
    },
    async OnFriendDeleted(friend) {
      await db.run('deleteFriend', friend.userID, selfID);
      // The chat outlives the friendship but loses the private name: with the remark 'Boss' and
      // the nickname 'Ben' it is called 'Ben' from now on.
      await renameChats([{ ...friend, remark: '' }]);
      emit('OnFriendDeleted', friend);
    },
    async OnBlackAdded(blocked) {
      await putBlocked(blocked);
      emit('OnBlackAdded', blocked);
    },
    async OnBlackDeleted(blocked) {
      await db.run('deleteBlack', blocked.userID, selfID);
      emit('OnBlackDeleted', blocked);
    },
    OnFriendApplicationAdded: (request) => requestChanged('OnFriendApplicationAdded', request),
    OnFriendApplicationAccepted: (request) => requestChanged('OnFriendApplicationAccepted', request),
    OnFriendApplicationRejected: (request) => requestChanged('OnFriendApplicationRejected', request),
  };

  const blackList = async () => (await db.list<ImBlockedUser>('getBlackList')).map(blockedRecord);

  return {
    events,
    sync: {
      async friends({ items, gone }: SyncAnswer<'friends'>, held: Set<string>) {
        // Finds out which of these have a row at all. With a and b stored, gone = [a] and items =
        // [b, c], the rows of a and b are deleted, then b and c are inserted.
        const stored = await db.list<ImFriend>('getFriendInfoList', [...gone, ...items.map(({ userID }) => userID)]);
        const rows = items.map((friend) => friendRecord({ ...friend, ownerUserID: selfID }));
        const writes = stored.map(({ userID }) => db.run('deleteFriend', userID, selfID));
        // Pushed after the deletions, which are therefore posted first; the other way round they
        // would remove the new rows. An answer that holds nothing but deletions posts no insert.
        if (rows.length > 0) writes.push(db.run('batchInsertFriend', rows));
        await Promise.all(writes);
        await renameChats(items, held);
      },
      async blacks({ items, gone }: SyncAnswer<'blacks'>) {
        await Promise.all([...gone.map((userID) => db.run('deleteBlack', userID, selfID)), ...items.map(putBlocked)]);
      },
      // Requests are added or replaced here; none is removed by a sync.
      async friendRequests({ items }: SyncAnswer<'friendRequests'>) {
        await Promise.all(items.map(putRequest));
      },
    },
    async clear() {
      await db.run('deleteAllFriend');
      for (const { userID } of await blackList()) await db.run('deleteBlack', userID, selfID);
      // Both lists are read before the first request is deleted. Like the blocked users above, the
      // requests are removed row by row, by their keys.
      const requests = [
        ...(await db.list<ImFriendApplication>('getRecvFriendApplication', selfID)),
        ...(await db.list<ImFriendApplication>('getSendFriendApplication', selfID)),
      ];
      for (const { fromUserID, toUserID } of requests) {
        await db.run('deleteFriendRequestBothUserID', fromUserID, toUserID);
      }
    },
    reads: {
      // Blocked friends are dropped and the whole list is sorted before the cut, so offsets count
      // shown friends. The user ID settles equal names; that keeps the order the same from call to
      // call, so that pages do not repeat or skip a friend. Offset 100 with count 50 gives places
      // 100 to 149, and an offset past the end gives an empty list.
      async getFriendListPage(given: { offset: number; count: number; filterBlack?: boolean }) {
        const blocked = new Set(given.filterBlack ? (await blackList()).map(({ userID }) => userID) : []);
        return (await db.list<ImFriend>('getAllFriendList', selfID))
          .map(friendRecord)
          .filter(({ userID }) => !blocked.has(userID))
          .sort((a, b) => shownName(a).localeCompare(shownName(b)) || a.userID.localeCompare(b.userID))
          .slice(given.offset, given.offset + given.count);
      },
      // The answer can be shorter than the list asked for, so match it by user ID and not by
      // position.
      async getSpecifiedFriendsInfo(given: { friendUserIDList: string[]; filterBlack?: boolean }) {
        const blocked = new Set(given.filterBlack ? (await blackList()).map(({ userID }) => userID) : []);
        const friends = await db.list<ImFriend>('getFriendInfoList', given.friendUserIDList);
        return friends.map(friendRecord).filter(({ userID }) => !blocked.has(userID));
      },
      async searchFriends(given: {
        keywordList: string[];
        isSearchUserID?: boolean;
        isSearchNickname?: boolean;
        isSearchRemark?: boolean;
      }) {
        const { keywordList, isSearchUserID, isSearchNickname, isSearchRemark } = given;
        // Without a field to search in, nothing can match, so the friends are not even read.
        if (!isSearchUserID && !isSearchNickname && !isSearchRemark) return [];
        const friends = (await db.list<ImFriend>('getAllFriendList', selfID)).map(friendRecord);
        return friends
          .filter(({ userID, nickname, remark }) => {
            // A field that was not asked for becomes false and is skipped below, as is an empty
            // remark. One keyword found in one field is enough.
            const texts = [isSearchUserID && userID, isSearchNickname && nickname, isSearchRemark && remark];
            return keywordList.some((keyword) => texts.some((text) => text && containsWords(text, keyword)));
          })
          .sort((a, b) => b.createTime - a.createTime);
      },
      getBlackList: blackList,
      getFriendApplicationListAsRecipient: async () =>
        (await db.list<ImFriendApplication>('getRecvFriendApplication', selfID)).map(friendRequestRecord),
      getFriendApplicationListAsApplicant: async () =>
        (await db.list<ImFriendApplication>('getSendFriendApplication', selfID)).map(friendRequestRecord),
    },
  };
}
