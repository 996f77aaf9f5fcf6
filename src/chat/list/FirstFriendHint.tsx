/*
 * Shows an invitation to add a friend once the contacts are known to be empty and no chat exists
 * but the official one.
 */
import { UserPlus } from 'lucide-react';
import { openAddFriend } from '@/contacts/newEntryMenu';
import { OFFICIAL_ACCOUNT_ID } from '@/format/names';
import { useContactStore } from '@/store/useContactStore';
import { useConversationStore } from '@/store/useConversationStore';
import { EmptyBlock } from '@/ui/EmptyBlock';

/** A new person finds the welcome notice and no friend: here begins what the app is for. */
export function FirstFriendHint() {
  // An empty list proves nothing until loading is `ready`; without that check the hint would flash
  // up at the start.
  const hasNoFriends = useContactStore(
    ({ friendList, friendListLoadState }) => friendListLoadState === 'ready' && friendList.length === 0,
  );
  // `every` is true for an empty list too, so having no chats at all also counts.
  const hasOnlyNotices = useConversationStore(({ conversationList }) =>
    conversationList.every(({ userID }) => userID === OFFICIAL_ACCOUNT_ID),
  );
  if (!hasNoFriends || !hasOnlyNotices) return null;
  return (
    <div className="vq-chats__first">
      <EmptyBlock
        inline
        art="conversation"
        titleKey="uirEmptyConversationDesc"
        action={{ labelKey: 'addFriend', icon: <UserPlus className="vq-icon" />, onClick: openAddFriend }}
      />
    </div>
  );
}
