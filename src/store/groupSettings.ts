import { useEffect, useMemo } from 'react';
import { create } from 'zustand';
import { businessApi } from '@/api/client';
import { createFreshReads } from '@/base/singleFlight';
import { describeError, diagLog } from '@/diagnostics/diagLog';
import { IMSDK } from '@/im/imsdk';
import { GROUP_STATUS, type GroupInfoField, type ImGroup } from '@/im/types';
import { useGroupView } from './entityViews';
import { runGroupOperation } from './runGroupOperation';
import { onSynced } from './useConnectionStore';
import { useContactStore } from './useContactStore';

interface GroupSettings {
  muteAll: boolean;
  allowMemberAddFriend: boolean;
  allowLookMemberInfo: boolean;
  /** members may not leave by themselves */
  noQuit: boolean;
  needVerification: boolean;
}

/** Whether each group forbids its members to leave, as far as the business server was asked. */
const useGroupExtraStore = create<{ byGroup: Record<string, boolean> }>()(() => ({ byGroup: {} }));

/** Also from the server, which tells all members. */
export const storeDisallowLeave = (groupID: string, disallowLeave: boolean) =>
  useGroupExtraStore.setState(({ byGroup }) => ({ byGroup: { ...byGroup, [groupID]: disallowLeave } }));

export const isVerificationRequired = (needVerification: number | undefined): boolean => needVerification === 1;

const { read, noteChange } = createFreshReads();

export async function refreshGroupInfo(groupID: string): Promise<void> {
  try {
    const [group] = (await read(() => IMSDK.getSpecifiedGroupsInfo([groupID]))).data;
    if (group) useContactStore.getState().updateGroup(group);
  } catch (error) {
    diagLog(`group info refresh failed: ${describeError(error)}`, 'warn');
  }
}

async function fetchGroupExtra(groupID: string): Promise<void> {
  try {
    const { data } = await read(() =>
      businessApi.post<{ disallowLeave?: boolean }>('/group/extra/get', { groupID }, { isRepeatable: true }),
    );
    if (data?.disallowLeave !== undefined) storeDisallowLeave(groupID, Boolean(data.disallowLeave));
  } catch (error) {
    diagLog(`group extra fetch failed: ${describeError(error)}`, 'warn');
  }
}

export function useGroupSettings(groupID: string): { ready: boolean; settings: GroupSettings | undefined } {
  const group = useGroupView(groupID);
  const disallowLeave = useGroupExtraStore((state) => state.byGroup[groupID]);
  useEffect(() => {
    if (!groupID) return;
    void refreshGroupInfo(groupID);
    void fetchGroupExtra(groupID);
    return onSynced(() => void fetchGroupExtra(groupID));
  }, [groupID]);
  const settings = useMemo(
    () =>
      group && {
        muteAll: group.status === GROUP_STATUS.muted,
        allowMemberAddFriend: group.applyMemberFriend !== 1,
        allowLookMemberInfo: group.lookMemberInfo !== 1,
        noQuit: disallowLeave === true,
        needVerification: isVerificationRequired(group.needVerification),
      },
    [group, disallowLeave],
  );
  return { ready: settings !== undefined && disallowLeave !== undefined, settings };
}

function patchGroup(groupID: string, fields: Partial<ImGroup>): void {
  noteChange();
  const { groupList, updateGroup } = useContactStore.getState();
  const group = groupList.find((item) => item.groupID === groupID);
  if (group) updateGroup({ ...group, ...fields });
}

export const setGroupMuteAll = (groupID: string, isMute: boolean): Promise<void> =>
  runGroupOperation(`groupInfo:${groupID}:muteAll`, isMute, async () => {
    await IMSDK.changeGroupMute({ groupID, isMute });
    patchGroup(groupID, { status: isMute ? GROUP_STATUS.muted : 0 });
  });

const setGroupField = <Field extends GroupInfoField>(
  groupID: string,
  field: Field,
  value: ImGroup[Field],
): Promise<void> =>
  runGroupOperation(`groupInfo:${groupID}:${field}`, value, async () => {
    const change: Partial<ImGroup> = { [field]: value };
    await IMSDK.setGroupInfo({ ...change, groupID });
    patchGroup(groupID, change);
  });

export const setGroupAllowMemberAddFriend = (groupID: string, allow: boolean) =>
  setGroupField(groupID, 'applyMemberFriend', allow ? 0 : 1);

export const setGroupLookMemberInfo = (groupID: string, allow: boolean) =>
  setGroupField(groupID, 'lookMemberInfo', allow ? 0 : 1);

export const setGroupNeedVerification = (groupID: string, required: boolean) =>
  setGroupField(groupID, 'needVerification', required ? 1 : 0);

export const setGroupNotification = (groupID: string, text: string) => setGroupField(groupID, 'notification', text);

export const renameGroup = (groupID: string, name: string) => setGroupField(groupID, 'groupName', name.trim());

export const setGroupPicture = (groupID: string, faceURL: string) => setGroupField(groupID, 'faceURL', faceURL);

export const setGroupDisallowLeave = (groupID: string, disallowLeave: boolean): Promise<void> =>
  runGroupOperation(`groupExtra:${groupID}`, disallowLeave, async () => {
    await businessApi.post('/group/extra/set', { groupID, disallowLeave }, { isRepeatable: true });
    noteChange();
    storeDisallowLeave(groupID, disallowLeave);
  });
