import { checkImTokenValidity } from '@/api/deviceApi';
import { terminateSession } from '@/api/sessionPolicy';
import { serverNow } from '@/base/serverClock';
import { diagLog } from '@/diagnostics/diagLog';
import { endPreventiveRestoreUi } from '@/diagnostics/preventiveRestore';
import { markCheckpoint } from '@/diagnostics/watchdog';
import { emitDraftEvent } from '@/im/appEvents';
import { IMSDK } from '@/im/imsdk';
import type { InputStatus, ReadReceipt, SdkEventData, SdkEventHandler, SdkEventName } from '@/im/sdkEvents';
import {
  type ImFriendApplication,
  type ImGroup,
  type ImGroupApplication,
  type ImMessage,
  REVOKED_TYPE,
} from '@/im/types';
import { dropDeletedStoredMessage, updateStoredMessage } from '@/messages/useMessageStore';
import { updateUnreadBadge } from '@/notifications/badges';
import { updateConversationNotification } from '@/notifications/conversationNotifications';
import { reconcileDraftsOnColdStart } from '@/store/draftSync';
import { clearRecentlyJoinedGroup, markGroupArrived, markRecentlyJoinedGroup } from '@/store/groupJoinMarks';
import { refreshGroupMemberNames, updateGroupMemberName } from '@/store/groupMemberNames';
import { noteBlockedFriend } from '@/store/useBlockedFriendsStore';
import { useConnectionStore } from '@/store/useConnectionStore';
import { useContactStore } from '@/store/useContactStore';
import { useConversationStore } from '@/store/useConversationStore';
import { cacheGroup } from '@/store/useEntityStore';
import { type GroupEnd, useMembershipStore } from '@/store/useMembershipStore';
import { ensurePeople, patchPerson, refreshPerson } from '@/store/usePeopleStore';
import { useTypingStore } from '@/store/useTypingStore';
import { useUserStatusStore } from '@/store/useUserStatusStore';
import { selfUserID, useUserStore } from '@/store/useUserStore';
import { flushBackgroundStatus } from './backgroundStatus';
import { handleBusinessSignal } from './businessSignals';
import { onConversationsChanged, onNewConversations } from './conversationEvents';
import { conversationIdOf, handleIncomingMessage } from './incomingMessages';
import { onKeepaliveConnected } from './keepalive';
import { createImTokenWatchdog, handleKick } from './kickRecovery';
import { onPresenceConnected } from './presenceFocus';
import { isSilenced } from './sdkGate';
import { isStorageFull } from './storageFull';

const SESSION_OVER = 705;

const connection = () => useConnectionStore.getState();
const contacts = () => useContactStore.getState();
const conversations = () => useConversationStore.getState();
const isSelf = (userID: string) => userID === selfUserID();

const endExpiredSession = () => terminateSession('tokenExpired');

/** Why there is no connection. While that stays the same, the core's next attempts write no lines into the log. */
let lastFailure = '';

const tokenWatchdog = createImTokenWatchdog({
  check: checkImTokenValidity,
  isDone: () => connection().state === 'sessionInvalid',
  onInvalid: () => {
    diagLog('connect watchdog: IM token rejected by server → session invalid', 'warn');
    endExpiredSession();
  },
});

/** The user has left the group, was removed from it or it was dissolved. */
function forgetGroup(groupID: string, end: GroupEnd): void {
  useMembershipStore.getState().endMembership(groupID, end);
  clearRecentlyJoinedGroup(groupID);
}

function endGroup(group: ImGroup, end: GroupEnd): void {
  forgetGroup(group.groupID, end);
  // open pages go on showing it as it was in the end; what is announced is for members
  cacheGroup({ ...group, notification: '' });
  contacts().updateGroup(group, true);
}

function reloadContacts(): void {
  void contacts().getFriendListByReq();
  void contacts().getGroupListByReq();
  void contacts().getBlackListByReq();
  // Requests that came while the app was away raise no event.
  void contacts().reloadFriendApplications();
  void contacts().reloadGroupApplications();
}

function onNewMessages(messages: ImMessage[]): void {
  // After the sync the lists and the open chat read what has come meanwhile.
  if (connection().state === 'syncing') return;
  messages.forEach(handleIncomingMessage);
  window.dispatchEvent(new Event('vrelmoot:message-activity'));
  window.dispatchEvent(new Event('vrelmoot:first-message'));
}

