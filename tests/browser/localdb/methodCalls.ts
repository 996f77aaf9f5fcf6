/** One session in which every method is called at least once, with what each must answer. */

type Answer = { data: unknown; errCode: number; errMsg: string };

export type Call = [method: string, params: unknown[], answer: Answer];

const json = JSON.stringify;

/** Lists and records come as JSON text, which the test parses first. */
const gives = (data: unknown): Answer => ({ data, errCode: 0, errMsg: '' });
const finds = (...records: unknown[]) => gives(records);
const DONE = gives('');
const NONE = gives([]);
const absent = (errMsg: string): Answer => ({ data: '', errCode: 10002, errMsg });
const fails = (text?: string): Answer => ({ data: {}, errCode: 10001, errMsg: text ? json(text) : '{}' });

const CHAT = 'si_ann_ben';
const message = (id: string, seq: number, sendTime: number, sendID = 'ben') => ({
  clientMsgID: id,
  seq,
  sendTime,
  sendID,
  content: `text of ${id}`,
  contentType: 101,
  status: seq ? 2 : 1,
  isRead: false,
});
const [m1, m2, m3] = [message('m1', 1, 100), message('m2', 2, 200, 'ann'), message('m3', 3, 300)];
const local = message('local', 0, 250, 'ann');

const messages: Call[] = [
  ['getMessageListNoTime', [CHAT, 20], NONE],
  ['insertMessage', [CHAT, json(m1)], NONE],
  ['insertMessage', [CHAT, json(m1)], fails()],
  ['batchInsertMessageList', [CHAT, json([m2, local])], NONE],
  ['batchInsertMessageList', [CHAT, json([m3, m1])], fails()],
  ['batchInsertMessageList', [CHAT, json([m3])], NONE],
  ['batchInsertMessageList', [CHAT, '[]'], fails()],
  ['getMessage', [CHAT, 'm1'], gives({ ...m1, isReact: false, vqAnchor: null })],
  ['getMessage', [CHAT, 'm9'], absent('no message with id m9')],
  ['getMultipleMessage', [CHAT, json(['m1', 'm3', 'm9'])], finds(m3, m1)],
  ['getSendingMessageList', [CHAT], finds({ ...local, vqAnchor: 2 })],
  ['getUnsentMessages', [], finds({ ...local, conversationID: CHAT })],
  ['getMessageList', [CHAT, 2, 300, 3, 'm3', false], finds(local, m2)],
  ['getMessageListNoTime', [CHAT, 2, true], finds(m1, m2)],
  ['messageIfExists', [CHAT, 'm1'], gives(true)],
  ['messageIfExists', ['si_nobody', 'm1'], gives(false)],
  ['searchMessageByKeyword', [CHAT, '[101]', json(['of m1', 'of m2']), 0, 0, 0, 0, 9], finds(m2, m1)],
  ['searchMessageByKeyword', [CHAT, '[101]', json(['of m1', 'of m2']), 1, 0, 0, 0, 9], NONE],
  ['searchMessageByContentType', [CHAT, '[101]', 150, 300, 1, 1], finds(local)],
  ['searchMessageByContentTypeAndKeyword', [CHAT, '[101,102]', json(['M3']), 0, 0, 0], finds(m3)],
  ['noteMessages', [1000], gives(0)],
  ['searchNotedMessages', [CHAT, '[101]', json(['OF M1', 'of m2']), 999, 0, 9], gives({ messages: [m1, m2] })],
  [
    'searchNotedMessages',
    ['', '[101]', json(['of m']), 999, 1, 1],
    gives({ messages: [{ ...m2, conversationID: CHAT }] }),
  ],
  ['getAlreadyExistSeqList', [CHAT, '[3,2,7]'], finds(2, 3)],
  ['getLatestValidServerMessage', [CHAT, 300, true], gives(m2)],
  ['getLatestValidServerMessage', [CHAT, 300, false], absent(`no message with conversationID ${CHAT}`)],
  ['getMessageBySeq', [CHAT, 2], gives(m2)],
  ['getMessageBySeq', [CHAT, 7], absent('no message with seq 7')],
  ['getMessagesByClientMsgIDs', [CHAT, '["m1"]'], finds(m1)],
  ['getMessagesByClientMsgIDs', [CHAT, '["m9"]'], absent('no message with clientMsgIDListStr ["m9"]')],
  ['getMessagesBySeqs', [CHAT, '[1,2]'], finds(m2, m1)],
  ['getConversationNormalMsgSeq', [CHAT], gives(3)],
  ['getConversationPeerNormalMsgSeq', [CHAT, 'ben'], gives(2)],
  ['getUnreadMessage', [CHAT, 'ann'], finds(m1, m3)],
  ['markConversationMessageAsReadBySeqs', [CHAT, '[1,2]', 'ann'], gives(1)],
  ['markConversationMessageAsRead', [CHAT, '["m1","m2"]', 'ann'], gives(1)],
  ['markConversationAllMessageAsRead', [CHAT, '"ann"'], gives(1)],
  ['searchAllMessageByContentType', [CHAT, '101'], finds({ clientMsgID: 'm1' }, {}, {}, {})],
  ['updateMessageTimeAndStatus', [CHAT, 'local', 's1', 260, 3], NONE],
  ['updateMessageTimeAndStatus', [CHAT, 'm1', 's1', 260, 3], fails('updateMessageTimeAndStatus no record updated')],
  ['updateMessage', [CHAT, 'm1', json({ attachedInfo: "it's" })], NONE],
  ['updateMessage', [CHAT, 'm9', json({ status: 3 })], fails('updateMessage no record updated')],
  ['updateMessages', [CHAT, json([['m1', { attachedInfo: "it's" }]])], DONE],
  ['updateMessageBySeq', [CHAT, 2, json({ status: 4 })], NONE],
  ['updateMessageBySeq', [CHAT, 9, json({ status: 4 })], fails('updateMessageBySeq no record updated')],
  ['updateColumnsMessage', [CHAT, 'm9', json({ status: 4 })], fails('updateMessage no record updated')],
  ['updateMsgSenderFaceURLAndSenderNickname', [CHAT, 'ben', '/b.png', "Ben O'Hara"], DONE],
  ['getLatestActiveMessage', [CHAT, true], finds({ senderNickname: "Ben O'Hara", attachedInfo: "it's" }, {}, {})],
  ['deleteConversationMsgs', [CHAT, '["m3"]'], NONE],
  ['deleteMessagesUpTo', [CHAT, 1, 1], DONE],
  ['getMultipleMessage', [CHAT, '["m1","m2"]'], finds({ clientMsgID: 'm2' })],
  ['markDeleteConversationAllMessages', [CHAT], DONE],
  ['deleteServerMessages', [], DONE],
  ['deleteConversationAllMessages', [CHAT], DONE],
  ['deleteConversationAllMessages', ['si_nobody'], fails()],
  ['insertSendingMessage', [json({ conversationID: CHAT, clientMsgID: 'm1', ex: '' })], NONE],
  ['getAllSendingMessages', [], finds({ conversationID: CHAT, clientMsgID: 'm1', ex: '' })],
  ['deleteSendingMessage', [CHAT, 'm1'], NONE],
];

