/*
 * Decides whether a message from a client may go out, then either stores it in a conversation or
 * hands it on as a call signal that gets no place in one. Repeats are answered from the stored row
 * before anything else is checked; after that come the content, the receiver and, for calls, the
 * invitation. Refusals are thrown as ImError ahead of storing, so the order of the checks settles
 * which code a client sees.
 */
import { MESSAGE_BYTES_BUDGET } from '@platform/server/http/budgets';
import type { ImRequests } from '@platform/wire';
import { z } from 'zod';
import { CHAT_CONTENT_TYPES } from '@/im/types';
import { CUSTOM_MESSAGE_TYPE } from '@/messages/customTypes';
import type { Caller } from './caller';
import { CODE } from './codes';
import { openGroupConversation, openPair } from './conversations';
import { type CustomPayload, isCallSignal, isOfType } from './customTypes';
import { isManager, memberRow } from './groups';
import { afterwards, type Im } from './im';
import { ImError } from './imError';
import { readContent } from './messageContent';
import { EVERYONE, type MessageRow } from './messageRecords';
import { sentMessage, storeMessage } from './messages';
import { refusalByGroup, refusalByPerson } from './reach';
import { type CallSignal, sendCallSignal } from './signals';

/**
 * Counted in UTF-16 units over content and ex. Signals return before the byte budget is spent, so
 * their size is limited separately.
 */
const CALL_SIGNAL_MAX = 8192;

type Sent = ImRequests['sendMessage'];

export function sendMessage(im: Im, caller: Caller, argument: Sent['p']): Sent['d'] {
  const { recvID, groupID, message } = argument;
  const { userID, platformID } = caller;
  const namesakes = im.db.all<MessageRow>('select * from im_messages where clientMsgID = ?', message.clientMsgID);
  // A retry by the same sender gets the first row back, whatever its new text or receiver says.
  const repeated = namesakes.find((row) => row.sendID === userID);
  if (repeated) return sentMessage(im, repeated);
  // Devices know a message by this ID: nobody may write over another's, or have it go together with his own.
  if (namesakes.length > 0) throw new ImError(CODE.badArgument, 'the message ID is taken');
  // True for both empty and both set: exactly one receiver has to be named.
  if ((recvID === '') === (groupID === '')) throw new ImError(CODE.badArgument, 'one receiver, please');

  const { content, custom } = readContent(message, { im, senderID: userID, toSelf: recvID === userID });
  const call = custom && isCallSignal(custom) ? custom : undefined;
  // whoever has been called may answer, also somebody whom the caller has blocked
  const isInvite = isOfType(custom, CUSTOM_MESSAGE_TYPE.CallInvite);
  if (!call || isInvite) {
    const refusal = groupID ? refusalByGroup(im, userID, groupID) : refusalByPerson(im, userID, recvID);
    if (refusal) {
      // If this throws, its error takes the place of the refusal, which would tell the sender
      // something about the receiver.
      im.budgets.requireKnowing(userID);
      throw new ImError(refusal, 'this receiver takes no message from you');
    }
  }

  const { clientMsgID, contentType, ex = '' } = message;
  const passing = { clientMsgID, contentType, content, ex };
  if (call) {
    if (groupID) throw new ImError(CODE.noPermission, 'calls are between two people');
    const signal = readCall(call, userID, recvID);
    if (content.length + ex.length > CALL_SIGNAL_MAX) throw new ImError(CODE.badArgument, 'too large for a signal');
    if (!im.host.passesCallSignal({ callID: signal.callID, senderID: userID, receiverID: recvID, isInvite })) {
      throw new ImError(CODE.noPermission, 'there is no such call');
    }
    return { message: sendCallSignal(im, caller, recvID, passing, signal) };
  }

  const conversation = groupID ? openGroupConversation(im, groupID) : openPair(im, userID, recvID);
  // Spent after the refusals, so a refused message costs nothing here, and before storing, so a
  // message over the budget is not written. Counts UTF-8 bytes: 'é' costs two.
  im.budgets.spend(`message bytes ${userID}`, MESSAGE_BYTES_BUDGET, Buffer.byteLength(content + ex));
  const row = storeMessage(im, conversation, {
    sendID: userID,
    contentType,
    content: contentType === CHAT_CONTENT_TYPES.atText ? withOwnMentions(im, content, groupID, userID) : content,
    clientMsgID,
    platformID,
    createTime: message.createTime,
    ex,
    from: caller.device,
  });
  const sent = sentMessage(im, row);
  afterwards(im, 'AI', () => im.host.stored(sent.message));
  return sent;
}

/** Only owner and admins can call everybody. */
function withOwnMentions(im: Im, content: string, groupID: string, userID: string): string {
  const mention = JSON.parse(content);
  // Between two people there is no member row, so the mention of everyone is taken out there as
  // well.
  const member = groupID ? memberRow(im, groupID, userID) : undefined;
  if (member && isManager(member)) return content;
  return JSON.stringify({ ...mention, atUserList: mention.atUserList.filter((id: string) => id !== EVERYONE) });
}

const invitation = z.object({
  roomID: z.string().min(1),
  inviterUserID: z.string(),
  inviteeUserIDList: z.array(z.string()).nullish(),
});

/** The app believes the invitation inside a signal, so it must be about these two. */
function readCall(call: CustomPayload, senderID: string, recvID: string): CallSignal {
  const { success, data } = invitation.safeParse(call.payload.data);
  if (!success) throw new ImError(CODE.badArgument, 'malformed invitation');
  const people = [data.inviterUserID, ...(data.inviteeUserIDList ?? [])];
  // An invitation from Alice to Ben that also lists Chen is refused. In an answer the inviter may
  // be the receiver, so only the invite itself has to name its sender as inviter.
  if (people.some((id) => id !== senderID && id !== recvID)) {
    throw new ImError(CODE.noPermission, 'an invitation between others');
  }
  if (isOfType(call, CUSTOM_MESSAGE_TYPE.CallInvite) && data.inviterUserID !== senderID) {
    throw new ImError(CODE.noPermission, 'not your invitation');
  }
  // sendCallSignal compares strictly with numbers, so a type that came as text would not match
  // without this.
  return { customType: Number(call.type), callID: data.roomID };
}
