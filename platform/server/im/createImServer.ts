/*
 * Puts the IM side together: one shared `Im` state and one presence, used by WebSocket
 * connections, two REST answers and the port for the rest of the platform. REST calls are tied to
 * a session and pass the same turn, pace and budget as requests by a connection. Port calls name
 * the user directly, and those that change data mostly run in a database transaction. Errors reach
 * the caller as a thrown `ImError`.
 */
import type { Duplex } from 'node:stream';
import type { Db } from '@platform/server/database';
import type { Budgets } from '@platform/server/http/budgets';
import { limitStranger } from '@platform/server/http/strangers';
import type { HostPort, ImPort } from '@platform/server/ports';
import type { PublicUser, RequestName } from '@platform/wire';
import type { WebSocket } from 'ws';
import { z } from 'zod';
import { pairConversationID } from '@/im/conversationIds';
import { JOIN_SOURCE } from '@/im/types';
import { dropUser, groupsOf, onlookersOf, putUser } from './accounts';
import { CODE } from './codes';
import { serveConnection } from './connection';
import { conversationRow, lastSeqOf, sideRow } from './conversations';
import { befriend } from './friendActions';
import { estrangedFrom, mutualFriendsOf } from './friends';
import { dismissGroup, setRole } from './groupActions';
import { enter } from './groupRequests';
import { groupRow, memberIDs, memberRow, requireGroup, wasRemoved } from './groups';
import { createImState, type Im, tell } from './im';
import { ImError } from './imError';
import { editText, lastSeqFrom, messageFor, readableMessage, removeMessages, takesPart } from './messages';
import { noteRefusal, spendOnOne, waitOf } from './pace';
import { postMessage } from './posting';
import { createPresence, type Presence } from './presence';
import { refusalByGroup, refusalByPerson, refusalToReach } from './reach';
import { LOOK_UP_MAX, runRequest } from './requests';
import { sendOwnSignal } from './signals';
import { publicUser, userRow } from './users';

interface ImServerOptions {
  /** The IM side makes and keeps the tables named `im_…` in it. */
  db: Db;
  host: HostPort;
  budgets: Budgets;
  now?: () => number;
}

export interface ImServer {
  port: ImPort;
  /** Takes every connection to `/ws`. */
  accept(socket: WebSocket, stream: Duplex): void;
  /** The two IM REST answers: `data` of the envelope, or a thrown `ImError`. The token is the request's header, `read` gives its body. */
  rest: {
    getUsersInfo(imToken: string, read: () => unknown): Promise<{ usersInfo: PublicUser[] }>;
    getReadAndMaxSeqs(imToken: string, read: () => unknown): Promise<{ seqs: Record<string, ReadAndMaxSeq> }>;
  };
  /** Closes all connections; the database stays open. */
  close(): void;
}

interface ReadAndMaxSeq {
  hasReadSeq: number;
  maxSeq: number;
}

/**
 * The platform that requests made through the port count as, having no device of their own.
 */
const WEB = 5;

export function createImServer({ db, host, budgets, now = Date.now }: ImServerOptions): ImServer {
  const im = createImState({ db, host, budgets, now });
  const presence = createPresence(im);
  // One closing function for each open connection, taken out again when its socket closes.
  const connections = new Set<() => void>();
  const endConnections = () => {
    for (const end of connections) end();
  };
  /** Has its turn and its budget like a request by the connection. */
  const answer = async <T>(imToken: string, name: RequestName, run: (userID: string) => T): Promise<T> => {
    // A refused token ends the answer before any turn is waited for. The body is read only inside
    // `run`, so after turn and pace have been dealt with.
    const userID = requireSession(im, imToken);
    await budgets.turnOf(userID);
    waitOf(im, userID, name);
    return budgets.counted(userID, () => run(userID));
  };
  return {
    port: {
      ...createPort(im, presence),
      // Connections end only after the commit, so that devices coming back meet the new epoch and
      // load everything instead of continuing from an old version.
      startAnew() {
        im.clock.renewEpoch();
        db.afterCommit(endConnections);
      },
    },
    accept(socket, stream) {
      // The handler is registered together with the entry, so a socket that closes by itself does
      // not stay in the set.
      const end = serveConnection(im, presence, socket, limitStranger(socket, stream));
      connections.add(end);
      socket.on('close', () => connections.delete(end));
    },
    rest: {
      getUsersInfo: (imToken, read) =>
        answer(imToken, 'getUsersInfo', (userID) => {
          const { userIDs } = parse(z.object({ userIDs: z.array(z.string()).max(LOOK_UP_MAX) }), read());
          // IDs without a row drop out here: of five IDs with two unknown, three rows remain.
          const known = userIDs.flatMap((id) => userRow(im, id) ?? []);
          // Counted before the gone users are filtered out, so 2 in that example: a user who is
          // gone still has a row and does not count as unknown.
          budgets.noteUnknown(userID, userIDs.length - known.length);
          return { usersInfo: known.filter(({ gone }) => !gone).map(publicUser) };
        }),
      getReadAndMaxSeqs: (imToken, read) =>
        answer(imToken, 'sync', (userID) => {
          // At most 1000 IDs in one call; a longer list is refused as malformed, not cut.
          const { conversationIDs } = parse(z.object({ conversationIDs: z.array(z.string()).max(1000) }), read());
          return { seqs: readAndMaxSeqs(im, userID, conversationIDs) };
        }),
    },
    close: endConnections,
  };
}

function requireSession(im: Im, imToken: string): string {
  // The host answers with either a user or an error code, and its code is passed on unchanged.
  const session = im.host.session(imToken);
  if ('errCode' in session) throw new ImError(session.errCode, 'the token is refused');
  return session.userID;
}