const conversation = (conversationID: string, latestMsgSendTime: number, more = {}) => ({
  conversationID,
  conversationType: 1,
  userID: conversationID.slice(3),
  showName: `Chat ${conversationID}`,
  recvMsgOpt: 0,
  unreadCount: 3,
  latestMsg: '{}',
  latestMsgSendTime,
  draftText: '',
  draftTextTime: 0,
  isPinned: false,
  ...more,
});
const old = conversation('si_old', 100, { isPinned: true });
const [recent, hidden] = [conversation('si_new', 200), conversation('si_hid', 0)];
const group = conversation('sg_1', 150, { conversationType: 3, recvMsgOpt: 2 });

const conversations: Call[] = [
  ['insertConversation', [json(old)], NONE],
  ['batchInsertConversationList', [json([recent, hidden, group])], NONE],
  ['batchInsertConversationList', ['null'], DONE],
  ['getAllConversationList', [], finds({ ...old, msgDestructTime: 604800, isMsgDestruct: false }, recent, group)],
  ['getConversationListSplit', [1, 1], finds(recent)],
  ['getAllConversationListToSync', [], finds(old, recent, hidden, group)],
  ['getAllConversations', [], finds(old, recent, hidden, group)],
  ['getHiddenConversationList', [], finds(hidden)],
  ['getConversation', ['si_old'], gives(old)],
  ['getConversation', ['si_x'], absent('no conversation with id si_x')],
  ['getMultipleConversation', ['["si_old","si_x"]'], finds(old)],
  ['getConversationByUserID', ['new'], gives(recent)],
  ['getConversationByUserID', ['x'], absent('no conversation with userID x')],
  ['conversationIfExists', ['si_old'], gives(true)],
  ['conversationIfExists', ['si_x'], gives(false)],
  ['getTotalUnreadMsgCount', [], gives(6)],
  ['updateColumnsConversation', ['si_old', json({ unreadCount: 1 })], NONE],
  ['updateColumnsConversation', ['si_old', { show_name: "O'Hara" }], NONE],
  ['updateColumnsConversation', ['si_x', '{"ex":""}'], fails('updateColumnsConversation no record updated')],
  ['decrConversationUnreadCount', ['si_old', 5], NONE],
  ['decrConversationUnreadCount', ['si_x', 1], fails()],
  ['incrConversationUnreadCount', ['si_old'], NONE],
  ['batchUpdateConversationList', [json([{ conversationID: 'si_new', ex: 'e' }])], DONE],
  ['setMultipleConversationRecvMsgOpt', ['["si_new"]', 2], DONE],
  [
    'getMultipleConversation',
    ['["si_old","si_new"]'],
    finds({ recvMsgOpt: 2 }, { showName: "O'Hara", unreadCount: 1 }),
  ],
  ['setConversationDraft', ['si_hid', 'later'], DONE],
  ['getHiddenConversationList', [], NONE],
  ['removeConversationDraft', ['si_hid', ''], DONE],
  ['unPinConversation', ['si_old', 0], DONE],
  ['findAllUnreadConversationConversationID', [], finds('si_old', 'si_new', 'si_hid', 'sg_1')],
  ['getAllSingleConversationIDList', [], finds('si_old', 'si_new', 'si_hid')],
  ['getAllConversationIDList', [], finds('si_old', 'si_new', 'si_hid', 'sg_1')],
  ['searchConversations', ["o'h"], finds({ conversationID: 'si_old', isPinned: false })],
  ['searchConversations', ['%'], NONE],
  ['clearConversation', ['si_old'], DONE],
  ['resetConversation', ['si_new'], DONE],
  ['getMultipleConversation', ['["si_old","si_new"]'], finds({ latestMsgSendTime: 0 }, { latestMsgSendTime: 100 })],
  ['clearAllConversation', [], DONE],
  ['resetAllConversation', [], DONE],
  ['getAllConversationList', [], NONE],
  ['deleteConversation', ['si_old'], DONE],
  ['deleteAllConversation', [], DONE],
];

