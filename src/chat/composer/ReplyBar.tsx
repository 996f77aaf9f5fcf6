/*
 * Renders the strip that says whether the composer is answering a message or editing one.
 * `ReplyBar` and `EditBar` choose the icon, the words and the role and leave the layout to
 * `ContextBar`. No state is held here: closing is handed up to the caller.
 */
import { type LucideIcon, Pencil, Reply, X } from 'lucide-react';
import type { ImMessage } from '@/im/types';
import { renderMessageSummary, useSummaryContext } from '@/messages/summary';
import { useDisplayName } from '@/store/displayNames';
import { IconButton } from '@/ui/IconButton';
import { useTexts } from '@/ui/useTexts';
import './replyBar.css';

interface ContextBarProps {
  /**
   * Ends up in `data-vq-role`, which tells the two bars apart although they share their markup.
   */
  vqRole: 'reply-bar' | 'edit-bar';
  icon: LucideIcon;
  title: string;
  /**
   * Left out for an edit, which shows the title alone. An empty summary drops the second line as
   * well.
   */
  text?: string;
  closeLabel: string;
  onClose: () => void;
}

function ContextBar({ vqRole, icon: Icon, title, text, closeLabel, onClose }: ContextBarProps) {
  return (
    <div className="vq-cmp__bar" data-vq-role={vqRole}>
      <Icon className="vq-icon vq-icon--sm" />
      <div className="vq-cmp__barmain">
        <span className="vq-cmp__bartitle vq-cut">{title}</span>
        {text && <span className="vq-cmp__bartext vq-cut">{text}</span>}
      </div>
      <IconButton label={closeLabel} keepsFocus onClick={onClose}>
        <X className="vq-icon" />
      </IconButton>
    </div>
  );
}

interface ReplyBarProps {
  /** the message that is answered */
  message: ImMessage;
  groupID?: string;
  onClose: () => void;
}

export function ReplyBar({ message, groupID, onClose }: ReplyBarProps) {
  const t = useTexts();
  const name = useDisplayName(message.sendID, { groupID, copy: message.senderNickname });
  // The summary is built by a plain function during the render, so what it needs from hooks is
  // gathered here first.
  const context = useSummaryContext();
  return (
    <ContextBar
      vqRole="reply-bar"
      icon={Reply}
      title={t('uirChatReplyingTo', { v1: name })}
      text={renderMessageSummary(message, context)}
      closeLabel={t('placeholder.cancelReply')}
      onClose={onClose}
    />
  );
}

export function EditBar({ onClose }: { onClose: () => void }) {
  const t = useTexts();
  return (
    <ContextBar
      vqRole="edit-bar"
      icon={Pencil}
      title={t('composer.editingLabel')}
      closeLabel={t('cancel')}
      onClose={onClose}
    />
  );
}
