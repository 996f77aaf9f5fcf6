/**
 * What the IM core and the IM server say to each other: JSON texts over one websocket.
 * The core sends `hello` first; the server answers `welcome` or `bye`. Frames arrive in the order of the changes.
 */
import type { RecordEvents } from '@/im/sdkEvents';
import type {
  CardElem,
  CustomElem,
  FileElem,
  GroupInfoChange,
  ImBlockedUser,
  ImConversation,
  ImFriend,
  ImFriendApplication,
  ImGroup,
  ImGroupApplication,
  ImGroupMember,
  ImMessage,
  ImUser,
  MergeElem,
  PictureElem,
  SoundElem,
  VideoElem,
} from '@/im/types';

export interface WireError {
  errCode: number;
  errMsg: string;
}

// Frames

/** Bytes. What is longer closes the connection, so the core refuses it. */
export const FRAME_MAX = 2 * 1024 * 1024;

export interface HelloFrame {
  t: 'hello';
  v: 1;
  /** the IM token: user and platform follow from it */
  token: string;
  /** the `ver` up to which everything is stored here, 0 for a new database */
  since: number;
  /** the epoch that `since` belongs to, '' when there is none */
  epoch: string;
  background: boolean;
}

export interface WelcomeFrame {
  t: 'welcome';
  v: 1;
  /** the server's clock */
  now: number;
  /** to be kept once the sync that follows has finished */
  ver: number;
  epoch: string;
  /** `since` is of no use: fetch everything, from 0 */
  full: boolean;
  self: ImUser;
}

interface RequestFrame<M extends RequestName = RequestName> {
  t: 'req';
  id: number;
  m: M;
  p: ImRequests[M]['p'];
  /** The same for every try, when the answer may get lost: the server does it once, and answers as the first time. */
  once?: string;
}

/** Either `err` is there or the request succeeded; `d` is missing where nothing is answered. */
export interface ResponseFrame<D = unknown> {
  t: 'res';
  id: number;
  d?: D;
  err?: WireError;
}

/** `ver` stands on everything that changes stored state. */
export type EventFrame = {
  [K in EventName]: { t: 'ev'; k: K; d: ImEvents[K]; ver?: number };
}[EventName];

interface PingFrame {
  t: 'ping';
  n: number;
}

interface PongFrame {
  t: 'pong';
  n: number;
}

/** The server closes: 1501 to 1507, 20012, 20027 refuse the token; 1001 an unknown `v`. */
export interface ByeFrame {
  t: 'bye';
  code: number;
  msg: string;
}

export type ClientFrame = HelloFrame | RequestFrame | PingFrame;
export type ServerFrame = WelcomeFrame | ResponseFrame | EventFrame | PongFrame | ByeFrame;

// States

/** What the server knows of one user's conversation. */
export type ConvState = Omit<ImConversation, 'draftText' | 'draftTextTime' | 'latestMsg'> & {
  latestMsg: ImMessage | null;
};

/** Names and picture of any user. */
export interface PublicUser {
  userID: string;
  nickname: string;
  faceURL: string;
  ex: string;
}

export interface JoinedGroup {
  group: ImGroup;
  me: ImGroupMember;
  /** changes whenever a member record of the group does */
  memberVer: number;
}

/** Messages deleted (status 4, empty) or with new content. */
export interface MessageChange {
  conversationID: string;
  items: ImMessage[];
  conversation: ConvState;
}

/** The peer has read up to `hasReadSeq`. */
interface ReadPosition {
  conversationID: string;
  hasReadSeq: number;
  readTime: number;
}

export interface UserStatus {
  userID: string;
  status: 0 | 1;
  platformIDs: number[];
}

// Events

/** For member events the frame's `ver` is also the group's new `memberVer`. */
export interface ImEvents extends RecordEvents {
  /** A signal (seq 0) comes without `conversation`. Elsewhere `message` is the conversation's latest one. */
  message: { message: ImMessage; conversation?: Omit<ConvState, 'latestMsg'> };
  conversation: ConvState;
  change: MessageChange;
  read: ReadPosition;
  OnUserStatusChanged: UserStatus;
  OnConversationUserInputStatusChanged: { conversationID: string; userID: string; platformIDs: number[] };
  OnRecvCustomBusinessMessage: { key: string; data: unknown };
}

export type EventName = keyof ImEvents;

// Sync

/** Asked for all at once, in this order. */
export interface SyncParts {
  friends: ImFriend;
  blacks: ImBlockedUser;
  /** in both directions */
  friendRequests: ImFriendApplication;
  groups: JoinedGroup;
  /** the user's own requests to join groups */
  groupRequests: ImGroupApplication;
  /** requests to join the groups that the user manages */
  adminRequests: ImGroupApplication;
  conversations: ConvState;
  /** only with `since` above 0 */
  changes: MessageChange;
  /** how far the peers have read; only with `since` above 0 */
  reads: ReadPosition;
  /** call signals and call records of the last two minutes, oldest first, also those that were heard */
  signals: ImMessage;
}

export type SyncPart = keyof SyncParts;

export interface SyncAnswer<P extends SyncPart = SyncPart> {
  items: SyncParts[P][];
  /** IDs (user, group, conversation) that no longer belong to this list */
  gone: string[];
  /** ask again with `offset` raised by the number of items and gone IDs */
  more: boolean;
}

// Requests: p = argument, d = answer