/**
 * Details of the mismatch are left out of the error; fields come back typed by the schema.
 */
function parse<T>(schema: z.ZodType<T>, body: unknown): T {
  const { success, data } = schema.safeParse(body);
  if (!success) throw new ImError(CODE.badArgument, 'malformed body');
  return data;
}

function readAndMaxSeqs(im: Im, userID: string, conversationIDs: string[]): Record<string, ReadAndMaxSeq> {
  const seqs: Record<string, ReadAndMaxSeq> = {};
  for (const conversationID of conversationIDs) {
    const conversation = conversationRow(im, conversationID);
    const side = sideRow(im, userID, conversationID);
    // Conversations that do not exist or in which the user has no side are left out of the answer
    // without an error, and none is opened for the asking.
    if (!conversation || !side) continue;
    seqs[conversationID] = { hasReadSeq: side.hasReadSeq, maxSeq: lastSeqOf(conversation, side) };
  }
  return seqs;
}

/** A refusal tells of somebody who is no friend, as an answer does. */
function lookedUp(im: Im, userID: string, refusal: number): number {
  // The budget is asked before the refusal is handed out; if it throws, the caller does not learn
  // the refusal. A refusal of 0 means that there is nothing against it and spends nothing here.
  if (refusal) im.budgets.requireKnowing(userID);
  noteRefusal(im, userID, refusal);
  return refusal;
}

/**
 * `startAnew` is left to the caller because it needs the set of open connections.
 */
function createPort(im: Im, presence: Presence): Omit<ImPort, 'startAnew'> {
  const { db } = im;
  return {
    putUser: (user) => db.transact(() => putUser(im, user)),
    onlookersOf: (userID) => onlookersOf(im, userID),
    dropUser: (userID, withMessages) => db.transact(() => dropUser(im, userID, withMessages)),

    befriend: (userID, otherID, withNotice) => db.transact(() => befriend(im, userID, otherID, withNotice)),
    friendsOf: (userID) =>
      db.all<{ userID: string; remark: string }>(
        'select userID, remark from im_friends where ownerUserID = ? and gone = 0',
        userID,
      ),
    mutualFriendsOf: (userID) => mutualFriendsOf(im, userID),
    estrangedFrom: (userID) => estrangedFrom(im, userID),

    group: (groupID) => groupRow(im, groupID) ?? null,
    // 0 stands for somebody who is no member.
    roleOf: (groupID, userID) => memberRow(im, groupID, userID)?.roleLevel ?? 0,
    membersOf: (groupID) => memberIDs(im, groupID),
    groupsOf: (userID) => groupsOf(im, userID),
    wasRemoved: (groupID, userID) => wasRemoved(im, groupID, userID),
    addMember(groupID, userID) {
      // Comes before the transaction, so if the pace does not allow it, none is begun.
      spendOnOne(im, userID, 'join', groupID);
      // `requireGroup` runs inside the transaction, so the group is checked in the same step that
      // adds the member.
      db.transact(() => enter(im, requireGroup(im, groupID).groupID, userID, JOIN_SOURCE.invitation));
    },
    setRole: (groupID, userID, role) => db.transact(() => setRole(im, groupID, userID, role)),
    // Done in the name of the owner as stored, since the port's caller gives no user.
    dismiss: (groupID) => db.transact(() => dismissGroup(im, requireGroup(im, groupID).ownerUserID, groupID)),

    mayPost: (userID, to) =>
      lookedUp(im, userID, groupRow(im, to) ? refusalByGroup(im, userID, to) : refusalByPerson(im, userID, to)),
    mayReach: (userID, to) => lookedUp(im, userID, refusalToReach(im, userID, to)),
    post: (message) => db.transact(() => postMessage(im, message)),
    signal: (userIDs, custom) => sendOwnSignal(im, userIDs, custom),
    business: (userIDs, key, data, toSession) =>
      tell(im, userIDs, 'OnRecvCustomBusinessMessage', { key, data }, { toSession }),

    // Finding the seq and reading the message share one transaction, so both see the same state. A
    // seq of 0 means that nothing fits and gives null.
    lastFrom: (userID, writerID, contentTypes) =>
      db.transact(() => {
        const conversationID = pairConversationID(userID, writerID);
        const seq = lastSeqFrom(im, conversationID, writerID, contentTypes);
        return seq === 0 ? null : messageFor(im, userID, conversationID, seq);
      }),
    message: (userID, conversationID, seq) => db.transact(() => messageFor(im, userID, conversationID, seq)),
    readableMessage: (userID, conversationID, seq) =>
      db.transact(() => readableMessage(im, userID, conversationID, seq)),
    remove: (conversationID, seqs, forUser) => db.transact(() => removeMessages(im, conversationID, seqs, forUser)),
    edit: (conversationID, seq, text) => db.transact(() => editText(im, conversationID, seq, text)),
    takesPart: (userID, conversationID) => db.transact(() => takesPart(im, userID, conversationID)),

    watchPresence: (userID, targets) => presence.watch(userID, targets),
    setAway: (userID, platformID, away) => presence.setAway(userID, platformID, away),
    closeSessions(sessionIDs) {
      // Waits for the commit, so a rolled back transaction ends no session.
      db.afterCommit(() => {
        // Collected into a list first, because saying goodbye may take devices out of the
        // collection being walked through.
        const ended = [...im.devices.all()].filter(({ sessionID }) => sessionIDs.includes(sessionID));
        for (const device of ended) device.bye(CODE.sessionRevoked, 'the session has ended');
      });
    },

    // Goes straight to `runRequest`, without the turn, pace and counting that `answer` adds for
    // REST.
    request: (userID, name, argument) =>
      runRequest({ im, presence, caller: { userID, platformID: WEB } }, name, argument),
  };
}
