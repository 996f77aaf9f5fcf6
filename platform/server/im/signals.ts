import { newMessageID } from '@platform/messageID';
import { customMessage } from '@platform/server/customMessage';
import type { CustomSignal } from '@platform/server/ports';
import { groupConversationID, pairConversationID } from '@/im/conversationIds';
import type { ImMessage } from '@/im/types';
import type { Caller } from './caller';
import { CODE } from './codes';
import { afterwards, type Im, tell } from './im';
import { ImError } from './imError';
import { type MessageRow, messageWriter } from './messageRecords';
import { totalUnread } from './messages';

const KEPT_MS = 120_000;
/** More than any call has: a device that comes back reads them all before it shows anything. */
const KEPT_OF_CALL = 50;
const CALL_INVITE = 200;
const CALL_ACCEPT = 201;
const CALL_REJECT = 202;

interface Receiver {
  recvID: string;
  groupID: string;
}

interface Passing {
  clientMsgID: string;
  contentType: number;
  /** JSON text of the element */
  content: string;
  ex?: string;
}

/** A message without a place in any conversation. */
function passingMessage(im: Im, { userID: sendID, platformID }: Caller, to: Receiver, message: Passing): ImMessage {
  const now = im.now();
  const row: MessageRow = {
    conversationID: to.groupID ? groupConversationID(to.groupID) : pairConversationID(sendID, to.recvID),
    seq: 0,
    sendID,
    clientMsgID: message.clientMsgID,
    serverMsgID: newMessageID(now),
    platformID,
    contentType: message.contentType,
    content: message.content,
    ex: message.ex ?? '',
    sendTime: now,
    createTime: now,
    status: 2,
    quiet: 1,
  };
  const nobody = { userID: '', hasReadSeq: -1, peerReadSeq: -1 };
  return messageWriter(im, row.conversationID, to.groupID)(row, nobody);
}

export interface CallSignal {
  customType: number;
  callID: string;
}

/** To the receiver's devices, those included that connect within two minutes, and to the sender's other ones. */
export function sendCallSignal(
  im: Im,
  sender: Caller,
  recvID: string,
  message: Passing,
  { customType, callID }: CallSignal,
): ImMessage {
  const signal = passingMessage(im, sender, { recvID, groupID: '' }, message);
  if (customType === CALL_ACCEPT || customType === CALL_REJECT) {
    im.db.run('delete from im_signals where userID = ? and callID = ?', sender.userID, callID);
  }
  const { kept } = im.db.get<{ kept: number }>(
    'select count(*) as kept from im_signals where userID = ? and callID = ?',
    recvID,
    callID,
  ) ?? { kept: 0 };
  if (kept >= KEPT_OF_CALL) throw new ImError(CODE.tooFrequent, 'too many signals for one call');
  const ver = keepForLater(im, recvID, signal, callID);
  tell(im, [sender.userID, recvID], 'message', { message: signal }, { ver, except: sender.device });
  if (customType === CALL_INVITE && kept === 0) {
    afterwards(im, 'web push', () => im.host.push(recvID, signal, () => totalUnread(im, recvID)));
  }
  return signal;
}

/** Missed signals and call records come with the next sync, so that a call which is over does not ring. */
export function keepForLater(im: Im, userID: string, message: ImMessage, callID: string): number {
  const ver = im.clock.tick();
  im.db.run('delete from im_signals where expireTime < ?', im.now());
  im.db.run(
    'insert or replace into im_signals values (?, ?, ?, ?, ?, ?)',
    userID,
    message.clientMsgID,
    JSON.stringify(message),
    callID,
    im.now() + KEPT_MS,
    ver,
  );
  return ver;
}

/** To one's own devices only: the sender is the receiver, so that the app can refuse the same from anybody else. */
export function sendOwnSignal(im: Im, userIDs: string[], custom: CustomSignal): void {
  for (const userID of new Set(userIDs)) {
    if (im.devices.of(userID).size === 0) continue;
    const { contentType, content } = customMessage(custom);
    const passing = { clientMsgID: newMessageID(im.now()), contentType, content: JSON.stringify(content) };
    const message = passingMessage(im, { userID, platformID: 0 }, { recvID: userID, groupID: '' }, passing);
    tell(im, [userID], 'message', { message });
  }
}
