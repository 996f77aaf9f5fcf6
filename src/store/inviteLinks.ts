import { businessApi } from '@/api/client';
import { diagLog } from '@/diagnostics/diagLog';
import { markRecentlyJoinedGroup, waitForGroupArrival } from './groupJoinMarks';
import { runGroupOperation } from './runGroupOperation';
import { useContactStore } from './useContactStore';

interface GroupInviteLink {
  token: string;
  enabled: boolean;
}

interface GroupInvite {
  groupID: string;
  alreadyMember: boolean;
}

const ARRIVAL_WAIT_MS = 8000;

export const getGroupInviteLink = async (groupID: string) =>
  (await businessApi.post<GroupInviteLink>('/group/invite_link/get', { groupID })).data;

export const enableGroupInviteLink = async (groupID: string) =>
  (await businessApi.post<GroupInviteLink>('/group/invite_link/enable', { groupID })).data;

export const resolveGroupInviteLink = async (token: string) =>
  (await businessApi.post<GroupInvite & { joinable: boolean }>('/group/invite_link/resolve', { token })).data;

/** Resolves once the chat of the group can be opened, or is late. */
export const joinGroupByInviteLink = (token: string): Promise<GroupInvite> =>
  runGroupOperation(`inviteJoin:${token}`, undefined, async () => {
    const since = Date.now();
    const { data } = await businessApi.post<GroupInvite>('/group/invite_link/join', { token }, { isRepeatable: true });
    markRecentlyJoinedGroup(data.groupID);
    if (!data.alreadyMember && !(await waitForGroupArrival(data.groupID, since, ARRIVAL_WAIT_MS))) {
      diagLog(`inviteJoin: ${ARRIVAL_WAIT_MS}ms 内未收到入群到达事件`, 'warn');
    }
    void useContactStore.getState().getGroupListByReq();
    return data;
  });
