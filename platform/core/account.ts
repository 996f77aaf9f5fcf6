import type { ByeFrame, EventFrame, ImRequests, RequestName, WelcomeFrame } from '@platform/wire';
import type { ImConversation, ImGroup, ImUser } from '@/im/types';
import type { PickedFile } from './attachments';
import { createChatActions } from './chatActions';
import { createConnection } from './connection';
import { createConversations } from './conversations';
import { CODE, CoreError, isNoConnection } from './coreError';
import { messageCreators } from './createMessages';
import type { CoreEnvironment, DatabaseClaim } from './environment';
import { createFriends } from './friends';
import { createGroups } from './groups';
import { createHistory } from './history';
import { createIncoming } from './incoming';
import { createLane } from './lane';
import { createLocalDatabase } from './localDatabase';
import { createMembers } from './members';
import { createMessageTables } from './messageTables';
import { createOpenConversation } from './openConversation';
import { createOutbox, type SendArgument } from './outbox';
import { createReadMarks } from './readMarks';
import { conversationRecord, groupRecord, userRecord } from './records';
import { createSearch, type SearchArgument } from './search';
import { createSync } from './sync';

/** The app gives up a heartbeat after 5 s and blocks the next ones while it is still open. */
const HEARTBEAT_WITHIN_MS = 4500;
const REOPEN_AFTER_MS = 300;
const CLOSE_WITHIN_MS = 5000;

export interface Credentials {
  userID: string;
  token: string;
  apiAddr: string;
  wsAddr: string;
  platformID: number;
}

export interface SessionHandlers {
  connecting(): void;
  welcomed(): void;
  failed(): void;
  refused(frame: ByeFrame): void;
}

export type Account = Awaited<ReturnType<typeof openAccount>>;
export type Operations = Account['operations'];

async function openDatabase(env: CoreEnvironment, userID: string, claim: DatabaseClaim) {
  const open = () =>
    env.database.call('initDB', [userID, claim.prefix]).catch((error) => ({ errCode: -1, errMsg: String(error) }));
  let answer = await open();
  for (let wait = 0; answer.errCode !== 0 && wait <= 2 * REOPEN_AFTER_MS; wait += REOPEN_AFTER_MS) {
    // A failed database stays so until its worker is a new one; the page before this one may still hold the file.
    env.database.restart();
    await new Promise<void>((resolve) => env.after(wait, resolve));
    answer = await open();
  }
  if (answer.errCode !== 0) throw new CoreError(CODE.Database, `init database failed: ${answer.errMsg}`);
}

