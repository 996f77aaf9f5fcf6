import { Bookmark } from 'lucide-react';
import { useTranslation } from 'react-i18next';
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

const STATUS_PRESETS = 10;
const isStatusPreset = (status: number | undefined): status is number =>
  Number.isInteger(status) && Number(status) >= 1 && Number(status) <= STATUS_PRESETS;

type Subtitle = { role: 'typing' | 'presence' | 'status' | 'members'; text: string; online?: boolean };

function useSubtitle({ subject, showsPresence, typing }: ChatTitleProps): Subtitle | undefined {
  const { t } = useTranslation(MOBILE_NS);
  const { kind, deleted, peerOnline, peerStatus, readOnlyGroup, memberCount } = subject;
  if (kind === 'group') {
    if (readOnlyGroup || memberCount === undefined) return undefined;
    return { role: 'members', text: t('uirChatMembers', { v1: memberCount, count: memberCount }) };
  }
  if (kind !== 'single' || deleted) return undefined;
  if (typing) return { role: 'typing', text: t('uirChatTyping') };
  if (showsPresence) return { role: 'presence', text: t(peerOnline ? 'online' : 'offline'), online: peerOnline };
  return isStatusPreset(peerStatus) ? { role: 'status', text: t(`status.preset.${peerStatus}`) } : undefined;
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
            {subtitle.online !== undefined && <i className="vq-chat-title__dot" data-online={subtitle.online} />}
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
