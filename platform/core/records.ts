/**
 * Every record with all its fields. Rows must have the same columns and nothing beyond them,
 * and what the database gives back may hold nulls and columns of its own.
 */
import type {
  ImBlockedUser,
  ImConversation,
  ImFriend,
  ImFriendApplication,
  ImGroup,
  ImGroupApplication,
  ImGroupMember,
  ImUser,
} from '@/im/types';

const shaped =
  <T extends object>(empty: T) =>
  (record: object): T => {
    const given = new Map(Object.entries(record));
    return Object.fromEntries(Object.entries(empty).map(([key, value]) => [key, given.get(key) ?? value])) as T;
  };

export const userRecord = shaped<ImUser>({
  userID: '',
  nickname: '',
  faceURL: '',
  ex: '',
  createTime: 0,
  attachedInfo: '',
  globalRecvMsgOpt: 0,
  addFriendPermission: 0,
});

export const conversationRecord = shaped<ImConversation>({
  conversationID: '',
  conversationType: 1,
  userID: '',
  groupID: '',
  showName: '',
  faceURL: '',
  recvMsgOpt: 0,
  unreadCount: 0,
  groupAtType: 0,
  latestMsg: '',
  latestMsgSendTime: 0,
  draftText: '',
  draftTextTime: 0,
  isPinned: false,
  ex: '',
  maxSeq: 0,
  minSeq: 0,
  hasReadSeq: 0,
  burnDuration: 0,
  isPrivateChat: false,
  isNotInGroup: false,
  updateUnreadCountTime: 0,
  attachedInfo: '',
  msgDestructTime: 604800,
  isMsgDestruct: false,
});

export const friendRecord = shaped<ImFriend>({
  ownerUserID: '',
  userID: '',
  remark: '',
  nickname: '',
  faceURL: '',
  ex: '',
  createTime: 0,
  addSource: 0,
  operatorUserID: '',
  attachedInfo: '',
  isPinned: false,
});

export const blockedRecord = shaped<ImBlockedUser>({
  ownerUserID: '',
  userID: '',
  nickname: '',
  faceURL: '',
  gender: 0,
  createTime: 0,
  addSource: 0,
  operatorUserID: '',
  ex: '',
});

export const friendRequestRecord = shaped<ImFriendApplication>({
  fromUserID: '',
  fromNickname: '',
  fromFaceURL: '',
  toUserID: '',
  toNickname: '',
  toFaceURL: '',
  handleResult: 0,
  reqMsg: '',
  createTime: 0,
  handlerUserID: '',
  handleMsg: '',
  handleTime: 0,
  ex: '',
});

export const groupRecord = shaped<ImGroup>({
  groupID: '',
  groupName: '',
  notification: '',
  introduction: '',
  faceURL: '',
  createTime: 0,
  status: 0,
  creatorUserID: '',
  groupType: 2,
  ownerUserID: '',
  memberCount: 0,
  ex: '',
  needVerification: 0,
  lookMemberInfo: 0,
  applyMemberFriend: 0,
  notificationUpdateTime: 0,
  notificationUserID: '',
});

export const memberRecord = shaped<ImGroupMember>({
  groupID: '',
  userID: '',
  nickname: '',
  faceURL: '',
  roleLevel: 20,
  joinTime: 0,
  joinSource: 0,
  inviterUserID: '',
  muteEndTime: 0,
  operatorUserID: '',
  ex: '',
});

export const groupRequestRecord = shaped<ImGroupApplication>({
  groupID: '',
  groupName: '',
  groupFaceURL: '',
  notification: '',
  introduction: '',
  status: 0,
  creatorUserID: '',
  groupType: 2,
  ownerUserID: '',
  memberCount: 0,
  userID: '',
  nickname: '',
  userFaceURL: '',
  gender: 0,
  handleResult: 0,
  reqMsg: '',
  handledMsg: '',
  reqTime: 0,
  handleUserID: '',
  handledTime: 0,
  joinSource: 2,
  inviterUserID: '',
  ex: '',
});
