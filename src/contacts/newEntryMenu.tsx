import { LogIn, MessageCirclePlus, UserPlus } from 'lucide-react';
import { openPicker, type PickerItem } from '@/components/picker/pickerRegistry';
import { openSingleChat } from '@/conversations/openChat';
import { tMobile } from '@/i18n/i18n';
import { pushPage } from '@/mobile/shell/frame/useNavStore';
import { showActionSheet, showToast } from '@/ui/feedback';

const GROUP_CREATE_PATH = '/group-create';

let groupCreateSelection: PickerItem[] = [];

/** Who was picked for the group that the group creation page makes. */
export const getGroupCreateSelection = (): PickerItem[] => groupCreateSelection;

export function clearGroupCreateSelection(): void {
  groupCreateSelection = [];
}

/** Picks the members of a new group; a single one is just written to. */
export async function startCreateGroup({ defaultCheckedIDs }: { defaultCheckedIDs?: string[] } = {}): Promise<void> {
  const picked = (await openPicker({ scene: 'createGroup', initialIDs: defaultCheckedIDs })) ?? [];
  const [first] = picked;
  if (!first) return;
  if (picked.length > 1) {
    groupCreateSelection = picked;
    pushPage(GROUP_CREATE_PATH);
    return;
  }
  try {
    await openSingleChat(first.id);
  } catch (error) {
    console.warn('[create-group] open single chat failed', error);
    showToast(tMobile('operationFailed'), 'error');
  }
}

export const openAddFriend = (): void => pushPage('/contacts-add/user');
const openJoinGroup = (): void => pushPage('/contacts-add/group');

/** What the plus button of the chats and of the contacts opens. */
export function showNewEntryMenu(): void {
  const items = [
    {
      label: tMobile('uirNewGroup'),
      icon: <MessageCirclePlus className="vq-icon" />,
      onSelect: () => void startCreateGroup(),
    },
    {
      label: tMobile('addFriend'),
      icon: <UserPlus className="vq-icon" />,
      onSelect: openAddFriend,
    },
    {
      label: tMobile('uirJoinGroup'),
      icon: <LogIn className="vq-icon" />,
      onSelect: openJoinGroup,
    },
  ];
  showActionSheet({
    title: tMobile('uirNewEntryMenu'),
    items,
  });
}
