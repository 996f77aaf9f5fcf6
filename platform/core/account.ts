import type { ByeFrame, EventFrame, WelcomeFrame } from '@platform/wire';
import { createLane } from '@/base/lane';
import type { ImMessage, ImUser } from '@/im/types';
import type { PickedFile } from './attachments';
import { createBackfill } from './backfill';
import { createChatActions } from './chatActions';
import { chatReads } from './chatReads';
import { createConnection } from './connection';
import { createConversations } from './conversations';
import { CODE } from './coreError';
import { messageCreators } from './createMessages';
import type { CoreEnvironment } from './environment';
import { createFriends } from './friends';
import { createGroups } from './groups';
import { createHistory } from './history';
import { createIncoming } from './incoming';
import { createLeftTabs } from './leftTabs';
import { createLocalDatabase } from './localDatabase';
import { createMembers } from './members';
import { type MessageRow, toMessage } from './messageRows';
import { createMessageTables } from './messageTables';
import { createOpenConversation } from './openConversation';
import { createOutbox } from './outbox';
import { createReadMarks } from './readMarks';
import { userRecord } from './records';
import { createSearch } from './search';
import { createServerEvents } from './serverEvents';
import { serverOperations } from './serverOperations';
import { createSync } from './sync';
import { createUnsentFiles } from './unsentFiles';
import { openUserDatabase } from './userDatabase';

/** The app gives up a heartbeat after 5 s and blocks the next ones while it is still open. */
const HEARTBEAT_WITHIN_MS = 4500;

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
  /** Somebody waits for the login to end. */
  isAwaited(): boolean;
}

export type Account = Awaited<ReturnType<typeof openAccount>>;
export type Operations = Account['operations'];

interface DatabaseState {
  /** the stored file is of no use */
  isDamaged: boolean;
  /** The file turns out to be damaged. Called once. */
  onDamage(): void;
}

