import type { BusinessUser } from '@/api/userApi';
import type {
  ImBlockedUser,
  ImConversation,
  ImFriend,
  ImFriendApplication,
  ImGroup,
  ImGroupApplication,
  ImGroupMember,
  ImMessage,
  ImUser,
} from './types';

/** What every handler of an SDK event receives. */
export interface SdkEvent<Data = unknown> {
  errCode: number;
  errMsg: string;
  data: Data;
  operationID: string;
}

export interface ReadReceipt {
  msgIDList?: string[];
  readTime?: number;
}

interface RevokeRecord {
  clientMsgID: string;
}

export interface InputStatus {
  conversationID: string;
  /** who types */
  userID: string;
  /** empty = stopped */
  platformIDs: number[];
}

export interface UploadProgress {
  uuid: string;
  fileSize: number;
  /** bytes sent */
  streamSize: number;
  storageSize: number;
}

/** Events that hand over one record as it now is; the IM server sends them under the same names. */
export interface RecordEvents {
  OnSelfInfoUpdated: ImUser;
  OnFriendInfoChanged: ImFriend;
  OnFriendAdded: ImFriend;
  OnFriendDeleted: ImFriend;
  OnBlackAdded: ImBlockedUser;
  OnBlackDeleted: ImBlockedUser;
  OnFriendApplicationAdded: ImFriendApplication;
  OnFriendApplicationAccepted: ImFriendApplication;
  OnFriendApplicationRejected: ImFriendApplication;
  OnJoinedGroupAdded: ImGroup;
  OnJoinedGroupDeleted: ImGroup;
  OnGroupDismissed: ImGroup;
  OnGroupInfoChanged: ImGroup;
  OnGroupMemberAdded: ImGroupMember;
  OnGroupMemberDeleted: ImGroupMember;
  OnGroupMemberInfoChanged: ImGroupMember;
  OnGroupApplicationAdded: ImGroupApplication;
  OnGroupApplicationAccepted: ImGroupApplication;
  OnGroupApplicationRejected: ImGroupApplication;
}

/** What the business server tells between two requests, by the key of the signal. */
export interface BusinessSignals {
  /** Only the removal of a device names one: it ends that device alone. */
  'vrel.session.revoked': { reason: string; deviceID?: string };
  'vrel.wallet.changed': { kind: 'balance' | 'deposit' | 'withdraw'; refID: string; serverTime: number };
  /** another name, picture or badge; null = the account is gone */
  'vrel.user.changed': { userID: string; user: BusinessUser | null };
  'vrel.user.status_changed': { userID: string; status: number; statusExpireAt: number; serverTime: number };
  /** whether the members of a group may leave it */
  'vrel.group.leaving': { groupID: string; disallowLeave: boolean };
}

/** The data of each SDK event that the app handles, by the event's name. */
export interface SdkEventData extends RecordEvents {
  OnConnecting: undefined;
  OnConnectSuccess: undefined;
  OnConnectFailed: undefined;
  OnKickedOffline: undefined;
  OnUserTokenExpired: undefined;
  OnUserTokenInvalid: undefined;
  /** true = a full sync */
  OnSyncServerStart: boolean;
  OnSyncServerProgress: number;
  OnSyncServerFinish: undefined;
  OnSyncServerFailed: undefined;
  OnRecvNewMessages: ImMessage[];
  onRecvOfflineNewMessages: ImMessage[];
  OnNewRecvMessageRevoked: RevokeRecord;
  OnMsgDeleted: ImMessage;
  /** texts that their senders have changed, here or while the device was away */
  OnMessagesEdited: ImMessage[];
  OnRecvC2CReadReceipt: ReadReceipt | ReadReceipt[];
  OnRecvGroupReadReceipt: ReadReceipt | ReadReceipt[];
  OnConversationChanged: ImConversation[];
  OnNewConversation: ImConversation[];
  OnTotalUnreadMessageCountChanged: number;
  OnConversationUserInputStatusChanged: InputStatus;
  OnUserStatusChanged: { userID: string; status: number; platformIDs?: number[] };
  /** one of `BusinessSignals` as {key, data}: a record or its JSON text */
  OnRecvCustomBusinessMessage: unknown;
  UploadComplete: UploadProgress;
  OnProgress: { clientMsgID: string; progress: number };
  OnUploadLogsProgress: { operationID: string; current: number; size: number };
}

export type SdkEventName = keyof SdkEventData;
export type SdkEventHandler<Name extends SdkEventName> = (event: SdkEvent<SdkEventData[Name]>) => void;

/** Handlers of one event run in the order in which they were added. */
export interface SdkEventSource {
  on<Name extends SdkEventName>(name: Name, handler: SdkEventHandler<Name>): unknown;
  off<Name extends SdkEventName>(name: Name, handler: SdkEventHandler<Name>): unknown;
}
