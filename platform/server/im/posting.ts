import type { ImPort, Post } from '@platform/server/ports';
import { CHAT_CONTENT_TYPES } from '@/im/types';
import { CUSTOM_MESSAGE_TYPE } from '@/messages/customTypes';
import { CODE } from './codes';
import { markRead } from './conversationActions';
import { openGroupConversation, openPair, requireSide } from './conversations';
import { isOfType, parseCustom } from './customTypes';
import { requireGroup } from './groups';
import type { Im } from './im';
import { ImError } from './imError';
import type { MessageRow } from './messageRecords';
import { sentMessage, storeMessage } from './messages';
import { keepForLater } from './signals';
import { countUnread } from './unreadCounts';
import { requireUser } from './users';

/** Nobody is asked to read what does not count as unread: who has read all else has read this too. */
function readWithTheRest(im: Im, userID: string, { conversationID, seq }: MessageRow): void {
  const { hasReadSeq } = requireSide(im, userID, conversationID).side;
  if (countUnread(im, userID, conversationID, hasReadSeq, seq) === 0) markRead(im, userID, { conversationID, seq });
}

/** What the server itself writes into a conversation. */
export function postMessage(im: Im, message: Post): ReturnType<ImPort['post']> {
  const { sendID, recvID = '', groupID = '', contentType, content, quiet, at } = message;
  if ((recvID === '') === (groupID === '')) throw new ImError(CODE.badArgument, 'one receiver, please');
  requireUser(im, sendID);
  if (groupID) requireGroup(im, groupID);
  else requireUser(im, recvID, CODE.noReceiver);
  const conversation = groupID ? openGroupConversation(im, groupID) : openPair(im, sendID, recvID);
  const row = storeMessage(im, conversation, { sendID, contentType, content: JSON.stringify(content), quiet, at });

  if (quiet && recvID) readWithTheRest(im, recvID, row);

  const custom = contentType === CHAT_CONTENT_TYPES.custom ? parseCustom(content.data) : null;
  // a device that was away must learn that the call is over together with its invitation
  if (isOfType(custom, CUSTOM_MESSAGE_TYPE.CallRecord) && recvID)
    keepForLater(im, recvID, sentMessage(im, row).message, '');
  const { conversationID, seq, clientMsgID } = row;
  return { conversationID, seq, clientMsgID };
}
