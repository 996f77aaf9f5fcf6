import { openPicker, type PickerItem } from '@/components/picker/pickerRegistry';
import { showRelationFailure } from '@/contacts/relationFailure';
import { tMobile } from '@/i18n/i18n';
import { noteTopPage } from '@/mobile/shell/frame/useNavStore';
import { inviteToGroup, kickGroupMembers } from '@/store/groupOperations';
import { fetchAllGroupMembers } from '@/store/useGroupMembersStore';
import { showToast } from '@/ui/feedback';
import { isOutOfReach, tellLeftOut } from './leftOut';

const idsOf = (items: readonly { id: string }[] | null) => items?.map(({ id }) => id) ?? [];

/** Lets the user choose friends and brings them in, or asks the managers to. */
export async function addMembers(groupID: string): Promise<void> {
  const isStillOnTop = noteTopPage();
  let picked: readonly PickerItem[] = [];
  try {
    const lockedIDs = (await fetchAllGroupMembers(groupID)).map(({ userID }) => userID);
    if (!isStillOnTop()) return;
    picked = (await openPicker({ scene: 'addMember', groupID, lockedIDs })) ?? [];
    if (picked.length === 0) return;
    const { outcome, leftOut } = await inviteToGroup(groupID, idsOf(picked));
    const isPending = outcome === 'pending';
    if (leftOut.length > 0) tellLeftOut(picked, leftOut, isPending ? 'uirGroupLeftOutPending' : undefined);
    else if (isPending) showToast(tMobile('uirGroupInvitePendingApproval'));
  } catch (error) {
    if (isOutOfReach(error)) tellLeftOut(picked);
    else showRelationFailure('adding members', error);
  }
}

/** Lets a manager choose who has to go. */
export async function removeMembers(groupID: string): Promise<void> {
  try {
    const userIDs = idsOf(await openPicker({ scene: 'removeMember', groupID }));
    if (userIDs.length > 0) await kickGroupMembers(groupID, userIDs);
  } catch (error) {
    showRelationFailure('removing members', error);
  }
}