interface Nothing {
  d: undefined;
}

export interface GroupMembersChoice {
  groupID: string;
  reason: string;
  userIDList: string[];
}

export interface ImRequests {
  // users
  getUsersInfo: { p: string[]; d: PublicUser[] };
  setAppBackgroundStatus: { p: boolean } & Nothing;
  subscribeUsersStatus: { p: string[]; d: UserStatus[] };
  unsubscribeUsersStatus: { p: string[] } & Nothing;

  // conversations and messages
  sync: { p: { part: SyncPart; since: number; offset: number }; d: SyncAnswer };
  /** The nearest `count` (at most 500) messages before or after a seq, by rising seq, deleted ones as stubs. */
  history: {
    p: { conversationID: string; count: number } & ({ before: number } | { after: number });
    d: { messages: ImMessage[] };
  };
  /** Signals are answered without `conversation`. */
  sendMessage: {
    p: { recvID: string; groupID: string; message: OutgoingMessage };
    d: { message: ImMessage; conversation?: ConvState };
  };
  markConversationMessageAsRead: { p: { conversationID: string; seq: number } } & Nothing;
  changeInputStates: { p: { conversationID: string; focus: boolean } } & Nothing;
  setConversation: {
    p: { conversationID: string } & Partial<Pick<ImConversation, 'ex' | 'isPinned' | 'recvMsgOpt' | 'groupAtType'>>;
  } & Nothing;
  /** Up to `seq`: what has come since was seen by nobody. */
  clearConversationAndDeleteAllMsg: { p: { conversationID: string; seq: number } } & Nothing;
  deleteConversationAndDeleteAllMsg: { p: { conversationID: string; seq: number } } & Nothing;

  // friends
  addFriend: { p: { toUserID: string; reqMsg: string } } & Nothing;
  acceptFriendApplication: { p: { toUserID: string; handleMsg: string } } & Nothing;
  refuseFriendApplication: { p: { toUserID: string; handleMsg: string } } & Nothing;
  deleteFriend: { p: string } & Nothing;
  updateFriends: { p: { friendUserIDs: string[]; remark: string } } & Nothing;
  addBlack: { p: { toUserID: string; ex?: string } } & Nothing;
  removeBlack: { p: string } & Nothing;

  // groups
  getSpecifiedGroupsInfo: { p: string[]; d: ImGroup[] };
  /** Members see the whole list; others the first ten, not to be stored. */
  members: { p: { groupID: string }; d: { members: ImGroupMember[]; ver: number } };
  createGroup: {
    p: {
      groupInfo: { groupName: string; faceURL?: string; groupType?: number; applyMemberFriend?: number };
      memberUserIDs: string[];
    };
    d: ImGroup;
  };
  joinGroup: { p: { groupID: string; reqMsg: string; joinSource: number; ex?: string } } & Nothing;
  inviteUserToGroup: { p: GroupMembersChoice } & Nothing;
  kickGroupMember: { p: GroupMembersChoice } & Nothing;
  quitGroup: { p: string } & Nothing;
  dismissGroup: { p: string } & Nothing;
  transferGroupOwner: { p: { groupID: string; newOwnerUserID: string } } & Nothing;
  setGroupInfo: { p: GroupInfoChange } & Nothing;
  changeGroupMute: { p: { groupID: string; isMute: boolean } } & Nothing;
  changeGroupMemberMute: { p: { groupID: string; userID: string; mutedSeconds: number } } & Nothing;
  setGroupMemberInfo: { p: { groupID: string; userID: string; nickname: string } } & Nothing;
  acceptGroupApplication: { p: { groupID: string; fromUserID: string; handleMsg: string } } & Nothing;
  refuseGroupApplication: { p: { groupID: string; fromUserID: string; handleMsg: string } } & Nothing;
}

export type RequestName = keyof ImRequests;

/** What a function that carries out the request returns. */
// biome-ignore lint/suspicious/noConfusingVoidType: it stands for the result of functions that answer nothing
export type RequestAnswer<M extends RequestName> = ImRequests[M]['d'] extends undefined ? void : ImRequests[M]['d'];

/** The server believes only the content of what is sent; the rest of the record may come along. */
export type OutgoingMessage = Partial<ImMessage> & Pick<ImMessage, 'clientMsgID' | 'contentType'>;

// Contents

/** What a message of each type carries: the value of its one element. */
export interface MessageContents {
  101: { content: string };
  102: PictureElem;
  103: SoundElem;
  104: VideoElem;
  105: FileElem;
  106: NonNullable<ImMessage['atTextElem']>;
  107: MergeElem;
  108: CardElem;
  109: { description: string };
  110: CustomElem;
  114: { text: string; quoteMessage: ImMessage };
  115: { data: string };
}

type ElementName = Extract<keyof ImMessage, `${string}Elem`>;

/** Under which name a message record holds its element; notices have theirs in `notificationElem`. */
export const MESSAGE_ELEMENTS: Readonly<Record<number, ElementName>> = {
  101: 'textElem',
  102: 'pictureElem',
  103: 'soundElem',
  104: 'videoElem',
  105: 'fileElem',
  106: 'atTextElem',
  107: 'mergeElem',
  108: 'cardElem',
  109: 'locationElem',
  110: 'customElem',
  114: 'quoteElem',
  115: 'faceElem',
} satisfies Record<keyof MessageContents, ElementName>;
