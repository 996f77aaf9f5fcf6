import { senderNicknameOf } from '@/format/names';
import type { ImMessage } from '@/im/types';
import { useDisplayName } from '@/store/displayNames';
import { useUserView } from '@/store/entityViews';

/** What the sender is called here; for somebody not known yet, the name that came with the message. */
export function useSenderName(message: ImMessage | undefined, groupID?: string): string {
  const isKnown = useUserView(message?.sendID) !== undefined;
  const displayName = useDisplayName(message?.sendID, { groupID });
  return isKnown || !message ? displayName : senderNicknameOf(message) || displayName;
}
