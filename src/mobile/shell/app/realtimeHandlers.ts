import { bumpDeviceTrustEpoch } from '@/auth/deviceTrust';
import { onCallSignalMessages } from '@/call/callHost';
import { IMSDK } from '@/im/imsdk';
import type { SdkEvent, SdkEventHandler, SdkEventName } from '@/im/sdkEvents';
import { isRevokeForThisDevice, parseSessionRevoked } from '@/im/session/businessSignals';
import { type RealtimeHandlerName, SDK_EVENT_OWNERS } from '@/im/session/sdkEventOwners';
import type { ImGroupMember } from '@/im/types';
import { patchLoadedMember, reloadMembersIfLoaded } from '@/store/useGroupMembersStore';
import { subscribeStatusSignals } from '@/store/useLightStatusStore';
import { setUserPlatforms } from '@/store/useUserStatusStore';

type Handler<Data> = (event: SdkEvent<Data>) => void;

const onGroupMembersRealtime: Handler<ImGroupMember> = ({ data }) => reloadMembersIfLoaded(data.groupID);
const onGroupMemberInfoRealtime: Handler<ImGroupMember> = ({ data }) => patchLoadedMember(data);
const onUserStatusRealtime: Handler<{ userID: string; platformIDs?: number[] }> = ({ data }) =>
  setUserPlatforms(data.userID, data.platformIDs);
/** Another device has left the account: an open list of devices shows it. */
const onDeviceRemovedRealtime: Handler<unknown> = ({ data }) => {
  const revoked = parseSessionRevoked(data);
  if (revoked?.reason === 'device_removed' && !isRevokeForThisDevice(revoked)) bumpDeviceTrustEpoch();
};

const handlers = {
  onCallSignalsRealtime: onCallSignalMessages,
  onGroupMembersRealtime,
  onGroupMemberInfoRealtime,
  onUserStatusRealtime,
  onDeviceRemovedRealtime,
} satisfies Record<RealtimeHandlerName, Handler<never>>;

let unregister: (() => void) | null = null;

/** Connects what follows the IM core's events beside the stores; gives the function that disconnects it. */
export function registerRealtimeHandlers(): () => void {
  if (unregister) return unregister;
  const registered = SDK_EVENT_OWNERS.flatMap((row) =>
    row.owner === 'realtime' && row.handler
      ? [{ event: row.event, handler: handlers[row.handler] as SdkEventHandler<SdkEventName> }]
      : [],
  );
  for (const { event, handler } of registered) IMSDK.on(event, handler);
  const stopStatusSignals = subscribeStatusSignals();
  unregister = () => {
    for (const { event, handler } of registered) IMSDK.off(event, handler);
    stopStatusSignals();
    unregister = null;
  };
  return unregister;
}
