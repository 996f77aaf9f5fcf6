/*
 * Turns typed text into a message in two steps. textContentOf first decides whether it is a quote,
 * a text with mentions or a plain text; createTextKindMessage then has the IM core build the
 * message from that content. buildLocalFailedMessage takes the same content and puts a message
 * together by hand, without the core. Nothing is sent here.
 */
import { randomUuid } from '@/base/ids';
import { IMSDK } from '@/im/imsdk';
import { type AtUserInfo, CHAT_CONTENT_TYPES, type ImMessage } from '@/im/types';
import { LOCAL_FAILED_PREFIX } from '@/messages/localFailed';
import { useUserStore } from '@/store/useUserStore';

/** Where a message goes: to a person or to a group. */
export interface SendTarget {
  conversationID: string;
  userID?: string;
  groupID?: string;
}

export interface TextInput {
  kind: 'text';
  text: string;
  /** who may be mentioned in the text as "@name" */
  atUsers?: readonly { userID: string; name: string }[];
  /** the message that the text answers */
  quote?: ImMessage;
}

export type TextContent =
  | { kind: 'text'; text: string }
  | { kind: 'quote'; text: string; quoteMessage: ImMessage }
  | { kind: 'atText'; text: string; atUsersInfo: AtUserInfo[] };

/**
 * Those whom the text still calls, each once. Each "@" calls one person: the longest of the chosen names that follows
 * it, and of two people with the same name the one who was chosen last.
 */
function mentionsIn({ text, atUsers = [] }: TextInput): AtUserInfo[] {
  const names = [...new Set(atUsers.map(({ name }) => name))].filter(Boolean).sort((a, b) => b.length - a.length);
  const left = atUsers.filter(({ userID }) => userID);
  const called = new Set<(typeof atUsers)[number]>();
  // Walks from the last "@" to the first. The check for 0 ends the loop: lastIndexOf treats a
  // negative start as 0 and would find an "@" at the very beginning forever.
  for (let at = text.lastIndexOf('@'); at >= 0; at = at > 0 ? text.lastIndexOf('@', at - 1) : -1) {
    const name = names.find((candidate) => text.startsWith(candidate, at + 1));
    const index = left.findLastIndex((user) => user.name === name);
    for (const user of index < 0 ? [] : left.splice(index, 1)) called.add(user);
  }
  // Goes back to the order of choosing, as the loop met the names from the end. An ID that was
  // chosen twice appears once, with its later name.
  const byID = new Map(atUsers.filter((user) => called.has(user)).map(({ userID, name }) => [userID, name]));
  return [...byID].map(([atUserID, groupNickname]) => ({ atUserID, groupNickname }));
}

export function textContentOf(input: TextInput, isGroup: boolean): TextContent {
  const { text, quote } = input;
  // A quote goes first: a text that answers a message carries no mentions, even in a group.
  if (quote) return { kind: 'quote', text, quoteMessage: quote };
  const atUsersInfo = isGroup ? mentionsIn(input) : [];
  return atUsersInfo.length > 0 ? { kind: 'atText', text, atUsersInfo } : { kind: 'text', text };
}

const userIDsOf = (atUsersInfo: AtUserInfo[]) => atUsersInfo.map(({ atUserID }) => atUserID);

export async function createTextKindMessage(content: TextContent): Promise<ImMessage> {
  const { text } = content;
  switch (content.kind) {
    case 'quote':
      return (await IMSDK.createQuoteMessage({ text, message: JSON.stringify(content.quoteMessage) })).data;
    case 'atText': {
      const { atUsersInfo } = content;
      return (await IMSDK.createTextAtMessage({ text, atUserIDList: userIDsOf(atUsersInfo), atUsersInfo })).data;
    }
    case 'text':
      return (await IMSDK.createTextMessage(text)).data;
  }
}

/**
 * Handles the same kinds as createTextKindMessage, so a new kind of content needs a case in both.
 */
function failedContent(content: TextContent): Partial<ImMessage> & Pick<ImMessage, 'contentType'> {
  const { text } = content;
  switch (content.kind) {
    case 'quote':
      return { contentType: CHAT_CONTENT_TYPES.quote, quoteElem: { text, quoteMessage: content.quoteMessage } };
    case 'atText': {
      const { atUsersInfo } = content;
      const atTextElem = { text, atUserList: userIDsOf(atUsersInfo), atUsersInfo, isAtSelf: false };
      return { contentType: CHAT_CONTENT_TYPES.atText, atTextElem };
    }
    case 'text':
      return { contentType: CHAT_CONTENT_TYPES.text, textElem: { content: text } };
  }
}

/** Stands in the chat for a text that the core could not build. */
export function buildLocalFailedMessage(content: TextContent, { userID = '', groupID = '' }: SendTarget): ImMessage {
  // The group decides when a target has both IDs: recvID is then left empty.
  const { selfInfo } = useUserStore.getState();
  const now = Date.now();
  return {
    clientMsgID: LOCAL_FAILED_PREFIX + randomUuid(),
    serverMsgID: '',
    seq: 0,
    sendID: selfInfo.userID,
    recvID: groupID ? '' : userID,
    groupID,
    sessionType: groupID ? 3 : 1,
    status: 3,
    isRead: false,
    createTime: now,
    sendTime: now,
    senderNickname: selfInfo.nickname,
    senderFaceUrl: selfInfo.faceURL,
    senderPlatformID: 0,
    ex: '',
    localEx: '',
    ...failedContent(content),
  };
}