const upload = { partHash: 'h1', uploadID: 'u1', uploadInfo: '{}', expireTime: 9, createTime: 1 };

const uploads: Call[] = [
  ['insertUpload', [json(upload)], NONE],
  ['updateUpload', [json({ partHash: 'h1', uploadInfo: '[]' })], NONE],
  ['getUpload', ['h1'], gives({ ...upload, uploadInfo: '[]' })],
  ['deleteUpload', ['h1'], NONE],
  ['getUpload', ['h1'], fails('no upload with partHash = h1')],
];

const black = { ownerUserID: 'ann', userID: 'eve', nickname: 'Eve', faceURL: '/e.png', createTime: 1 };
const storedBlack = { ownerUserID: 'ann', blockUserId: 'eve' };
const friend = (userID: string, nickname: string, createTime: number) => ({
  ownerUserID: 'ann',
  userID,
  nickname,
  remark: `${nickname} from work`,
  createTime,
  isPinned: false,
});
const [ben, cho, dan] = [friend('ben', 'Ben', 1), friend('cho', 'Cho', 2), friend('dan', '100%', 3)];
const friendRequest = { fromUserID: 'ben', toUserID: 'ann', reqMsg: 'hi', handleResult: 0, createTime: 1 };

const relations: Call[] = [
  ['insertBlack', [json(black)], DONE],
  ['insertBlack', [json(black)], fails()],
  ['getBlackList', [], finds(black)],
  ['getBlackListUserID', [], finds({ blockUserId: 'eve' })],
  ['updateBlack', [json({ ownerUserID: 'ann', blockUserId: 'eve', ex: 'x' })], DONE],
  ['getBlackInfoByBlockUserID', ['eve', 'ann'], finds({ ...storedBlack, ex: 'x' })],
  ['getBlackInfoList', ['["eve"]'], finds(storedBlack)],
  ['deleteBlack', ['eve', 'ann'], DONE],
  ['insertFriendRequest', [json(friendRequest)], DONE],
  ['updateFriendRequest', [json({ ...friendRequest, handleResult: 1 })], DONE],
  ['getRecvFriendApplication', ['ann'], finds({ ...friendRequest, handleResult: 1 })],
  ['getSendFriendApplication', ['ann'], NONE],
  ['getFriendApplicationByBothID', ['ben', 'ann'], finds({ reqMsg: 'hi' })],
  ['getBothFriendReq', ['ann', 'ben'], finds({ reqMsg: 'hi' })],
  ['deleteFriendRequestBothUserID', ['ben', 'ann'], DONE],
  ['insertFriend', [json(cho)], DONE],
  ['batchInsertFriend', [json([ben, dan])], DONE],
  ['batchInsertFriend', [json([friend('fay', 'Fay', 4), ben])], fails()],
  ['getFriendInfoByFriendUserID', ['fay', 'ann'], gives({ nickname: 'Fay' })],
  ['deleteFriend', ['fay', 'ann'], DONE],
  ['getFriendInfoByFriendUserID', ['fay', 'ann'], absent('no friend with id fay')],
  ['getAllFriendList', ['ann'], finds(ben, cho, dan)],
  ['getPageFriendList', [1, 9, 'ann'], finds(ben, cho)],
  ['getFriendInfoList', ['["dan"]'], finds(dan)],
  ['searchFriendList', ['c', true, true, false], finds(cho)],
  ['searchFriendList', ['%', false, true, false], finds(dan)],
  ['searchFriendList', ['c', false, false, false], fails()],
  ['updateFriend', [json({ ...ben, nickname: "O'Ben" })], DONE],
  ['updateColumnsFriend', ['["ben","cho"]', json({ isPinned: true })], DONE],
  ['getFriendInfoList', ['["ben"]'], finds({ nickname: "O'Ben", isPinned: true })],
  ['getFriendListCount', [], gives(3)],
  ['deleteAllFriend', [], DONE],
  ['getFriendListCount', [], gives(0)],
];

