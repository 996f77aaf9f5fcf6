/*
 * Translates callbacks of the phone's core into the SDK events that the app listens to.
 * `mapNativeImEvent` keeps no state: it turns one callback, a name `m` with positional arguments
 * `a`, into zero, one or two pairs of event name and payload. `attachNativeImEvents` subscribes to
 * the plugin and hands those pairs to the given sink. The end of a session takes a slower path:
 * its listener only notes the reason, and `replayNativeSessionEnd` raises the event later through
 * the stored sink, so attaching must come first.
 */
import { VrelImSdk } from '@/base/plugins';
import { fieldsOf } from '@/base/records';
import { bootMark } from '@/mobile/perf/bootMark';
import { normalizeBlockUsers, toText } from './bridgeArgs';
import { parseJsonLoose } from './nativeInvoke';
import type { SdkEvent } from './sdkEvents';

type EventSink = (event: string, payload: SdkEvent) => void;

/**
 * Consulted by the default branch of `mapNativeImEvent` alone: a callback with a `case` of its
 * own, such as `onMsgDeleted`, passes without being listed. The lines are joined with a space
 * before the split, so the last name of one line does not run into the first of the next.
 */
const SDK_EVENT_KEYS = new Set(
  [
    'Login OnConnectFailed OnConnectSuccess OnConnecting OnKickedOffline OnSelfInfoUpdated OnUserTokenExpired',
    'OnUserTokenInvalid OnProgress OnRecvNewMessage OnRecvNewMessages OnRecvOnlineOnlyMessage OnRecvOfflineNewMessage',
    'OnRecvOnlineOnlyMessages OnRecvOfflineNewMessages OnRecvMessageRevoked OnNewRecvMessageRevoked',
    'OnRecvC2CReadReceipt OnRecvGroupReadReceipt OnConversationChanged OnNewConversation',
    'OnConversationUserInputStatusChanged OnSyncServerFailed OnSyncServerFinish OnSyncServerProgress OnSyncServerStart',
    'OnTotalUnreadMessageCountChanged OnBlackAdded OnBlackDeleted OnFriendApplicationAccepted OnFriendApplicationAdded',
    'OnFriendApplicationDeleted OnFriendApplicationRejected OnFriendInfoChanged OnFriendAdded OnFriendDeleted',
    'OnJoinedGroupAdded OnJoinedGroupDeleted OnGroupDismissed OnGroupMemberAdded OnGroupMemberDeleted',
    'OnGroupApplicationAdded OnGroupApplicationDeleted OnGroupInfoChanged OnGroupMemberInfoChanged',
    'OnGroupApplicationAccepted OnGroupApplicationRejected UploadComplete OnRecvCustomBusinessMessage',
    'OnUserStatusChanged OnUploadLogsProgress OnReceiveNewInvitation OnInviteeAccepted OnInviteeRejected',
    'OnInvitationCancelled OnHangUp OnInvitationTimeout OnInviteeAcceptedByOtherDevice',
    'OnInviteeRejectedByOtherDevice OnStreamChange OnRoomParticipantConnected OnRoomParticipantDisconnected',
    'OnReceiveCustomSignal UnUsedEvent',
  ]
    .join(' ')
    .split(' '),
);

/** Steps of an upload that the app does not show. */
const DROPPED = new Set([
  'open',
  'partSize',
  'hashPartProgress',
  'hashPartComplete',
  'uploadID',
  'uploadPartComplete',
  'complete',
]);

type MappedEvent = [event: string, payload: SdkEvent];

/**
 * `failure` is spread last and so replaces the defaults. A failure given with `errMsg` alone keeps
 * `errCode` 0.
 */
const payloadOf = (data?: unknown, failure: Partial<SdkEvent> = {}): SdkEvent => ({
  errCode: 0,
  errMsg: '',
  data,
  operationID: '',
  ...failure,
});