function onMessageDeleted(message: ImMessage): void {
  if (typeof message.clientMsgID === 'string') dropDeletedStoredMessage(message.clientMsgID);
  const conversationID = conversationIdOf(message);
  if (conversationID) void updateConversationNotification(conversationID);
}

function onReadReceipts(data: ReadReceipt | ReadReceipt[]): void {
  for (const { msgIDList = [], readTime = serverNow() } of [data].flat()) {
    for (const clientMsgID of msgIDList) {
      updateStoredMessage({ clientMsgID, isRead: true, attachedInfoElem: { hasReadTime: readTime } });
    }
  }
}

function onInputStatus({ conversationID, userID, platformIDs }: InputStatus): void {
  if (!conversationID || !userID || isSelf(userID)) return;
  const isTyping = Array.isArray(platformIDs) && platformIDs.length > 0;
  diagLog(`typing recv input-status ${userID} typing=${isTyping}`);
  const { signalTyping, clearTyping } = useTypingStore.getState();
  if (isTyping) signalTyping(conversationID);
  else clearTyping(conversationID);
}

function onFriendApplication(application: ImFriendApplication): void {
  if (isSelf(application.toUserID)) contacts().updateRecvFriendApplication(application);
  else contacts().updateSendFriendApplication(application);
}

function onGroupApplication(application: ImGroupApplication): void {
  if (isSelf(application.userID)) contacts().updateSendGroupApplication(application);
  else contacts().updateRecvGroupApplication(application);
}

async function onUnblocked(userID: string): Promise<void> {
  // Who was a friend before the block is one again.
  const friends = await IMSDK.getSpecifiedFriendsInfo({ friendUserIDList: [userID] }).catch(() => null);
  const friend = friends?.data[0];
  if (friend) contacts().pushNewFriend(friend);
}

type DataHandlers = { [Name in SdkEventName]?: (data: SdkEventData[Name]) => void };