const club = { groupID: 'g1', groupName: 'Club', memberCount: 2, groupType: 2, createTime: 1, displayIsRead: true };
const team = { ...club, groupID: 'g2', groupName: 'Team_1', groupType: 0, createTime: 2 };
const superGroup = { groupID: 's1', groupName: 'Hall' };
const joinRequest = {
  groupID: 'g1',
  userID: 'cho',
  groupFaceURL: '/g.png',
  userFaceURL: '/c.png',
  handledMsg: '',
  handledTime: 0,
  createTime: 1,
};
const groupRequests = (kind: string, list: string): Call[] => [
  [`insert${kind}`, [json(joinRequest)], DONE],
  [`update${kind}`, [json({ ...joinRequest, handledMsg: 'welcome' })], DONE],
  [list, [], finds({ ...joinRequest, handledMsg: 'welcome' })],
  [`delete${kind}`, ['g1', 'cho'], DONE],
  [list, [], NONE],
];

const groups: Call[] = [
  ['insertGroup', [json(club)], DONE],
  ['batchInsertGroup', [json([team])], DONE],
  ['getJoinedGroupList', [], finds(club, team)],
  ['getGroupInfoByGroupID', ['g1'], gives(club)],
  ['getGroupInfoByGroupID', ['g9'], absent('no group with id g9')],
  ['getAllGroupInfoByGroupIDOrGroupName', ['_', true, true], finds(team)],
  ['getAllGroupInfoByGroupIDOrGroupName', ['_', false, false], fails()],
  ['updateGroup', ['g1', json({ groupName: 'Chess club' })], DONE],
  ['subtractMemberCount', ['g1'], DONE],
  ['addMemberCount', ['g2'], DONE],
  ['getGroups', ['["g1","g2"]'], finds({ groupName: 'Chess club', memberCount: 1 }, { memberCount: 3 })],
  ['getJoinedWorkingGroupIDList', [], finds('g1')],
  ['getJoinedWorkingGroupList', [], finds({ groupID: 'g1' })],
  ['deleteGroup', ['g1'], DONE],
  ['deleteAllGroup', [], DONE],
  ['insertSuperGroup', [json(superGroup)], NONE],
  ['updateSuperGroup', ['s1', json({ ex: 'x' })], NONE],
  ['updateSuperGroup', ['s9', json({ ex: 'x' })], fails('updateSuperGroup no record updated')],
  ['getJoinedSuperGroupList', [], finds({ groupID: 's1', name: 'Hall', ex: 'x' })],
  ['getJoinedSuperGroupIDList', [], finds('s1')],
  ['getSuperGroupInfoByGroupID', ['s1'], gives({ name: 'Hall' })],
  ['deleteSuperGroup', ['s1'], NONE],
  ['getSuperGroupInfoByGroupID', ['s1'], absent('no super group with id s1')],
  ...groupRequests('GroupRequest', 'getSendGroupApplication'),
  ...groupRequests('AdminGroupRequest', 'getAdminGroupApplication'),
];

