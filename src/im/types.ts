/**
 * The records that the IM core hands to the app, and that both halves of the local platform speak.
 * Times are milliseconds since the epoch; fields that hold JSON are texts, '' when there is none.
 */

export const CHAT_CONTENT_TYPES = {
  text: 101,
  picture: 102,
  voice: 103,
  video: 104,
  file: 105,
  atText: 106,
  merge: 107,
  card: 108,
  location: 109,
  custom: 110,
  typing: 113,
  quote: 114,
  face: 115,
} as const;

export type ChatContentType = ValueOf<typeof CHAT_CONTENT_TYPES>;

/** From here on a message is a notice of the system. */
export const FIRST_NOTICE_TYPE = 1000;
export const REVOKED_TYPE = 2101;

type ValueOf<Names> = Names[keyof Names];

export const NOTICE_TYPE = {
  friendAdded: 1201,
  /** of the official account */
  official: 1400,
  groupCreated: 1501,
  groupInfoChanged: 1502,
  memberLeft: 1504,
  newOwner: 1507,
  membersRemoved: 1508,
  membersInvited: 1509,
  memberJoined: 1510,
  groupDismissed: 1511,
  memberMuted: 1512,
  memberUnmuted: 1513,
  allMuted: 1514,
  allUnmuted: 1515,
  announcement: 1519,
  groupRenamed: 1520,
} as const;
export type NoticeType = ValueOf<typeof NOTICE_TYPE>;

export const SESSION_TYPE = { single: 1, group: 3, notices: 4 } as const;
export type SessionType = ValueOf<typeof SESSION_TYPE>;

export const MESSAGE_STATUS = { sending: 1, sent: 2, failed: 3, deleted: 4 } as const;
export type MessageStatus = ValueOf<typeof MESSAGE_STATUS>;

/** In seconds; later than every message: a search from here on looks at all of them. */
export const SEARCH_FROM_NEWEST = 4_102_444_800;

/** What a chat does with new messages. */
export const RECEIVE_OPTION = { notify: 0, nothing: 1, silently: 2 } as const;

/** `muted`: only owner and admins may write. */
export const GROUP_STATUS = { dismissed: 2, muted: 3 } as const;

export const ROLE_LEVEL = { member: 20, admin: 60, owner: 100 } as const;

/** How somebody came to a group. */
export const JOIN_SOURCE = { invitation: 2, search: 3, qrCode: 4 } as const;

export interface ImPicture {
  uuid: string;
  type: string;
  size: number;
  width: number;
  height: number;
  url: string;
}

export interface PictureElem {
  sourcePicture: ImPicture;
  bigPicture: ImPicture;
  snapshotPicture: ImPicture;
}

export interface SoundElem {
  uuid: string;
  sourceUrl: string;
  /** seconds */
  duration: number;
  dataSize: number;
  soundType: string;
}

export interface VideoElem {
  videoUrl: string;
  videoType: string;
  videoSize: number;
  duration: number;
  snapshotUrl: string;
  snapshotWidth: number;
  snapshotHeight: number;
  snapshotType: string;
}

export interface FileElem {
  sourceUrl: string;
  fileName: string;
  fileSize: number;
  fileType: string;
}

export interface AtUserInfo {
  atUserID: string;
  groupNickname: string;
}

interface AtTextElem {
  text: string;
  atUserList: string[];
  atUsersInfo: AtUserInfo[];
  isAtSelf: boolean;
}

/** How many messages can be forwarded as one. */
export const MERGED_MESSAGES_MAX = 1000;

export interface MergeElem {
  title: string;
  abstractList: string[];
  multiMessage: ImMessage[];
  /** of all messages, when only the first ones are here */
  count?: number;
}

export interface CardElem {
  userID: string;
  nickname: string;
  faceURL: string;
  ex: string;
}

export interface CustomElem {
  /** JSON text `{customType, data, ...}` */
  data: string;
  extension: string;
  description: string;
}

export interface ImMessage {
  clientMsgID: string;
  /** '' until the server has acknowledged the message */
  serverMsgID: string;
  /** 0 until acknowledged, then 1, 2, 3 ... in its conversation */
  seq: number;
  sendID: string;
  /** '' in groups */
  recvID: string;
  /** '' one to one */
  groupID: string;
  sessionType: SessionType;
  contentType: number;
  status: MessageStatus;
  isRead: boolean;
  sendTime: number;
  createTime: number;
  senderNickname: string;
  senderFaceUrl: string;
  senderPlatformID: number;
  ex: string;
  localEx: string;
  attachedInfoElem?: {
    hasReadTime?: number;
    groupHasReadInfo?: { hasReadCount: number; unreadCount: number };
  };
  conversationID?: string;
  textElem?: { content: string };
  pictureElem?: PictureElem;
  soundElem?: SoundElem;
  videoElem?: VideoElem;
  fileElem?: FileElem;
  atTextElem?: AtTextElem;
  mergeElem?: MergeElem;
  cardElem?: CardElem;
  locationElem?: { description: string };
  customElem?: CustomElem;
  quoteElem?: { text: string; quoteMessage: ImMessage };
  faceElem?: { data: string };
  notificationElem?: { detail: string };
}

