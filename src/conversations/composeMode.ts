import { serverNow } from '@/base/serverClock';
import { GROUP_STATUS, type ImConversation } from '@/im/types';
import { type ChatKind, chatKindOf } from '@/messages/chatKind';
import { type ChatGoneStatus, useChatGoneStatus } from '@/store/chatGone';
import { useIsBlocked } from '@/store/contactViews';
import { useGroupView } from '@/store/entityViews';
import { type SelfGroupRole, useOwnMember, useSelfGroupRole } from '@/store/selfGroupRole';
import { useSelfUserID } from '@/store/useUserStore';
import { useRedrawAt } from '@/ui/useRedrawAt';

/** Whether the person may write in a chat, and why not. */
export type ComposeMode =
  | { mode: 'normal' | 'official' | 'deletedPeer' | 'blocked' | 'disbanded' | 'removed' }
  /** `mutedUntil` in milliseconds since the epoch; `allMuted`: only managers may write */
  | { mode: 'muted'; mutedUntil: number; allMuted?: undefined }
  | { mode: 'muted'; allMuted: true; mutedUntil?: undefined };

interface ComposeFacts {
  /** nothing without a conversation */
  kind?: ChatKind;
  goneKind: ChatGoneStatus;
  /** by the person who writes: the answers would never arrive */
  isPeerBlocked: boolean;
  role: SelfGroupRole;
  groupStatus?: number;
  selfMuteEndTime: number;
  now: number;
}

export function composeModeOf(facts: ComposeFacts): ComposeMode {
  const { kind, goneKind, isPeerBlocked, role, groupStatus, selfMuteEndTime, now } = facts;
  if (kind === 'official') return { mode: 'official' };
  if (kind === 'single' && goneKind === 'deletedAccount') return { mode: 'deletedPeer' };
  if (kind === 'single' && isPeerBlocked) return { mode: 'blocked' };
  if (kind !== 'group') return { mode: 'normal' };
  if (groupStatus === GROUP_STATUS.dismissed || goneKind === 'groupDismissed') return { mode: 'disbanded' };
  if (role === 'left' || goneKind === 'groupLeft') return { mode: 'removed' };
  if (role !== 'owner' && selfMuteEndTime > now) return { mode: 'muted', mutedUntil: selfMuteEndTime };
  if (groupStatus === GROUP_STATUS.muted && role === 'member') return { mode: 'muted', allMuted: true };
  return { mode: 'normal' };
}

/** A conversation, or what the address of one that is not stored tells about it. */
type AddressedChat = Pick<ImConversation, 'conversationID' | 'conversationType' | 'userID' | 'groupID'> &
  Partial<Pick<ImConversation, 'showName' | 'latestMsg'>>;

export function useComposeMode(conversation: AddressedChat | undefined): ComposeMode {
  const selfUserID = useSelfUserID();
  const goneKind = useChatGoneStatus(conversation);
  const isPeerBlocked = useIsBlocked(conversation?.userID);
  const groupID = conversation?.groupID ?? '';
  const role = useSelfGroupRole(groupID);
  const groupStatus = useGroupView(groupID)?.status;
  const selfMuteEndTime = useOwnMember(groupID)?.muteEndTime ?? 0;

  const mode = composeModeOf({
    kind: conversation && chatKindOf(conversation, selfUserID),
    goneKind,
    isPeerBlocked,
    role,
    groupStatus,
    selfMuteEndTime,
    now: serverNow(),
  });
  useRedrawAt(mode.mode === 'muted' ? mode.mutedUntil : undefined);
  return mode;
}