const member = (userID: string, roleLevel: number, joinTime: number) => ({
  groupID: 'g1',
  userID,
  nickname: `${userID} of g1`,
  faceURL: `/${userID}.png`,
  roleLevel,
  joinTime,
  muteEndTime: 0,
});
const [owner, admin] = [member('ann', 100, 3), member('ben', 60, 2)];
const [first, second] = [member('cho', 20, 1), member('dan', 20, 4)];

const members: Call[] = [
  ['insertGroupMember', [json(second)], DONE],
  ['batchInsertGroupMember', [json([owner, admin, first])], DONE],
  ['batchInsertGroupMember', ['null'], DONE],
  ['getGroupMemberInfoByGroupIDUserID', ['g1', 'ann'], gives(owner)],
  ['getGroupMemberInfoByGroupIDUserID', ['g1', 'eve'], gives({})],
  ['getAllGroupMemberList', [], finds(second, owner, admin, first)],
  ['getAllGroupMemberUserIDList', [], finds({ userID: 'ann' }, {}, {}, {})],
  ['getGroupMemberCount', ['g1'], gives(4)],
  ['getGroupSomeMemberInfo', ['g1', '["cho"]'], finds(first)],
  ['getGroupAdminID', ['g1'], finds('ben')],
  ['getGroupMemberListByGroupID', ['g2'], NONE],
  ['getGroupMemberListSplit', ['g1', 0, 1, 2, ''], finds(admin, first)],
  ['getGroupMemberListSplit', ['g1', 1, 0, 9, ''], finds(owner)],
  ['getGroupMemberListSplit', ['g1', 3, 0, 9, ''], finds(first, second)],
  ['getGroupMemberListSplit', ['g1', 4, 0, 9, ''], finds(admin, first, second)],
  ['getGroupMemberListSplit', ['g1', 6, 0, 9, 'dan'], finds(owner, admin, first)],
  ['getGroupMemberOwnerAndAdmin', ['g1'], finds(owner, admin)],
  ['getGroupMemberOwner', ['g1'], gives(owner)],
  ['getGroupMemberListSplitByJoinTimeFilter', ['g1', 0, 9, 2, undefined, '["ann"]'], finds(second, admin)],
  ['getGroupOwnerAndAdminByGroupID', ['g1'], finds(owner, admin)],
  ['getGroupMemberUIDListByGroupID', ['g1'], finds('ann', 'ben', 'cho', 'dan')],
  ['getGroupMemberAllGroupIDs', [], finds('g1')],
  ['searchGroupMembers', ['AN', 'g1', true, true, 0, 9], finds(second, owner)],
  ['searchGroupMembers', ['', '', false, false, 3, 9], finds(first)],
  ['getUserJoinedGroupIDs', ['ann'], finds('g1')],
  ['getGroupMemberListByUserIDs', ['g1', 5, '["cho","ben","ann"]'], finds(owner, admin)],
  ['updateGroupMember', [json({ ...admin, faceURL: '/new.png' })], DONE],
  ['updateGroupMemberField', ['g1', 'ben', json({ roleLevel: 20 })], DONE],
  ['getGroupSomeMemberInfo', ['g1', '["ben"]'], finds({ faceURL: '/new.png', roleLevel: 20 })],
  ['deleteGroupMember', ['g1', 'ben'], DONE],
  ['deleteGroupAllMembers', ['g1'], DONE],
];

