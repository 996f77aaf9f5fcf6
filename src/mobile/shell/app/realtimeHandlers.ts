import { onCallSignalMessages } from '@/call/callHost';
import { IMSDK } from '@/im/imsdk';
import type { SdkEvent, SdkEventHandler, SdkEventName } from '@/im/sdkEvents';
import { type RealtimeHandlerName, SDK_EVENT_OWNERS } from '@/im/session/sdkEventOwners';
import type { ImGroupMember } from '@/im/types';
import { patchLoadedMember, reloadMembersIfLoaded } from '@/store/useGroupMembersStore';
import { setUserPlatforms } from '@/store/useUserStatusStore';

type Handler<Data> = (event: SdkEvent<Data>) => void;

const onGroupMembersRealtime: Handler<ImGroupMember> = ({ data }) => reloadMembersIfLoaded(data.groupID);
const onGroupMemberInfoRealtime: Handler<ImGroupMember> = ({ data }) => patchLoadedMember(data);
const onUserStatusRealtime: Handler<{ userID: string; platformIDs?: number[] }> = ({ data }) =>
  setUserPlatforms(data.userID, data.platformIDs);

const handlers = {
  onCallSignalsRealtime: onCallSignalMessages,
  onGroupMembersRealtime,
  onGroupMemberInfoRealtime,
  onUserStatusRealtime,
} satisfies Record<RealtimeHandlerName, Handler<never>>;

let unregister: (() => void) | null = null;

/** Connects what follows the IM core's events beside the stores; gives the function that disconnects it. */
export function registerRealtimeHandlers(): () => void {
  if (unregister) return unregister;
  const registered = SDK_EVENT_OWNERS.flatMap((row) =>
    row.owner === 'realtime'
      ? [{ event: row.event, handler: handlers[row.handler] as SdkEventHandler<SdkEventName> }]
      : [],
  );
  for (const { event, handler } of registered) IMSDK.on(event, handler);
  unregister = () => {
    for (const { event, handler } of registered) IMSDK.off(event, handler);
    unregister = null;
  };
  return unregister;
}
