import type { SyncAnswer, SyncPart, WelcomeFrame } from '@platform/wire';
import type { Lane } from '@/base/lane';
import type { ImConversation, ImMessage } from '@/im/types';
import type { Connection } from './connection';
import type { Conversations } from './conversations';
import { failureOf, isNoConnection } from './coreError';
import type { CoreEnvironment } from './environment';
import type { createFriends } from './friends';
import type { createGroups } from './groups';
import type { Incoming } from './incoming';
import type { LocalDatabase } from './localDatabase';
import type { MessageTables } from './messageTables';
import { conversationRecord } from './records';

const STALLED_AFTER_MS = 20_000;
const SAVE_AT_MOST_EVERY_MS = 1000;

interface SyncParts {
  selfID: string;
  env: CoreEnvironment;
  db: LocalDatabase;
  lane: Lane;
  emit: CoreEnvironment['emit'];
  connection: Connection;
  conversations: Conversations;
  tables: MessageTables;
  incoming: Incoming;
  friends: ReturnType<typeof createFriends>;
  groups: ReturnType<typeof createGroups>;
  /** after every finished sync */
  onFinished(): void;
}

/** Every change on the server has a number; a sync asks for what changed since the last one seen here. */
export function createSync(parts: SyncParts) {
  const { selfID, env, db, lane, emit, connection, conversations, tables, incoming, friends, groups, onFinished } =
    parts;
  let epoch = '';
  let seen = 0;
  let running = false;
  let seenMeanwhile = 0;
  /** An event could not be stored: what came after it is asked for again by the next sync. */
  let missedOne = false;
  let saveDue = false;

  const save = (version = seen) =>
    db.run('setVersionSync', {
      tableName: 'sync',
      entityID: selfID,
      versionID: epoch,
      version,
      createTime: env.now(),
      uidList: [],
    });

  /**
   * Other numbers, other data: nothing of what is stored can be trusted. Drafts and unsent messages are this device's
   * own. Until it ends the old epoch stands, so that one that broke off begins anew.
   */
  async function startAfresh(serverEpoch: string) {
    const isOtherServer = epoch !== serverEpoch;
    seen = 0;
    if (epoch !== '') await forgetServer(isOtherServer);
    epoch = serverEpoch;
    await save();
  }

  async function forgetServer(isOtherServer: boolean) {
    if (isOtherServer) await tables.clearSent();
    await friends.clear();
    await groups.clear();
    const emptied: ImConversation[] = [];
    for (const conversation of conversations.all()) {
      const { conversationID, conversationType, userID, groupID, showName, faceURL, draftText, draftTextTime } =
        conversation;
      const unsent = isOtherServer ? await tables.newest(conversationID) : null;
      emptied.push(
        conversationRecord({
          ...{ conversationID, conversationType, userID, groupID, showName, faceURL, draftText, draftTextTime },
          latestMsg: unsent ? JSON.stringify(unsent) : '',
          latestMsgSendTime: Math.max(unsent?.sendTime ?? 0, draftText ? draftTextTime : 0),
        }),
      );
    }
    await conversations.store(emptied, new Set());
  }

  async function fetchAll(since: number, full: boolean, held: Set<string>, signals: ImMessage[]) {
    const apply: { [P in SyncPart]: (answer: SyncAnswer<P>) => Promise<void> | void } = {
      friends: (answer) => friends.sync.friends(answer, held),
      blacks: friends.sync.blacks,
      friendRequests: friends.sync.friendRequests,
      groups: (answer) => groups.sync.groups(answer, held),
      groupRequests: groups.sync.groupRequests,
      adminRequests: groups.sync.adminRequests,
      conversations: ({ items }) => incoming.conversationStates(items, held),
      changes: async ({ items }) => {
        for (const change of items) await incoming.change(change, held);
      },
      reads: async ({ items }) => {
        for (const read of items) await incoming.peerRead(read);
      },
      signals: ({ items }) => {
        signals.push(...items);
      },
    };
    const names = (Object.keys(apply) as SyncPart[]).filter((part) => !full || !['changes', 'reads'].includes(part));
    let done = 0;
    /** A part may be answered after another one has failed: by then the next connection may be there. */
    let isOver = false;
    let stopStallTimer = env.after(STALLED_AFTER_MS, connection.drop);

    async function fetchPart(part: SyncPart) {
      let offset = 0;
      let more = true;
      while (more) {
        more = await connection.request(
          'sync',
          { part, since, offset },
          {
            withinMs: null,
            async apply(answer) {
              stopStallTimer();
              // The request names the part, so the answer is of that part.
              await apply[part](answer as never);
              offset += answer.items.length + answer.gone.length;
              if (!isOver) stopStallTimer = env.after(STALLED_AFTER_MS, connection.drop);
              return answer.more && !isOver;
            },
          },
        );
      }
      done += 1;
      if (full) emit('OnSyncServerProgress', Math.round((done / names.length) * 100));
    }

    try {
      await Promise.all(names.map(fetchPart));
    } finally {
      isOver = true;
      stopStallTimer();
    }
  }

  return {
    /** Something of this user was synced before: the app can start without a connection. */
    isSynced: () => seen > 0,
    position: () => ({ since: seen, epoch }),
    async load() {
      const stored = await db.record<{ versionID: string; version: number }>('getVersionSync', 'sync', selfID);
      epoch = stored?.versionID ?? '';
      seen = stored?.version ?? 0;
    },
    /** Called in the lane, right after the welcome; ends with exactly one Finish or Failed. */
    async begin({ full, ver, epoch: serverEpoch }: WelcomeFrame) {
      emit('OnSyncServerStart', full);
      running = true;
      missedOne = false;
      seenMeanwhile = 0;
      const held = new Set<string>();
      const signals: ImMessage[] = [];
      const releaseMessages = incoming.holdMessages();

      async function complete() {
        const reached = missedOne ? seen : Math.max(ver, seenMeanwhile);
        await save(reached);
        seen = reached;
      }

      function end(failure: unknown) {
        running = false;
        // What still comes over the old connection must not hide what the sync has left out.
        if (failure) missedOne = true;
        if (!full || failure) conversations.announceChanged(held);
        incoming.missedSignals(signals);
        conversations.announceUnread();
        if (failure) emit('OnSyncServerFailed', undefined, failureOf(failure));
        else emit('OnSyncServerFinish');
        releaseMessages();
        if (!failure) return onFinished();
        if (!isNoConnection(failure)) env.logError('im: sync failed', failure);
        connection.drop();
      }

      const failure = full && (await startAfresh(serverEpoch).catch((error) => error));
      if (failure) return end(failure);
      fetchAll(full ? 0 : seen, full, held, signals)
        .then(() => lane(complete))
        .then(
          () => lane(() => end(null)),
          (error) => lane(() => end(error)),
        );
    },
    /** An event with this number is stored. */
    noteStored(ver = 0) {
      if (missedOne) return;
      // A sync that breaks off must be able to start again from where it began.
      if (running) seenMeanwhile = Math.max(seenMeanwhile, ver);
      if (running || ver <= seen) return;
      seen = ver;
      if (saveDue) return;
      saveDue = true;
      env.after(SAVE_AT_MOST_EVERY_MS, () => {
        saveDue = false;
        if (!running) lane(() => save()).catch((error) => env.logError('im: the sync position was not saved', error));
      });
    },
    /** An event could not be stored: a new connection asks for it again. */
    noteMissed() {
      missedOne = true;
      connection.drop();
    },
  };
}
