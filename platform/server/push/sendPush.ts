/*
 * Sends a stored message as a web push to the live sessions of one receiver. The sender looks up
 * the subscriptions, builds one payload for all of them and starts the deliveries without waiting
 * for them. Subscriptions that the push service reports as gone are deleted on the way.
 */
import type { Platform } from '@platform/server/platform';
import { sendNotification, WebPushError } from 'web-push';
import { groupConversationID, pairConversationID } from '@/im/conversationIds';
import type { ImMessage } from '@/im/types';
import { CUSTOM_MESSAGE_TYPE } from '@/messages/customTypes';
import { pushAgent } from './pushAddress';
import type { PushKeys } from './pushKeys';

const CONTACT = 'mailto:push@vrelmoot.example';
const TEXT_MAX = 300;
/** Nobody is to hear of a ringing call when it has ended. */
const RINGING = { TTL: 60, urgency: 'high' } as const;

interface Subscription {
  endpoint: string;
  p256dh: string;
  auth: string;
}

/**
 * The first element present wins, even if its text is empty.
 */
const writtenText = ({ textElem, atTextElem, quoteElem }: ImMessage) =>
  textElem?.content ?? atTextElem?.text ?? quoteElem?.text;

/**
 * Data that is not valid JSON, or is JSON null, gives undefined, so an odd custom message is still
 * pushed, without its type.
 */
function customTypeOf({ customElem }: ImMessage): string | number | undefined {
  if (!customElem) return undefined;
  try {
    const { customType } = JSON.parse(customElem.data) as { customType?: string | number };
    return customType;
  } catch {
    return undefined;
  }
}

/** What the service worker puts into words: only written text travels as text. */
export function pushPayload(userID: string, message: ImMessage, groupName: string, badge: number) {
  const { groupID, sendID, senderNickname, contentType } = message;
  // The cut comes before the sender's name is put in front, so a group text can exceed 300
  // characters by that name.
  const text = writtenText(message)?.slice(0, TEXT_MAX);
  const title = groupID ? groupName : senderNickname;
  const customType = customTypeOf(message);
  // A call invitation travels under the type of a call record, and `isRinging` alone tells the two
  // apart.
  const isRinging = customType === CUSTOM_MESSAGE_TYPE.CallInvite;
  return {
    title,
    body: '',
    badge,
    data: {
      conversationID: groupID ? groupConversationID(groupID) : pairConversationID(sendID, userID),
      contentType,
      customType: isRinging ? CUSTOM_MESSAGE_TYPE.CallRecord : customType,
      ...(isRinging && { isRinging }),
      // the worker titles by the sender first, which would hide the group's name
      ...(!groupID && { senderID: sendID }),
      ...(!title && { titleI18nKey: 'newMessagePush' }),
      ...(text && { text: groupID && senderNickname ? `${senderNickname}: ${text}` : text }),
    },
  };
}

export function createPushSender(platform: Platform, keys: PushKeys) {
  const { db } = platform;
  const vapidDetails = { subject: CONTACT, publicKey: keys.publicKey, privateKey: keys.privateKey };

  const send = async ({ endpoint, p256dh, auth }: Subscription, payload: string, isRinging?: boolean) => {
    try {
      await sendNotification({ endpoint, keys: { p256dh, auth } }, payload, {
        vapidDetails,
        timeout: 10_000,
        agent: pushAgent,
        ...(isRinging && RINGING),
      });
    } catch (error) {
      // Push services answer 404 or 410 for a subscription that has expired or been cancelled, so
      // trying it again is pointless.
      const isGone = error instanceof WebPushError && (error.statusCode === 404 || error.statusCode === 410);
      if (isGone) db.run('delete from pushSubscriptions where endpoint = ?', endpoint);
      // any other failure passes: the message itself is stored and comes with the next sync
    }
  };

  return (userID: string, message: ImMessage, unreadTotal: () => number) => {
    const subscriptions = db.all<Subscription>(
      `select endpoint, p256dh, auth from pushSubscriptions where sessionID in
         (select sessionID from sessions where userID = ? and endedAt = 0 and expiresAt > ?)`,
      userID,
      Date.now(),
    );
    // Leaves before `unreadTotal` is called, since the count costs a query.
    if (subscriptions.length === 0) return;
    const groupName = message.groupID ? (platform.im.group(message.groupID)?.groupName ?? '') : '';
    const payload = pushPayload(userID, message, groupName, unreadTotal());
    // Not awaited: a slow push service holds up neither the caller nor the other devices.
    for (const subscription of subscriptions) void send(subscription, JSON.stringify(payload), payload.data.isRinging);
  };
}
