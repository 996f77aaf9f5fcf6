import type { ImPort, Post } from '@platform/server/ports';
import { CHAT_CONTENT_TYPES } from '@/im/types';
import { CUSTOM_MESSAGE_TYPE } from '@/messages/customTypes';
import { CODE } from './codes';
import { openGroupConversation, openPair } from './conversations';
import { isOfType, parseCustom } from './customTypes';
import { requireGroup } from './groups';
import type { Im } from './im';
import { ImError } from './imError';
import { sentMessage, storeMessage } from './messages';
import { keepForLater } from './signals';
import { requireUser } from './users';

/** What the server itself writes into a conversation. */
export function postMessage(im: Im, message: Post): ReturnType<ImPort['post']> {
  const { sendID, recvID = '', groupID = '', contentType, content, quiet, at } = message;
  if ((recvID === '') === (groupID === '')) throw new ImError(CODE.badArgument, 'one receiver, please');
  requireUser(im, sendID);
  if (groupID) requireGroup(im, groupID);
  else requireUser(im, recvID, CODE.noReceiver);
  const conversation = groupID ? openGroupConversation(im, groupID) : openPair(im, sendID, recvID);
  const row = storeMessage(im, conversation, { sendID, contentType, content: JSON.stringify(content), quiet, at });

  const custom = contentType === CHAT_CONTENT_TYPES.custom ? parseCustom(content.data) : null;
  // a device that was away must learn that the call is over together with its invitation
  if (isOfType(custom, CUSTOM_MESSAGE_TYPE.CallRecord) && recvID)
    keepForLater(im, recvID, sentMessage(im, row).message, '');
  const { conversationID, seq, clientMsgID } = row;
  return { conversationID, seq, clientMsgID };
}