/** One signed-in user: the local database, what is kept in memory, and all that can be done with it. */
export async function openAccount(env: CoreEnvironment, first: Credentials, { isDamaged, onDamage }: DatabaseState) {
  const selfID = first.userID;
  let credentials = first;
  let handlers: SessionHandlers | null = null;
  let isClosed = false;
  let inBackground = false;
  let clockAhead = 0;
  let self = userRecord({ userID: selfID });
  const serverNow = () => env.now() + clockAhead;

  const lane = createLane();
  const database = await openUserDatabase(env, lane, selfID, isDamaged);
  const emit: CoreEnvironment['emit'] = (event, data, failure) => {
    if (!isClosed) env.emit(event, data, failure);
  };
  let isDamageTold = false;
  const db = createLocalDatabase(env.database, () => {
    if (!isDamageTold && !isClosed) onDamage();
    isDamageTold = true;
  });
  const conversations = createConversations(db, emit);
  const unsentFiles = createUnsentFiles(env, database.name);
  const tables = createMessageTables(db, unsentFiles.forget);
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
    async welcomed(frame) {
      try {
        await welcomed(frame);
      } catch (error) {
        env.logError('im: no sync was begun', error);
        sync.noteMissed();
      }
    },
    events: handleEvents,
    refused: async (frame) => handlers?.refused(frame),
    failed: () => handlers?.failed(),
    isAwaited: () => outbox.isWaiting() || !!handlers?.isAwaited(),
  });
  const { request } = connection;
  const members = createMembers({ selfID, db, request, emit, isSynced: () => sync.isSynced() });
  const friends = createFriends({ selfID, db, conversations, emit });
  const groups = createGroups({ selfID, db, conversations, members, request, emit });
  const readMarks = createReadMarks({ selfID, env, db, lane, conversations, request });
  const backfill = createBackfill({ env, db, conversations, tables, request });
  const sync = createSync({
    ...{ selfID, env, db, lane, emit, connection, conversations, tables, incoming, friends, groups },
    onFinished() {
      connection.settled();
      // What they have changed is here now, as it is before every other answer.
      connection.repeat();
      readMarks.tellAll().catch((error) => env.logError('im: read marks were not sent', error));
      backfill.run();
      takeOverLeftTabs();
    },
  });
  const history = createHistory({ db, lane, conversations, tables, request });
  const openConversation = createOpenConversation({ self: () => self, db, lane, conversations, request });
  const outbox = createOutbox({
    ...{ selfID, env, db, lane, conversations, tables, connection, openConversation, unsentFiles },
    upload: (picked) => uploadPicked(picked),
    noteMissed: sync.noteMissed,
  });
  const leftTabs = createLeftTabs({
    ...{ selfID, env, lane, owner: database.name, silent: database.silent, isSynced: sync.isSynced },
    ...{ adopt: outbox.adopt, resume: outbox.resume, loadFiles: unsentFiles.load },
  });
  const takeOverLeftTabs = () =>
    void leftTabs
      .takeOver()
      .catch((error) => env.logError('im: what a closed tab had not sent was not taken over', error));
  const chatActions = createChatActions({
    ...{ db, lane, conversations, tables, openConversation, unsentFiles, request, serverNow },
  });

  function uploadPicked({ uuid, name, file }: PickedFile, onProgress?: (sent: number, total: number) => void) {
    const { apiAddr, token } = credentials;
    return env.upload({ url: `${apiAddr}/object/upload`, token, uuid, name, file, onProgress });
  }

  /** Gives whether anything is new. */
  async function saveSelf(user: ImUser): Promise<boolean> {
    const next = userRecord(user);
    if (JSON.stringify(next) === JSON.stringify(self)) return false;
    const stored = await db.record('getLoginUser', selfID);
    await db.run(stored ? 'updateLoginUser' : 'insertLoginUser', next);
    self = next;
    return true;
  }

  async function welcomed(frame: WelcomeFrame) {
    if (frame.self.userID !== selfID) {
      connection.stop();
      handlers?.refused({ t: 'bye', code: CODE.TokenInvalid, msg: 'the token belongs to somebody else' });
      return;
    }
    clockAhead = frame.now - env.now();
    // At once, so that no new message overtakes those that wait.
    outbox.repeat();
    const isKnown = self.nickname !== '';
    const isChanged = await saveSelf(frame.self);
    handlers?.welcomed();
    // Changed on another device while this one was away.
    if (isKnown && isChanged) emit('OnSelfInfoUpdated', self);
    await sync.begin(frame);
  }

  const storeEvents = createServerEvents({
    ...{ emit, conversations, incoming, friends, groups, members, noteStored: sync.noteStored },
    async selfUpdated(user) {
      await saveSelf(user);
      emit('OnSelfInfoUpdated', self);
    },
  });

  async function handleEvents(frames: EventFrame[]) {
    try {
      await storeEvents(frames);
    } catch (error) {
      env.logError('im: an event was not stored', error);
      sync.noteMissed();
    }
  }

  const operations = {
    ...messageCreators({
      self: () => self,
      platformID: () => credentials.platformID,
      now: env.now,
      serverNow,
      keepFiles: unsentFiles.hold,
      filesOf: unsentFiles.get,
    }),
    ...chatActions,
    ...friends.reads,
    ...groups.reads,
    ...members.reads,
    ...chatReads({
      ...{ conversations, tables, openConversation },
      written: async (clientMsgIDs) => {
        await leftTabs.silentTaken();
        await outbox.written(clientMsgIDs);
      },
    }),
    ...serverOperations(request),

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

    markConversationMessageAsRead: readMarks.markConversationMessageAsRead,
    getAdvancedHistoryMessageList: history.older,
    getAdvancedHistoryMessageListReverse: history.newer,
    searchLocalMessages: createSearch({ db, conversations, now: env.now, isLacking: backfill.isLacking }),
    sendMessage: outbox.send,
    uploadFile: async ({ uuid, name, file }: PickedFile) => ({
      url: await uploadPicked({ uuid, name, file }, (sent, total) =>
        emit('UploadComplete', { uuid, fileSize: total, streamSize: sent, storageSize: total }),
      ),
    }),
  };

  try {
    self = userRecord((await db.record<ImUser>('getLoginUser', selfID)) ?? self);
    await Promise.all([sync.load(), conversations.load(), readMarks.load()]);
    await outbox.adopt(database.unsent);
    await outbox.resume(await unsentFiles.load());
    takeOverLeftTabs();
    env.deleteFilesOfOthers(selfID).catch((error) => env.logError('im: a former database was not deleted', error));
  } catch (error) {
    await database.close();
    throw error;
  }

  return {
    selfID,
    operations,
    /** The app can work with what is stored, without a connection. */
    isSynced: sync.isSynced,
    sendsSettled: outbox.settled,
    /** What this user has written and the server does not have, without a connection too. */
    async unsentMessages(): Promise<ImMessage[]> {
      const rows = await db.list<MessageRow & { conversationID: string }>('getUnsentMessages');
      return rows.filter(({ sendID }) => sendID === selfID).map((row) => toMessage(row.conversationID, row));
    },
    connect(next: Credentials, told: SessionHandlers) {
      credentials = next;
      handlers = told;
      connection.start();
    },
    disconnect: connection.stop,
    /** Ends in any case, even when the database does not answer. */
    async close() {
      isClosed = true;
      connection.stop();
      backfill.stop();
      outbox.close();
      await database.close();
    },
  };
}
