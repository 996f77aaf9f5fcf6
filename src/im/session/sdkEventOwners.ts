/*
 * Routes each event of the IM core to the code that must take it, as a flat table of rows. A row
 * belongs either to the stores or to one named realtime consumer, and an event that both need has
 * one row for each, as OnGroupMemberAdded does. The two small builders keep the rows short and
 * typed. A test compares the store rows with the keys of dataLayerHandlers, so table and handlers
 * have to change together.
 */
import type { SdkEventName } from '@/im/sdkEvents';

/** Consumers beside the stores; the app's shell supplies them, in the order of this table. */
export type RealtimeHandlerName =
  'onCallSignalsRealtime' | 'onGroupMembersRealtime' | 'onGroupMemberInfoRealtime' | 'onUserStatusRealtime';

/**
 * The owner field tells the two shapes apart: a realtime row must name its handler, while a store
 * row needs none because its handler is found under the event's own name.
 */
type EventOwner =
  | { event: SdkEventName; owner: 'dataLayer' }
  | { event: SdkEventName; owner: 'realtime'; handler: RealtimeHandlerName };

/**
 * Use it once per event: a repeated store row makes the sorted lists in the test differ.
 */
const dataLayer = (event: SdkEventName): EventOwner => ({ event, owner: 'dataLayer' });
/**
 * Several events may share a handler: new and offline messages both go to onCallSignalsRealtime.
 */
const realtime = (event: SdkEventName, handler: RealtimeHandlerName): EventOwner => ({
  event,
  owner: 'realtime',
  handler,
});

/** Who takes care of each event of the IM core. */
export const SDK_EVENT_OWNERS: readonly EventOwner[] = [
  dataLayer('OnConnecting'),
  dataLayer('OnConnectFailed'),
  dataLayer('OnConnectSuccess'),
  dataLayer('OnKickedOffline'),
  dataLayer('OnUserTokenExpired'),
  dataLayer('OnUserTokenInvalid'),
  dataLayer('OnSyncServerStart'),
  dataLayer('OnSyncServerProgress'),
  dataLayer('OnSyncServerFinish'),
  dataLayer('OnSyncServerFailed'),
  dataLayer('OnSelfInfoUpdated'),
  dataLayer('OnRecvNewMessages'),
  realtime('OnRecvNewMessages', 'onCallSignalsRealtime'),
  realtime('onRecvOfflineNewMessages', 'onCallSignalsRealtime'),
  dataLayer('OnNewRecvMessageRevoked'),
  dataLayer('OnMsgDeleted'),
  dataLayer('OnMessagesEdited'),
  dataLayer('OnRecvC2CReadReceipt'),
  dataLayer('OnRecvGroupReadReceipt'),
  dataLayer('OnConversationChanged'),
  dataLayer('OnNewConversation'),
  dataLayer('OnTotalUnreadMessageCountChanged'),
  dataLayer('OnConversationUserInputStatusChanged'),
  dataLayer('OnFriendInfoChanged'),
  dataLayer('OnFriendAdded'),
  dataLayer('OnFriendDeleted'),
  dataLayer('OnBlackAdded'),
  dataLayer('OnBlackDeleted'),
  dataLayer('OnFriendApplicationAdded'),
  dataLayer('OnFriendApplicationAccepted'),
  dataLayer('OnFriendApplicationRejected'),
  dataLayer('OnJoinedGroupAdded'),
  dataLayer('OnJoinedGroupDeleted'),
  dataLayer('OnGroupDismissed'),
  dataLayer('OnGroupInfoChanged'),
  dataLayer('OnGroupMemberAdded'),
  dataLayer('OnGroupMemberDeleted'),
  dataLayer('OnGroupMemberInfoChanged'),
  dataLayer('OnGroupApplicationAdded'),
  realtime('OnGroupMemberAdded', 'onGroupMembersRealtime'),
  realtime('OnGroupMemberDeleted', 'onGroupMembersRealtime'),
  realtime('OnGroupMemberInfoChanged', 'onGroupMemberInfoRealtime'),
  dataLayer('OnGroupApplicationAccepted'),
  dataLayer('OnGroupApplicationRejected'),
  dataLayer('OnUserStatusChanged'),
  realtime('OnUserStatusChanged', 'onUserStatusRealtime'),
  dataLayer('OnRecvCustomBusinessMessage'),
];