/** One signed-in user: the local database, what is kept in memory, and all that can be done with it. */
export async function openAccount(env: CoreEnvironment, first: Credentials) {
  const selfID = first.userID;
  let credentials = first;
  let handlers: SessionHandlers | null = null;
  let isClosed = false;
  let inBackground = false;
  let clockAhead = 0;
  let self = userRecord({ userID: selfID });

  const claim = await env.claimDatabase(selfID);
  try {
    await openDatabase(env, selfID, claim);
  } catch (error) {
    claim.release();
    throw error;
  }

  const emit: CoreEnvironment['emit'] = (event, data, failure) => {
    if (!isClosed) env.emit(event, data, failure);
  };
  const lane = createLane();
  const db = createLocalDatabase(env.database);
  const conversations = createConversations(db, emit);
  const tables = createMessageTables(db);
  const incoming = createIncoming({ selfID, db, conversations, tables, emit });
  const connection = createConnection(env, lane, () => credentials.wsAddr, {
    hello: () => ({
      t: 'hello',
      v: 1,
      token: credentials.token,
      ...sync.position(),
      background: inBackground,
    }),
    connecting: () => handlers?.connecting(),
    welcomed,
    events: handleEvents,
    refused: async (frame) => handlers?.refused(frame),
    failed: () => handlers?.failed(),
    broken() {},
  });
  const { request } = connection;
  const members = createMembers({ selfID, db, request, emit, isSynced: () => sync.isSynced() });
  const friends = createFriends({ selfID, db, conversations, emit });
  const groups = createGroups({ selfID, db, conversations, members, emit });
  const readMarks = createReadMarks({ selfID, env, db, lane, conversations, request });
  const sync = createSync({
    ...{ selfID, env, db, lane, emit, connection, conversations, tables, incoming, friends, groups },
    onFinished() {
      connection.settled();
      readMarks.tellAll().catch((error) => env.logError('im: read marks were not sent', error));
    },
  });
  const history = createHistory({ db, lane, conversations, tables, request });
  const openConversation = createOpenConversation({ self: () => self, db, lane, conversations, request });
  const outbox = createOutbox({
    ...{ env, db, lane, conversations, tables, history, connection, openConversation },
    upload: (picked) => uploadPicked(picked),
  });
  const chatActions = createChatActions({ db, lane, conversations, tables, history, openConversation, request });

  function uploadPicked({ uuid, name, file }: PickedFile, onProgress?: (sent: number, total: number) => void) {
    const { apiAddr, token } = credentials;
    return env.upload({ url: `${apiAddr}/object/upload`, token, uuid, name, file, onProgress });
  }

  async function saveSelf(user: ImUser) {
    self = userRecord(user);
    const stored = await db.record('getLoginUser', selfID);
    await db.run(stored ? 'updateLoginUser' : 'insertLoginUser', self);
  }

  async function welcomed(frame: WelcomeFrame) {
    if (frame.self.userID !== selfID) {
      connection.stop();
      handlers?.refused({ t: 'bye', code: CODE.TokenInvalid, msg: 'the token belongs to somebody else' });
      return;
    }
    clockAhead = frame.now - env.now();
    const known = self;
    await saveSelf(frame.self);
    outbox.repeat();
    handlers?.welcomed();
    // Changed on another device while this one was away.
    if (known.nickname && JSON.stringify(known) !== JSON.stringify(self)) emit('OnSelfInfoUpdated', self);
    await sync.begin(frame);
  }

  const passOn = (event: string) => async (data: unknown) => emit(event, data);

  type Handlers = { [F in EventFrame as F['k']]: (data: F['d'], ver?: number) => Promise<void> };
  const eventHandlers: Omit<Handlers, 'message'> = {
    ...friends.events,
    ...groups.events,
    ...members.events,
    async conversation(state) {
      await incoming.conversationStates([state]);
      conversations.announceUnread();
    },
    change: (change) => incoming.change(change),
    read: incoming.peerRead,
    async OnSelfInfoUpdated(user) {
      await saveSelf(user);
      emit('OnSelfInfoUpdated', self);
    },
    OnUserStatusChanged: passOn('OnUserStatusChanged'),
    OnConversationUserInputStatusChanged: passOn('OnConversationUserInputStatusChanged'),
    OnRecvCustomBusinessMessage: passOn('OnRecvCustomBusinessMessage'),
  };

  async function handleEvents(frames: EventFrame[]) {
    try {
      let next = 0;
      while (next < frames.length) {
        const burst: Extract<EventFrame, { k: 'message' }>[] = [];
        for (let frame = frames[next]; frame?.k === 'message'; frame = frames[next + burst.length]) burst.push(frame);
        if (burst.length > 0) await incoming.receive(burst.map(({ d }) => d));
        else await handleOne(frames[next]);
        next += Math.max(burst.length, 1);
        sync.noteStored(frames[next - 1]?.ver);
      }
    } catch (error) {
      env.logError('im: an event was not stored', error);
      sync.noteMissed();
    }
  }

  async function handleOne(frame: EventFrame | undefined) {
    if (!frame || frame.k === 'message') return;
    // The frame's type ties the data to the name, and so does the table's.
    const handle = eventHandlers[frame.k] as ((data: unknown, ver?: number) => Promise<void>) | undefined;
    await handle?.(frame.d, frame.ver);
  }

  /** Operations that the server does; what they change has arrived as events before the answer. */
  const ask =
    <M extends RequestName>(name: M) =>
    (argument: ImRequests[M]['p']) =>
      request(name, argument);

  const operations = {
    ...messageCreators({
      self: () => self,
      platformID: () => credentials.platformID,
      now: env.now,
      serverNow: () => env.now() + clockAhead,
      keepFiles: outbox.keepFiles,
    }),
    ...chatActions,
    ...friends.reads,
    ...groups.reads,
    ...members.reads,

    getSelfUserInfo: async () => self,
    async getUsersInfo(userIDs: string[]) {
      const users = await request('getUsersInfo', userIDs);
      const strangers = users.map(({ userID, nickname, faceURL, ex }) => ({ userID, nickname, faceURL, ex }));
      await db.run('setStrangerInfo', strangers);
      return users;
    },
    setAppBackgroundStatus(isInBackground: boolean) {
      inBackground = isInBackground;
      return request('setAppBackgroundStatus', isInBackground, { withinMs: HEARTBEAT_WITHIN_MS });
    },
    networkStatusChanged: async () => connection.check(),
    subscribeUsersStatus: ask('subscribeUsersStatus'),
    unsubscribeUsersStatus: ask('unsubscribeUsersStatus'),

    getConversationListSplit: async ({ offset, count }: { offset: number; count: number }) =>
      (await db.list<ImConversation>('getConversationListSplit', offset, count)).map(conversationRecord),
    getAllConversationList: async () =>
      (await db.list<ImConversation>('getAllConversationList')).map(conversationRecord),
    getOneConversation: ({ sourceID, sessionType }: { sourceID: string; sessionType: number }) =>
      openConversation(sessionType === 3 ? { userID: '', groupID: sourceID } : { userID: sourceID, groupID: '' }),
    getMultipleConversation: async (ids: string[]) => ids.flatMap((id) => conversations.get(id) ?? []),
    markConversationMessageAsRead: readMarks.markConversationMessageAsRead,
    changeInputStates: ask('changeInputStates'),

    getAdvancedHistoryMessageList: history.older,
    getAdvancedHistoryMessageListReverse: history.newer,
    findMessageList: async (wanted: { conversationID: string; clientMsgIDList: string[] }[]) => ({
      findResultItems: await Promise.all(
        wanted.map(async ({ conversationID, clientMsgIDList }) => ({
          conversationID,
          messageList: await tables.findMany(conversationID, clientMsgIDList),
        })),
      ),
    }),
    searchLocalMessages: createSearch({ db, conversations, now: env.now }) satisfies (asked: SearchArgument) => unknown,
    sendMessage: (argument: SendArgument) => outbox.send(argument),
    uploadFile: async ({ uuid, name, file }: PickedFile) => ({
      url: await uploadPicked({ uuid, name, file }, (sent, total) =>
        emit('UploadComplete', { uuid, fileSize: total, streamSize: sent, storageSize: total }),
      ),
    }),

    addFriend: ask('addFriend'),
    acceptFriendApplication: ask('acceptFriendApplication'),
    refuseFriendApplication: ask('refuseFriendApplication'),
    deleteFriend: ask('deleteFriend'),
    updateFriends: ask('updateFriends'),
    addBlack: ask('addBlack'),
    removeBlack: ask('removeBlack'),

    async getSpecifiedGroupsInfo(groupIDs: string[]) {
      try {
        return await request('getSpecifiedGroupsInfo', groupIDs, {
          async apply(fresh) {
            // Only joined groups have a row to update.
            await Promise.all(fresh.map((group) => db.run('updateGroup', group.groupID, groupRecord(group))));
            return fresh;
          },
        });
      } catch (error) {
        const stored = isNoConnection(error) ? await db.list<ImGroup>('getGroups', groupIDs) : [];
        // A missing group would count as unknown to everybody.
        if (stored.length < new Set(groupIDs).size) throw error;
        return stored.map(groupRecord);
      }
    },
    createGroup: ask('createGroup'),
    joinGroup: ask('joinGroup'),
    inviteUserToGroup: ask('inviteUserToGroup'),
    kickGroupMember: ask('kickGroupMember'),
    quitGroup: ask('quitGroup'),
    dismissGroup: ask('dismissGroup'),
    transferGroupOwner: ask('transferGroupOwner'),
    setGroupInfo: ask('setGroupInfo'),
    changeGroupMute: ask('changeGroupMute'),
    changeGroupMemberMute: ask('changeGroupMemberMute'),
    setGroupMemberInfo: ask('setGroupMemberInfo'),
    acceptGroupApplication: ask('acceptGroupApplication'),
    refuseGroupApplication: ask('refuseGroupApplication'),
  };

  self = userRecord((await db.record<ImUser>('getLoginUser', selfID)) ?? self);
  await Promise.all([sync.load(), conversations.load(), readMarks.load()]);
  await outbox.resume();

  return {
    selfID,
    operations,
    /** The app can work with what is stored, without a connection. */
    isSynced: sync.isSynced,
    sendsSettled: outbox.settled,
    connect(next: Credentials, told: SessionHandlers) {
      credentials = next;
      handlers = told;
      connection.start();
    },
    disconnect: connection.stop,
    async close() {
      isClosed = true;
      connection.stop();
      outbox.close();
      await new Promise<void>((resolve) => {
        // A database that no longer answers is ended by force: signing out never hangs.
        const stopTimer = env.after(CLOSE_WITHIN_MS, () => {
          env.database.restart();
          resolve();
        });
        lane(() => env.database.call('close', []))
          .catch((error) => env.logError('im: the database was not closed', error))
          .finally(() => {
            stopTimer();
            resolve();
          });
      });
      claim.release();
    },
  };
}
