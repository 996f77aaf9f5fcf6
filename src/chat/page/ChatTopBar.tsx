import { EllipsisVertical, Phone, Video } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { openProfile } from '@/contacts/profilePath';
import { openChatInfo } from '@/conversations/openChat';
import { useTypingIndicator } from '@/conversations/typing';
import type { ChatSubject } from '@/conversations/useChatSubject';
import { MOBILE_NS, tMobile } from '@/i18n/i18n';
import { useCapabilities } from '@/store/useCapabilities';
import { showActionSheet } from '@/ui/feedback';
import { IconButton } from '@/ui/IconButton';
import { TopBar } from '@/ui/TopBar';
import { ChatTitle } from './ChatTitle';

import { callPeer } from './callPeer';

function openCallSheet(subject: ChatSubject): void {
  showActionSheet({
    title: tMobile('uirChatCallSheetTitle'),
    items: [
      {
        label: tMobile('uirChatVoiceCall'),
        icon: <Phone className="vq-icon" />,
        onSelect: () => callPeer(subject, 'audio'),
      },
      {
        label: tMobile('uirChatVideoCall'),
        icon: <Video className="vq-icon" />,
        onSelect: () => callPeer(subject, 'video'),
      },
    ],
  });
}

/** Who the chat is with, and the ways to call and to learn more. */
export function ChatTopBar({ subject }: { subject: ChatSubject }) {
  const { t } = useTranslation(MOBILE_NS);
  const typing = useTypingIndicator(subject.conversationID);
  const { canSeePresence } = useCapabilities();
  const { conversation, peerID, kind, hasTitleTarget } = subject;
  const openInfo = conversation ? () => openChatInfo(conversation) : undefined;
  const openPeer = peerID ? () => openProfile(peerID) : undefined;
  return (
    <TopBar
      back
      size="chat"
      center={
        <ChatTitle
          subject={subject}
          showsPresence={canSeePresence && kind === 'single'}
          typing={typing}
          onOpen={hasTitleTarget ? (openPeer ?? openInfo) : undefined}
        />
      }
      right={
        <>
          {subject.canStartCall && (
            <IconButton label={t('uirChatCallSheetTitle')} onClick={() => openCallSheet(subject)}>
              <Phone className="vq-icon" />
            </IconButton>
          )}
          {openInfo && (
            <IconButton label={t('uirChatInfo')} onClick={openInfo}>
              <EllipsisVertical className="vq-icon" />
            </IconButton>
          )}
        </>
      }
    />
  );
}
