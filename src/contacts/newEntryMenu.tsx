import { LogIn, UserPlus } from 'lucide-react';
import { tMobile } from '@/i18n/i18n';
import { pushPage } from '@/mobile/shell/frame/useNavStore';
import { showActionSheet } from '@/ui/feedback';

export const openAddFriend = (): void => pushPage('/contacts-add/user');
const openJoinGroup = (): void => pushPage('/contacts-add/group');

/** What the plus button of the chats and of the contacts opens. */
export function showNewEntryMenu(): void {
  showActionSheet({
    title: tMobile('uirNewEntryMenu'),
    items: [
      { label: tMobile('addFriend'), icon: <UserPlus className="vq-icon" />, onSelect: openAddFriend },
      { label: tMobile('uirJoinGroup'), icon: <LogIn className="vq-icon" />, onSelect: openJoinGroup },
    ],
  });
}
