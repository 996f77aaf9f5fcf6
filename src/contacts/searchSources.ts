import { businessApi } from '@/api/client';
import { readErrCode } from '@/api/errorText';
import { delay } from '@/base/timers';
import { conversationTitle } from '@/conversations/conversationTexts';
import { containsWords } from '@/format/searchFold';
import { IMSDK } from '@/im/imsdk';
import { CHAT_CONTENT_TYPES, type ImMessage, SEARCH_FROM_NEWEST, SESSION_TYPE } from '@/im/types';
import { collectedOriginalOf } from '@/messages/customPayload';
import { useContactStore } from '@/store/useContactStore';
import { findConversation } from '@/store/useConversationStore';
import { selfUserID } from '@/store/useUserStore';

/** More are not listed of each kind. */
export const MESSAGES_MAX = 40;
const SERVER_FRIENDS_MAX = 10;

const { text, picture, atText, quote, file, custom } = CHAT_CONTENT_TYPES;
/** Pictures are found by the words under them, and custom messages when somebody has saved a message in one. */
const CONTENT_TYPES = { messages: [text, atText, quote, picture, custom], files: [file] };

export interface FriendHit {
  userID: string;
  nickname: string;
  remark: string;
  faceURL: string;
}

export interface GroupHit {
  groupID: string;
  groupName: string;
  faceURL: string;
  memberCount: number;
}

export interface MessageHit {
  conversationID: string;
  conversationName: string;
  faceURL: string;
  isGroup: boolean;
  /** whose avatar stands for the chat */
  avatarID: string;
  message: ImMessage;
}

export interface Found<T> {
  items: T[];
  failed: boolean;
  /** older messages are still on their way to this device */
  isLacking?: boolean;
}

const NOT_LOGGED_IN = 10101;
const LOGIN_WAIT_MS = 20_000;
const LOGIN_POLL_MS = 300;

/** After a slow start the chats are shown before the IM core is logged in: until then it refuses every search. */
async function onceLoggedIn<T>(search: () => Promise<T>): Promise<T> {
  const giveUpAt = Date.now() + LOGIN_WAIT_MS;
  for (;;) {
    try {
      return await search();
    } catch (error) {
      if (readErrCode(error) !== NOT_LOGGED_IN || Date.now() > giveUpAt) throw error;
      await delay(LOGIN_POLL_MS);
    }
  }
}

/* None of the sources fails: what went wrong is part of the answer. */

const toFriendHits = (friends: readonly Partial<FriendHit>[] | undefined): FriendHit[] =>
  (friends ?? []).flatMap(({ userID, nickname = '', remark = '', faceURL = '' }) =>
    userID ? [{ userID, nickname, remark, faceURL }] : [],
  );

/** Friends by what this device knows. */
export async function searchFriendsHere(keyword: string): Promise<Found<FriendHit>> {
  try {
    const { data } = await onceLoggedIn(() =>
      IMSDK.searchFriends({
        keywordList: [keyword],
        isSearchUserID: true,
        isSearchNickname: true,
        isSearchRemark: true,
      }),
    );
    return { items: toFriendHits(data), failed: false };
  } catch (error) {
    console.warn('[search] friends source failed', error);
    // the server knows them too
    return { items: [], failed: false };
  }
}

export async function searchFriendsOnServer(keyword: string): Promise<Found<FriendHit>> {
  try {
    const { data } = await businessApi.post<{ users?: Partial<FriendHit>[] }>('/friend/search', {
      keyword,
      pagination: { pageNumber: 1, showNumber: SERVER_FRIENDS_MAX },
    });
    return { items: toFriendHits(data?.users), failed: false };
  } catch (error) {
    console.warn('[search] friends source failed', error);
    return { items: [], failed: true };
  }
}

/** Where both know somebody, what this device knows counts. */
export const mergeFriendHits = (here: readonly FriendHit[], onServer: readonly FriendHit[]): FriendHit[] => {
  const known = new Set(here.map(({ userID }) => userID));
  return [...here, ...onServer.filter(({ userID }) => !known.has(userID))];
};

export async function searchGroupsSource(keyword: string): Promise<Found<GroupHit>> {
  try {
    const { data } = await onceLoggedIn(() =>
      IMSDK.searchGroups({
        keywordList: [keyword],
        isSearchGroupID: true,
        isSearchGroupName: true,
      }),
    );
    if (data?.length) return { items: data, failed: false };
  } catch (error) {
    console.warn('[search] searchGroups failed, falling back to joined groups', error);
  }
  const joined = useContactStore
    .getState()
    .groupList.filter(({ groupID, groupName }) => groupID === keyword || containsWords(groupName, keyword));
  return { items: joined, failed: false };
}

/** The first search of a session reads the words of all messages: it may begin before one is typed. */
export function prepareMessageSearch(): void {
  const anyBlank = { keywordList: [' '], messageTypeList: [text], searchTimePosition: SEARCH_FROM_NEWEST };
  IMSDK.searchLocalMessages({ conversationID: '', ...anyBlank, pageIndex: 1, count: 1 }).catch((error) =>
    console.warn('[search] was not prepared', error),
  );
}

const isReadable = (message: ImMessage) => message.contentType !== custom || collectedOriginalOf(message) !== undefined;

/** Messages that this device holds, in one chat or in all of them. */
export async function searchMessagesSource(
  keyword: string,
  kind: keyof typeof CONTENT_TYPES,
  conversationID = '',
): Promise<Found<MessageHit>> {
  const selfID = selfUserID();
  try {
    const { data } = await onceLoggedIn(() =>
      IMSDK.searchLocalMessages({
        conversationID,
        searchTimePosition: SEARCH_FROM_NEWEST,
        keywordList: [keyword],
        messageTypeList: CONTENT_TYPES[kind],
        pageIndex: 1,
        count: MESSAGES_MAX,
      }),
    );
    const items = (data.searchResultItems ?? []).flatMap((chat) => {
      const isGroup = chat.conversationType !== SESSION_TYPE.single;
      const known = findConversation(chat.conversationID);
      return chat.messageList.filter(isReadable).map((message) => ({
        conversationID: chat.conversationID,
        conversationName: known ? conversationTitle(known) : chat.showName,
        faceURL: chat.faceURL,
        isGroup,
        avatarID: isGroup ? message.groupID : message.sendID === selfID ? message.recvID : message.sendID,
        message,
      }));
    });
    items.sort((a, b) => b.message.sendTime - a.message.sendTime);
    return { items, failed: false, isLacking: data.isLacking };
  } catch (error) {
    console.warn('[search] searchLocalMessages failed', error);
    return { items: [], failed: true };
  }
}
