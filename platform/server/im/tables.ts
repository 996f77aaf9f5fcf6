/** `ver` is the clock value of a row's last change; `gone` rows stay as the list of removals for later syncs. */
export const IM_TABLES = `
create table if not exists im_meta (k text primary key, v) without rowid;

create table if not exists im_users (
  userID text primary key, nickname text not null, faceURL text not null, ex text not null,
  createTime integer not null, gone integer not null default 0, ver integer not null
) without rowid;

create table if not exists im_conversations (
  conversationID text primary key, type integer not null, groupID text not null,
  maxSeq integer not null default 0, lastTime integer not null default 0, ver integer not null
) without rowid;

create table if not exists im_messages (
  conversationID text not null, seq integer not null, sendID text not null, clientMsgID text not null,
  serverMsgID text not null, platformID integer not null, contentType integer not null, content text not null,
  ex text not null, sendTime integer not null, createTime integer not null, status integer not null default 2,
  quiet integer not null, changed integer not null default 0,
  primary key (conversationID, seq), unique (clientMsgID, sendID)
);
create index if not exists im_messages_changed on im_messages (changed) where changed > 0;

create table if not exists im_user_conversations (
  userID text not null, conversationID text not null, hasReadSeq integer not null default 0,
  minSeq integer not null default 1, endSeq integer, recvMsgOpt integer not null default 0,
  isPinned integer not null default 0, ex text not null default '', groupAtType integer not null default 0,
  keepTime integer not null default 0, readTime integer not null default 0, readVer integer not null default 0,
  ver integer not null, toldReadSeq integer, endName text, endFace text,
  primary key (userID, conversationID)
) without rowid;
create index if not exists im_conversation_users on im_user_conversations (conversationID);

create table if not exists im_deleted (
  userID text not null, conversationID text not null, seq integer not null, ver integer not null,
  primary key (userID, conversationID, seq)
) without rowid;

create table if not exists im_friends (
  ownerUserID text not null, userID text not null, remark text not null default '', addSource integer not null default 0,
  createTime integer not null, ex text not null default '', isPinned integer not null default 0,
  gone integer not null default 0, ver integer not null,
  primary key (ownerUserID, userID)
) without rowid;
create index if not exists im_friend_holders on im_friends (userID);

create table if not exists im_blacks (
  ownerUserID text not null, userID text not null, createTime integer not null, ex text not null,
  gone integer not null default 0, ver integer not null,
  primary key (ownerUserID, userID)
) without rowid;

create index if not exists im_blocked_by on im_blacks (userID);

create table if not exists im_friend_requests (
  fromUserID text not null, toUserID text not null, reqMsg text not null, createTime integer not null,
  handleResult integer not null default 0, handlerUserID text not null default '', handleMsg text not null default '',
  handleTime integer not null default 0, ver integer not null,
  primary key (fromUserID, toUserID)
) without rowid;
create index if not exists im_friend_requests_received on im_friend_requests (toUserID);

create table if not exists im_groups (
  groupID text primary key, groupName text not null, notification text not null default '',
  introduction text not null default '', faceURL text not null, createTime integer not null,
  status integer not null default 0, creatorUserID text not null, ownerUserID text not null,
  memberCount integer not null default 0, needVerification integer not null default 0,
  lookMemberInfo integer not null default 0, applyMemberFriend integer not null default 0,
  notificationUpdateTime integer not null default 0, notificationUserID text not null default '',
  memberVer integer not null, ver integer not null
) without rowid;

create table if not exists im_group_members (
  groupID text not null, userID text not null, nickname text not null default '', roleLevel integer not null,
  joinTime integer not null, joinSource integer not null, inviterUserID text not null, muteEndTime integer not null default 0,
  gone integer not null default 0, ver integer not null,
  primary key (groupID, userID)
) without rowid;
create index if not exists im_user_groups on im_group_members (userID);

create table if not exists im_group_requests (
  groupID text not null, userID text not null, reqMsg text not null, reqTime integer not null, joinSource integer not null,
  inviterUserID text not null, handleResult integer not null default 0, handleUserID text not null default '',
  handledMsg text not null default '', handledTime integer not null default 0, ver integer not null,
  primary key (groupID, userID)
) without rowid;
create index if not exists im_group_requests_made on im_group_requests (userID);

create table if not exists im_signals (
  userID text not null, clientMsgID text not null, message text not null, callID text not null,
  expireTime integer not null, ver integer not null,
  primary key (userID, clientMsgID)
) without rowid;
`;