/** What the stores do with each event, in the order of registration. */
export const dataLayerHandlers = {
  OnSelfInfoUpdated: (user) => {
    const { nickname, faceURL } = user;
    useUserStore.getState().updateSelfInfo(user);
    patchPerson(user.userID, { nickname, faceURL });
    // The event carries the name and the picture only: the switches and the words of the profile are asked for.
    ensurePeople([user.userID]);
  },
  OnConnecting: () => {
    markCheckpoint('connect:connecting');
    connection().onConnecting();
    // Until it is back another device may turn off the sound: the next sync asks, however fresh the record is.
    if (useConnectionStore.getState().firstSyncSettled) patchPerson(selfUserID(), {});
    if (!lastFailure) diagLog('sdk connecting');
  },
  OnConnectSuccess: () => {
    tokenWatchdog.onSuccess();
    lastFailure = '';
    markCheckpoint('connect:success');
    connection().onConnectSuccess();
    diagLog('sdk connect success');
    void flushBackgroundStatus();
    onKeepaliveConnected();
    onPresenceConnected();
    void useUserStatusStore.getState().resyncUserStatusSubscription();
  },
  OnKickedOffline: handleKick,
  OnUserTokenExpired: endExpiredSession,
  OnUserTokenInvalid: endExpiredSession,
  OnSyncServerStart: (isFull) => {
    markCheckpoint('sync:start');
    connection().onSyncStart(isFull);
    diagLog(`sdk sync start (reinstall=${isFull})`);
  },
  OnSyncServerProgress: (progress) => connection().onSyncProgress(progress),
  OnSyncServerFinish: () => {
    if (isSilenced()) return;
    markCheckpoint('sync:finish');
    connection().onSyncFinish();
    diagLog('sdk sync finish');
    endPreventiveRestoreUi('sync finish');
    reloadContacts();
    void useUserStore.getState().getSelfInfoByReq();
    void conversations().getConversationListByReq();
    void reconcileDraftsOnColdStart();
  },
  OnSyncServerFailed: () => {
    markCheckpoint('sync:failed');
    diagLog('sdk sync failed', 'error');
    endPreventiveRestoreUi('sync failed');
    // Offline too the core knows what it has stored.
    reloadContacts();
    void conversations().reloadAfterSyncFailed();
  },
  OnRecvNewMessages: onNewMessages,
  OnNewRecvMessageRevoked: (revoke) =>
    updateStoredMessage({
      clientMsgID: revoke.clientMsgID,
      contentType: REVOKED_TYPE,
      notificationElem: { detail: JSON.stringify(revoke) },
    }),
  OnMsgDeleted: onMessageDeleted,
  OnMessagesEdited: (messages) => {
    for (const message of messages) {
      const { clientMsgID, textElem, ex } = message;
      updateStoredMessage({ clientMsgID, textElem, ex });
      emitDraftEvent('REFRESH_PINNED', { conversationID: conversationIdOf(message), messageID: clientMsgID });
    }
  },
  OnRecvC2CReadReceipt: onReadReceipts,
  OnRecvGroupReadReceipt: onReadReceipts,
  OnConversationChanged: onConversationsChanged,
  OnNewConversation: onNewConversations,
  OnTotalUnreadMessageCountChanged: updateUnreadBadge,
  OnFriendInfoChanged: (friend) => {
    const { userID, nickname, faceURL } = friend;
    // First, or the old name would be laid over the new one.
    patchPerson(userID, { nickname, faceURL });
    contacts().updateFriend(friend);
    noteBlockedFriend(userID, friend);
    ensurePeople([userID]);
  },
  OnFriendAdded: (friend) => contacts().pushNewFriend(friend),
  OnFriendDeleted: (friend) => {
    contacts().updateFriend(friend, true);
    noteBlockedFriend(friend.userID, null);
    // perhaps because the account is gone
    void refreshPerson(friend.userID);
  },
  OnBlackAdded: (user) => contacts().pushNewBlack(user),
  OnBlackDeleted: (user) => {
    if (isSilenced()) return;
    contacts().updateBlack(user, true);
    void onUnblocked(user.userID);
  },
  OnJoinedGroupAdded: (group) => {
    const { groupID } = group;
    markRecentlyJoinedGroup(groupID);
    markGroupArrived(groupID);
    contacts().pushNewGroup(group);
    // who comes back has missed what changed meanwhile
    refreshGroupMemberNames(groupID);
  },
  OnJoinedGroupDeleted: (group) => endGroup(group, 'left'),
  OnGroupDismissed: (group) => endGroup(group, 'dismissed'),
  OnGroupInfoChanged: (group) => {
    markGroupArrived(group.groupID);
    contacts().updateGroup(group);
  },
  OnGroupMemberAdded: (member) => {
    updateGroupMemberName(member);
    useMembershipStore.getState().setMember(member);
  },
  OnGroupMemberDeleted: (member) => {
    // the nickname was one for this group
    updateGroupMemberName({ ...member, nickname: '' });
    if (isSelf(member.userID)) forgetGroup(member.groupID, 'left');
  },
  OnGroupMemberInfoChanged: (member) => useMembershipStore.getState().setMember(member),
  OnFriendApplicationAdded: onFriendApplication,
  OnFriendApplicationAccepted: onFriendApplication,
  OnFriendApplicationRejected: onFriendApplication,
  OnGroupApplicationAdded: onGroupApplication,
  OnGroupApplicationAccepted: onGroupApplication,
  OnGroupApplicationRejected: onGroupApplication,
  OnUserStatusChanged: ({ userID, status }) => useUserStatusStore.getState().setUserStatus(userID, status),
  OnConversationUserInputStatusChanged: onInputStatus,
  OnRecvCustomBusinessMessage: handleBusinessSignal,
} satisfies DataHandlers;

const onConnectFailed: SdkEventHandler<'OnConnectFailed'> = ({ errCode, errMsg }) => {
  markCheckpoint(`connect:failed(${errCode})`);
  const failure = `${errCode} ${errMsg}`;
  if (failure !== lastFailure) diagLog(`sdk connect failed: ${failure}`, 'error');
  lastFailure = failure;
  if (errCode === SESSION_OVER) {
    endExpiredSession();
    return;
  }
  connection().onConnectFailed();
  void tokenWatchdog.onFailed();
};

/** Once per page: the page reloads when a session has ended. */
export function attachDataLayerHandlers(): void {
  connection().reset();
  IMSDK.on('OnConnectFailed', onConnectFailed);
  IMSDK.on('OnSyncServerFailed', (failure) => connection().onSyncFailed(isStorageFull(failure)));
  for (const [event, handle] of Object.entries(dataLayerHandlers) as [SdkEventName, (data: never) => void][]) {
    IMSDK.on(event, ({ data }) => handle(data as never));
  }
}
