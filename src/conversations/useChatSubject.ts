import { t } from '@/i18n/i18n';
import type { ImConversation } from '@/im/types';
import { type ChatKind, chatKindOf } from '@/messages/chatKind';
import { useChatGoneStatus } from '@/store/chatGone';
import { useIsNamedByRecord } from '@/store/contactViews';
import { useDisplayName } from '@/store/displayNames';
import { useGroupView, useUserView } from '@/store/entityViews';
import { useKnownConversation } from '@/store/useConversationStore';
import { usePresence } from '@/store/useUserStatusStore';
import { useSelfUserID } from '@/store/useUserStore';
import { useVerified } from '@/store/useVerifiedStore';
import { type ComposeMode, useComposeMode } from './composeMode';
import { parseConversationID } from './conversationId';
import { resolveConversationTitle } from './conversationTexts';

/** What every part of a chat's screen wants to know about the chat. */
export interface ChatSubject {
  /** nothing while neither the list nor the open chat holds it */
  conversation?: ImConversation;
  conversationID: string;
  kind: ChatKind;
  title: string;
  /** the other person of a one-to-one chat */
  peerID?: string;
  groupID?: string;
  /** who gets what is sent, but for groups: the peer, the official account or oneself */
  targetUserID?: string;
  faceURL?: string;
  /** the other person's account no longer exists */
  deleted: boolean;
  verified: boolean;
  /** the title opens a page */
  hasTitleTarget: boolean;
  canStartCall: boolean;
  composeMode: ComposeMode;
  /** nothing can be written, or there is nobody to write to */
  composeBlocked: boolean;
  /** the user no longer belongs to the group, or there is none any more */
  readOnlyGroup: boolean;
  memberCount?: number;
  /** the ID of the status that the other person has set */
  peerStatus?: number;
  peerOnline: boolean;
}

export function useChatSubject(conversationID: string): ChatSubject {
  const conversation = useKnownConversation(conversationID);
  const selfUserID = useSelfUserID();
  const parsed = parseConversationID(conversationID, selfUserID);
  const userID = conversation?.userID || (parsed?.sessionType === 1 ? parsed.userID : '');
  const groupOfChat = conversation?.groupID || (parsed?.sessionType === 3 ? parsed.groupID : '');
  const conversationType = conversation?.conversationType ?? parsed?.sessionType;
  const kind = chatKindOf({ conversationType, userID }, selfUserID);

  // A link may lead to a chat that is not stored, with somebody who does not exist.
  const addressed = parsed && { conversationID, conversationType: parsed.sessionType, userID, groupID: groupOfChat };
  const chat = conversation ?? addressed;

  const peerID = (kind === 'single' && userID) || undefined;
  const groupID = (kind === 'group' && groupOfChat) || undefined;
  const targetUserID = (kind !== 'group' && userID) || undefined;
  const deleted = useChatGoneStatus(chat) === 'deletedAccount' && kind === 'single';
  const peer = useUserView(peerID);
  const peerName = useDisplayName(peerID);
  const isNamedByRecord = useIsNamedByRecord(peerID);
  const group = useGroupView(groupID);
  const { online } = usePresence(deleted ? undefined : peerID);
  const isVerified = useVerified((kind === 'single' && !deleted) || kind === 'official' ? userID : undefined);
  const composeMode = useComposeMode(chat);
  const { mode } = composeMode;

  const titleOf = (): string => {
    if (deleted) return t('chatGone.deletedAccountName');
    if (peer && !(isNamedByRecord && conversation)) return peerName;
    if (conversation) return resolveConversationTitle(conversation, selfUserID);
    if (kind === 'saved') return t('placeholder.savedMessages');
    return kind === 'group' ? group?.groupName || t('placeholder.groupChat') : '';
  };

  return {
    conversation,
    conversationID,
    kind,
    title: titleOf(),
    peerID,
    groupID,
    targetUserID,
    faceURL: (peer ?? group)?.faceURL || (peerID || groupID ? conversation?.faceURL : undefined),
    deleted,
    verified: isVerified,
    hasTitleTarget: kind === 'single' || kind === 'group',
    canStartCall: kind === 'single' && !deleted,
    composeMode,
    composeBlocked: mode !== 'normal' || !(targetUserID || groupID),
    readOnlyGroup: mode === 'removed' || mode === 'disbanded',
    memberCount: group?.memberCount,
    peerStatus: peer?.status,
    peerOnline: online,
  };
}