export interface ImConversation {
  /** 'si_' and both user IDs in text order, or 'sg_' and the group ID */
  conversationID: string;
  conversationType: SessionType;
  userID: string;
  groupID: string;
  showName: string;
  faceURL: string;
  /** 0 normal, 1 do not receive, 2 receive without notifying */
  recvMsgOpt: 0 | 1 | 2;
  unreadCount: number;
  /** 0 none, 1 me, 2 all, 3 all and me, 4 new announcement */
  groupAtType: 0 | 1 | 2 | 3 | 4;
  /** JSON text of an `ImMessage` or '' */
  latestMsg: string;
  /** 0 = hidden, not in the list */
  latestMsgSendTime: number;
  draftText: string;
  draftTextTime: number;
  isPinned: boolean;
  ex: string;
  maxSeq: number;
  minSeq: number;
  hasReadSeq: number;
  burnDuration: number;
  isPrivateChat: boolean;
  isNotInGroup: boolean;
  updateUnreadCountTime: number;
  attachedInfo: string;
  msgDestructTime: number;
  isMsgDestruct: boolean;
}

export interface ImUser {
  userID: string;
  nickname: string;
  faceURL: string;
  ex: string;
  createTime: number;
  attachedInfo: string;
  globalRecvMsgOpt: number;
  addFriendPermission: number;
}

export interface ImFriend {
  ownerUserID: string;
  userID: string;
  remark: string;
  nickname: string;
  faceURL: string;
  ex: string;
  createTime: number;
  addSource: number;
  operatorUserID: string;
  attachedInfo: string;
  isPinned: boolean;
}

export interface ImBlockedUser {
  ownerUserID: string;
  userID: string;
  nickname: string;
  faceURL: string;
  gender: number;
  createTime: number;
  addSource: number;
  operatorUserID: string;
  ex: string;
}

export interface ImGroup {
  groupID: string;
  groupName: string;
  notification: string;
  introduction: string;
  faceURL: string;
  createTime: number;
  /** 0 normal, 1 banned, 2 dismissed, 3 everyone muted */
  status: 0 | 1 | 2 | 3;
  creatorUserID: string;
  groupType: number;
  ownerUserID: string;
  memberCount: number;
  ex: string;
  /** 1 = joining needs approval */
  needVerification: number;
  /** 1 = members may not see members */
  lookMemberInfo: number;
  /** 1 = members may not add each other as friends */
  applyMemberFriend: number;
  notificationUpdateTime: number;
  notificationUserID: string;
}

/** What owner and admins change of a group. */
export const GROUP_INFO_FIELDS = [
  'groupName',
  'faceURL',
  'notification',
  'introduction',
  'needVerification',
  'lookMemberInfo',
  'applyMemberFriend',
] as const satisfies (keyof ImGroup)[];
export type GroupInfoField = (typeof GROUP_INFO_FIELDS)[number];
export type GroupInfoChange = Pick<ImGroup, 'groupID'> & Partial<Pick<ImGroup, GroupInfoField>>;

export interface ImGroupMember {
  groupID: string;
  userID: string;
  /** the name in the group, '' when there is none */
  nickname: string;
  faceURL: string;
  /** 20 member, 60 admin, 100 owner */
  roleLevel: 20 | 60 | 100;
  joinTime: number;
  joinSource: number;
  inviterUserID: string;
  muteEndTime: number;
  operatorUserID: string;
  ex: string;
}

export interface ImFriendApplication {
  fromUserID: string;
  fromNickname: string;
  fromFaceURL: string;
  toUserID: string;
  toNickname: string;
  toFaceURL: string;
  /** 0 pending, 1 accepted, -1 refused */
  handleResult: 0 | 1 | -1;
  reqMsg: string;
  createTime: number;
  handlerUserID: string;
  handleMsg: string;
  handleTime: number;
  ex: string;
}

export interface ImGroupApplication {
  groupID: string;
  groupName: string;
  groupFaceURL: string;
  notification: string;
  introduction: string;
  status: number;
  creatorUserID: string;
  groupType: number;
  ownerUserID: string;
  memberCount: number;
  /** the applicant */
  userID: string;
  nickname: string;
  userFaceURL: string;
  gender: number;
  /** 0 pending, 1 accepted, -1 refused */
  handleResult: 0 | 1 | -1;
  reqMsg: string;
  handledMsg: string;
  reqTime: number;
  handleUserID: string;
  handledTime: number;
  joinSource: number;
  inviterUserID: string;
  ex: string;
}

/** What every SDK operation resolves to. */
export interface ImSdkResult<T = unknown> {
  data: T;
  operationID: string;
}
