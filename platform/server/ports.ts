/** The only two ways in which the business side and the IM side of the server speak to each other. */

import type { ImRequests, MessageContents, RequestAnswer, RequestName } from '@platform/wire';
import type { BusinessSignals } from '@/im/sdkEvents';
import type { ImGroup, ImMessage } from '@/im/types';

/** Content and its type, as `post` takes them. */
type PostedContent = {
  [T in keyof MessageContents]: { contentType: T; content: MessageContents[T] };
}[keyof MessageContents];

export type Post = PostedContent & {
  sendID: string;
  /** a person or a group: exactly one of the two */
  recvID?: string;
  groupID?: string;
  /** counts as unread for nobody and causes no web push */
  quiet?: boolean;
  /** an earlier time, for seed data */
  at?: number;
};

/** A custom message: `customType` and whatever else belongs to it. */
export interface CustomSignal {
  customType: number | string;
  [field: string]: unknown;
}

/**
 * What the business side calls. Everything is synchronous and commits at once, or with the surrounding
 * transaction; connected devices hear of it after the commit. Refusals are thrown as `ImError`.
 */
export interface ImPort {
  /** A new account, or a changed one: its own devices are told, and friends of another name or picture. */
  putUser(user: { userID: string; nickname: string; faceURL: string; ex?: string; createTime?: number }): void;
  /** Everybody else whose app may show this person: friends, and all who have a chat or a group in common. */
  onlookersOf(userID: string): string[];
  /** Takes a deleted account out of groups, friend lists and look-ups. */
  dropUser(userID: string, withMessages: boolean): void;

  /** Without the notice no chat begins in either list. */
  befriend(userID: string, otherID: string, withNotice?: boolean): void;
  friendsOf(userID: string): { userID: string; remark: string }[];
  /** Friends who hold this user for a friend too. Neither has blocked the other. */
  mutualFriendsOf(userID: string): string[];
  /** Whom the user has blocked or removed as a friend, and who has done so with the user. */
  estrangedFrom(userID: string): string[];

  group(
    groupID: string,
  ): Pick<ImGroup, 'groupName' | 'faceURL' | 'ownerUserID' | 'needVerification' | 'status' | 'memberCount'> | null;
  /** 0 = not a member */
  roleOf(groupID: string, userID: string): 100 | 60 | 20 | 0;
  membersOf(groupID: string): string[];
  groupsOf(userID: string): string[];
  /** Somebody who was removed comes back by invitation or approval only. */
  wasRemoved(groupID: string, userID: string): boolean;
  addMember(groupID: string, userID: string): void;
  /** The owner changes by the request `transferGroupOwner` only. */
  setRole(groupID: string, userID: string, role: 60 | 20): void;
  dismiss(groupID: string): void;

  /**
   * 0, or the code that refuses an ordinary message of this user to a person or group. Only for the one who asks: a
   * refusal counts as a look-up, and whoever has named too many unknown IDs gets none.
   */
  mayPost(userID: string, to: string): number;
  /**
   * May this user act, and that person or group be acted on, now? 0, or the code of the refusal, as with `mayPost`. To
   * be asked by everything but a message that reaches somebody else: both accounts have to be active and not about to
   * be deleted, without a block in either direction, and still friends or members.
   */
  mayReach(userID: string, to: string): number;
  /** Any type, no checks; reaches all devices, the sender's too. */
  post(message: Post): { conversationID: string; seq: number; clientMsgID: string };
  /** Not stored: to the connected devices of these users, in each receiver's own name. */
  signal(userIDs: string[], custom: CustomSignal): void;
  business<Key extends keyof BusinessSignals>(
    userIDs: string[],
    key: Key,
    data: BusinessSignals[Key],
    toSession?: (sessionID: string) => boolean,
  ): void;

  /** The latest that `writerID` wrote to this user, of these types; null = never, or deleted. */
  lastFrom(userID: string, writerID: string, contentTypes: readonly number[]): ImMessage | null;
  /** null: there is none, it was deleted, or this user may not read it */
  message(userID: string, conversationID: string, seq: number): ImMessage | null;
  /** The same also for those who have left the group, up to when they did. Refuses everybody else. */
  readableMessage(userID: string, conversationID: string, seq: number): ImMessage | null;
  /** For one user also in a group that this one has left. Refuses somebody who never took part. */
  remove(conversationID: string, seqs: number[], forUser: string | 'all'): void;
  edit(conversationID: string, seq: number, text: string): void;
  /** May this user read the conversation: part of the pair, or in the group now? */
  takesPart(userID: string, conversationID: string): boolean;

  /** Replaces the list of users whose presence `userID` may follow. */
  watchPresence(userID: string, targets: string[]): void;
  setAway(userID: string, platformID: number, away: boolean): void;
  /** The last step of ending a session; its tokens are refused by now. */
  closeSessions(sessionIDs: string[]): void;

  /** The data is another than the devices know, such as that of a backup: they read everything anew. */
  startAnew(): void;

  /** A request of the IM protocol in that user's name. */
  request<M extends RequestName>(userID: string, name: M, argument: ImRequests[M]['p']): RequestAnswer<M>;
}

export interface ImSession {
  sessionID: string;
  userID: string;
  platformID: number;
  deviceID: string;
}

/** Why a token is refused; `reason` and `deviceID` are those of "vrel.session.revoked". */
export interface RefusedSession {
  errCode: number;
  reason?: string;
  deviceID?: string;
}

/** What the IM side calls. */
export interface HostPort {
  session(imToken: string): ImSession | RefusedSession;
  /** connected, heartbeat, gone */
  seen(sessionID: string): void;
  allowsFriendRequests(userID: string): boolean;
  disallowLeave(groupID: string): boolean;
  /** the group to which an invite link leads */
  groupBehind(linkToken: string): string | null;
  /** Within the transaction that dismisses it, while its members are still in it. */
  groupDismissed(groupID: string): void;
  /** not an account that an AI speaks for: nobody could ask it for anything */
  isPerson(userID: string): boolean;
  /** neither suspended nor waiting for its deletion */
  isActive(userID: string): boolean;
  /** role "admin" */
  isAdmin(userID: string): boolean;
  /** who uploaded the object behind this URL; null = not on our storage */
  uploadedBy(url: string): string | null;
  /** From now on `holder` uses the files of ours that this text names, and no others. What nothing uses is gone. */
  holdFiles(holder: string, text: string): void;
  /** Whether there is a call between these two; its invitation makes it ring from now on. */
  passesCallSignal(signal: { callID: string; senderID: string; receiverID: string; isInvite: boolean }): boolean;
  /** After every message that a client has sent, never for what the server posts. */
  stored(message: ImMessage): void;
  /**
   * Asked for each receiver who has not muted the chat, and for whoever is being called. The count costs a query: ask
   * only to send it.
   */
  push(userID: string, message: ImMessage, unreadTotal: () => number): void;
}
