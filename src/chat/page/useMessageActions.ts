import { useMemo } from 'react';
import { useLatest } from '@/base/useLatest';
import { forwardWithPicker } from '@/chat/actions/forward';
import { openMergedMessages } from '@/chat/bubbles/MergeViewer';
import type { MessageActions } from '@/chat/bubbles/MessageBubble';
import { openProfile } from '@/contacts/profilePath';
import { useOpenMember } from '@/contacts/useOpenMember';
import type { History } from '@/conversations/history';
import type { ChatSubject } from '@/conversations/useChatSubject';
import { tMobile } from '@/i18n/i18n';
import { pushPage } from '@/mobile/shell/frame/useNavStore';
import { showToast } from '@/ui/feedback';
import { openRedPacket } from '@/wallet/openRedPacket';
import { callPeer } from './callPeer';
import { openChatMediaViewer } from './chatMediaViewer';

/** What a tap on a part of a message does in this chat. */
export function useMessageActions(
  subject: ChatSubject,
  { store, locate }: Pick<History, 'store'> & { locate: (clientMsgID: string) => void },
  { onRetry, onLongPressMessage }: Pick<MessageActions, 'onRetry' | 'onLongPressMessage'>,
): MessageActions {
  const { peerID, groupID, canStartCall } = subject;
  const latestSubject = useLatest(subject);
  const openMember = useOpenMember(groupID);
  return useMemo(
    () => ({
      onRetry,
      onOpenImage: (message) =>
        openChatMediaViewer(store.getState().messageList, message, {
          onForward: (shown) => void forwardWithPicker([shown]),
        }),
      onLongPressMessage,
      onTapAvatar: ({ sendID }) => openMember(sendID, { groupID }),
      onOpenQuote: ({ clientMsgID }) => {
        if (clientMsgID) locate(clientMsgID);
        else showToast(tMobile('quoteMsgNotInHistory'), 'info');
      },
      // to oneself the other is still a friend: their profile would offer no request
      onSendFriendVerification: peerID ? () => pushPage(`/verify/friend/${encodeURIComponent(peerID)}`) : undefined,
      onOpenProfile: openProfile,
      onOpenGroupInvite: (token) => pushPage(`/join-group/${encodeURIComponent(token)}`),
      onOpenMerge: (merged) =>
        openMergedMessages(merged, {
          onOpenImage: (messages, message) => openChatMediaViewer(messages, message, { menu: false }),
          onOpenProfile: openProfile,
        }),
      onOpenVerification: () => pushPage('/verification'),
      onOpenPacket: openRedPacket,
      onCallBack: canStartCall ? (mediaType) => callPeer(latestSubject.current, mediaType) : undefined,
    }),
    [store, openMember, locate, onRetry, onLongPressMessage, peerID, groupID, canStartCall],
  );
}