/** The SDK events that a callback of the phone's core stands for. */
export function mapNativeImEvent(native: unknown): MappedEvent[] {
  const { m, a } = fieldsOf(native);
  const name = toText(m);
  const args: unknown[] = Array.isArray(a) ? a : [];
  // Only the first argument is decoded. Cases that need the raw value or further positions read
  // `args` themselves.
  const first = parseJsonLoose(args[0]);
  switch (name) {
    case 'onConnectFailed':
      return [['OnConnectFailed', payloadOf(undefined, { errCode: Number(args[0]), errMsg: toText(args[1]) })]];
    case 'onUserTokenInvalid':
      return [['OnUserTokenInvalid', payloadOf(undefined, { errMsg: toText(args[0]) })]];
    case 'onProgress':
      return [['OnProgress', payloadOf({ clientMsgID: args[0], progress: args[1] })]];
    // One message is raised twice, alone and as a list of one, so handlers of either form receive
    // it. A callback that already carries a list goes through the default branch and raises the
    // list event only.
    case 'onRecvNewMessage':
      return [
        ['OnRecvNewMessage', payloadOf(first)],
        ['OnRecvNewMessages', payloadOf([first])],
      ];
    case 'onRecvOfflineNewMessage':
      return [
        ['onRecvOfflineNewMessage', payloadOf(first)],
        ['onRecvOfflineNewMessages', payloadOf([first])],
      ];
    case 'onMsgDeleted':
      return [['OnMsgDeleted', payloadOf(first)]];
    case 'onBlackAdded':
    case 'onBlackDeleted':
      // `normalizeBlockUsers` works on lists, so the single record is wrapped for it and taken out
      // again. `onBlackAdded` becomes `OnBlackAdded`.
      return [[`O${name.slice(1)}`, payloadOf((normalizeBlockUsers([first]) as unknown[])[0])]];
    // The default branch would pass on the first argument only; here all four positions become
    // named fields.
    case 'uploadComplete': {
      const [uuid, fileSize, streamSize, storageSize] = args;
      return [['UploadComplete', payloadOf({ fileSize, streamSize, storageSize, uuid })]];
    }
    // Needs its own case because the event name gains an `On`: capitalised alone it would be
    // `UploadLogsProgress`, which is not in `SDK_EVENT_KEYS`, and the callback would be dropped.
    case 'uploadLogsProgress': {
      const [operationID, current, size] = args;
      return [['OnUploadLogsProgress', payloadOf({ operationID, current, size })]];
    }
    default: {
      // `onNewConversation` becomes `OnNewConversation` and is found in the set. A callback
      // without a name gives an empty key, which is not in the set, and so raises nothing.
      const key = name.charAt(0).toUpperCase() + name.slice(1);
      if (DROPPED.has(name) || !SDK_EVENT_KEYS.has(key)) return [];
      // The offline events are the only ones whose names begin with a small letter.
      const event = key.startsWith('OnRecvOfflineNewMessage') ? `o${key.slice(1)}` : key;
      return [[event, payloadOf(args.length > 0 ? first : undefined)]];
    }
  }
}

/**
 * Stays null until `attachNativeImEvents` runs; until then a noted session end is kept, not lost.
 */
let sink: EventSink | null = null;
/** Why the phone's core ended the session while this page was not running. */
let pendingSessionEnd = '';

/**
 * Both listeners are registered before `attach()`, so that whatever the shell delivers on
 * attaching finds them in place. An error is logged and swallowed: the promise resolves all the
 * same, and only the boot mark tells success.
 */
export async function attachNativeImEvents(emit: EventSink): Promise<void> {
  sink = emit;
  try {
    await VrelImSdk.addListener('sessionEnd', ({ reason }) => {
      pendingSessionEnd = reason || 'expired';
    });
    await VrelImSdk.addListener('im', (native) => {
      for (const [event, payload] of mapNativeImEvent(native)) emit(event, payload);
    });
    await VrelImSdk.attach();
    bootMark('sdk:native-attached');
  } catch (error) {
    console.error('[native-sdk] attach failed', error);
  }
}

/** Raises the event of a session that ended before anybody listened; true when there was one. */
export function replayNativeSessionEnd(): boolean {
  if (!pendingSessionEnd || !sink) return false;
  const reason = pendingSessionEnd;
  // Cleared before the sink runs, so a handler that calls this function again cannot raise the
  // same end twice.
  pendingSessionEnd = '';
  // Every reason other than `kicked`, the filled-in `expired` included, counts as an expired
  // token; the reason itself travels in `errMsg`.
  sink(reason === 'kicked' ? 'OnKickedOffline' : 'OnUserTokenExpired', payloadOf(undefined, { errMsg: reason }));
  return true;
}