const user = { userID: 'ann', nickname: 'Ann', faceURL: '/a.png', addFriendPermission: 1 };
const sync = { tableName: 'friends', entityID: 'ann', versionID: 'v1', version: 4, createTime: 1, uidList: ["o'b"] };
const unread = (clientMsgID: string, sendTime: number) => ({ conversationID: CHAT, clientMsgID, sendTime, ex: '' });

const rest: Call[] = [
  ['getLoginUser', ['ann'], absent('no login user with id ann')],
  ['updateLoginUser', [json(user)], fails('updateLoginUser no record updated')],
  ['insertLoginUser', [json(user)], NONE],
  ['updateLoginUser', [json({ userID: 'ann', nickname: 'Anna' })], NONE],
  ['getLoginUser', ['ann'], gives({ ...user, nickname: 'Anna' })],
  [
    'setStrangerInfo',
    [
      json([
        { userID: 'eve', nickname: 'Eve' },
        { userID: 'bad', nickname: {} },
      ]),
    ],
    DONE,
  ],
  ['setStrangerInfo', [json([{ userID: 'eve', nickname: 'Eva' }])], DONE],
  ['setStrangerInfo', ['no list'], fails()],
  ['getStrangerInfo', ['["eve","bad"]'], finds({ userID: 'eve', nickname: 'Eva' })],
  ['getAppSDKVersion', [], absent('no app version with database')],
  ['setAppSDKVersion', [json({ version: '1', installed: false })], DONE],
  ['setAppSDKVersion', [json({ version: '2', installed: true })], DONE],
  ['getAppSDKVersion', [], gives({ version: '2', installed: true })],
  ['getVersionSync', ['friends', 'ann'], absent('no sync version with tableName friends, entityID ann')],
  ['setVersionSync', [json({ ...sync, version: 3, table: 'x' })], DONE],
  ['setVersionSync', [json(sync)], DONE],
  ['getVersionSync', ['friends', 'ann'], gives(sync)],
  ['deleteVersionSync', ['friends', 'ann'], DONE],
  ['batchInsertConversationUnreadMessageList', [json([unread('m1', 1), unread('m2', 2)])], gives({})],
  ['deleteConversationUnreadMessageList', [CHAT, 1], gives(1)],
  ['batchInsertTempCacheMessageList', [json([m1])], gives({})],
  ['InsertTempCacheMessage', [json(m1)], fails()],
  ['batchInsertNotificationSeq', [json([{ conversationID: 'n_1', seq: 5 }])], DONE],
  ['setNotificationSeq', ['n_1', 6], gives({})],
  ['setNotificationSeq', ['n_2', 1], gives({})],
  ['getNotificationAllSeqs', [], finds({ conversationID: 'n_1', seq: 6 }, { conversationID: 'n_2', seq: 1 })],
  ['setCompleteHistories', [json([{ conversationID: CHAT, firstSeq: 5, lastSeq: 9 }])], DONE],
  ['setCompleteHistories', [json([{ conversationID: CHAT, firstSeq: 1, lastSeq: 9 }])], DONE],
  ['getCompleteHistories', [], finds({ conversationID: CHAT, firstSeq: 1, lastSeq: 9 })],
];

export const METHOD_CALLS: Call[] = [
  ...messages,
  ...conversations,
  ...uploads,
  ...relations,
  ...groups,
  ...members,
  ...rest,
];
