import { Bookmark } from 'lucide-react';
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { StatusIcon } from '@/contacts/StatusIcon';
import { validStatusPresetID } from '@/contacts/statusPresets';
import type { ChatSubject } from '@/conversations/useChatSubject';
import { MOBILE_NS } from '@/i18n/i18n';
import { Avatar } from '@/ui/Avatar';
import { VerifiedBadge } from '@/ui/VerifiedBadge';
import './chatTitle.css';

interface ChatTitleProps {
  subject: ChatSubject;
  /** the signed-in user may know who is online */
  showsPresence: boolean;
  typing: boolean;
  /** without it the title cannot be pressed */
  onOpen?: () => void;
}

interface Subtitle {
  role: 'typing' | 'presence' | 'status' | 'members';
  text: string;
  mark?: ReactNode;
}

function useSubtitle({ subject, showsPresence, typing }: ChatTitleProps): Subtitle | undefined {
  const { t } = useTranslation(MOBILE_NS);
  const { kind, deleted, peerOnline, peerStatus, readOnlyGroup, memberCount } = subject;
  if (kind === 'group') {
    if (readOnlyGroup || memberCount === undefined) return undefined;
    return { role: 'members', text: t('uirChatMembers', { v1: memberCount, count: memberCount }) };
  }
  if (kind !== 'single' || deleted) return undefined;
  if (typing) return { role: 'typing', text: t('uirChatTyping') };
  if (showsPresence) {
    const mark = <i className="vq-chat-title__dot" data-online={peerOnline} />;
    return { role: 'presence', text: t(peerOnline ? 'online' : 'offline'), mark };
  }
  const status = validStatusPresetID(peerStatus);
  if (!status) return undefined;
  return { role: 'status', text: t(`status.preset.${status}`), mark: <StatusIcon status={status} size="sm" /> };
}

/** Whom the chat is with, and what they are doing. */
export function ChatTitle(props: ChatTitleProps) {
  const { subject, onOpen } = props;
  const { kind, title, peerID, groupID, targetUserID, faceURL, deleted, verified } = subject;
  const subtitle = useSubtitle(props);
  const content = (
    <>
      <Avatar
        id={peerID ?? groupID ?? targetUserID}
        name={title}
        src={faceURL}
        size="chatHeader"
        isGroup={kind === 'group'}
        deleted={deleted}
        logo={kind === 'official'}
        icon={kind === 'saved' ? <Bookmark className="vq-icon" /> : undefined}
      />
      <span className="vq-chat-title__text">
        <span className="vq-chat-title__name">
          <span className="vq-cut">{title}</span>
          {verified && <VerifiedBadge />}
        </span>
        {subtitle && (
          <span
            className="vq-chat-title__sub"
            data-vq-role={subtitle.role}
            data-tone={subtitle.role === 'typing' ? 'typing' : undefined}
          >
            {subtitle.mark}
            <span className="vq-cut">{subtitle.text}</span>
          </span>
        )}
      </span>
    </>
  );
  if (!onOpen) return <div className="vq-chat-title">{content}</div>;
  return (
    <button type="button" className="vq-chat-title" data-vq-role="chat-title" onClick={onOpen}>
      {content}
    </button>
  );
}
