import { Ellipsis } from 'lucide-react';
import type { AiActivityItem } from '@/api/aiOpsApi';
import { displayNameOf, fallbackNames } from '@/store/displayNames';
import { Avatar } from '@/ui/Avatar';
import { StatusTag } from '@/ui/StatusTag';
import { useTexts } from '@/ui/useTexts';
import './activityRow.css';

interface ActivityRowProps {
  item: AiActivityItem;
  /** when it was said, as the list around it tells times */
  time: string;
  expanded?: boolean;
  onClick: () => void;
  onMore?: () => void;
}

function useContextText({ kind, target }: AiActivityItem): string {
  const t = useTexts();
  // only a deleted account has no name
  const name = target.name || (target.type === 'group' ? target.id : fallbackNames().deleted);
  switch (kind) {
    case 'group_message':
      return t('uirAiActivityInGroup', { g: name });
    case 'moment_comment':
      return t('uirAiActivityCommented');
    case 'private_reply':
      return t('uirAiActivityRepliedTo', { n: name });
    case 'dm_proactive':
      return t('uirAiActivityReachedOut', { n: name });
    default:
      return t('uirAiActivityUnknown');
  }
}

/** One thing that the AI said. */
export function ActivityRow({ item, time, expanded = false, onClick, onMore }: ActivityRowProps) {
  const t = useTexts();
  const { aiUser, replyTo, deletedAt } = item;
  const context = useContextText(item);
  const name = displayNameOf(aiUser);
  const words = (expanded && item.text) || item.preview;
  return (
    <div className="vq-act" data-expanded={expanded ? 'true' : undefined} data-testid="ai-activity-row">
      <button type="button" className="vq-lrow" aria-expanded={onMore ? expanded : undefined} onClick={onClick}>
        <Avatar size="sm" id={aiUser.userID} name={name} src={aiUser.faceURL} />
        <span className="vq-lrow__main">
          <span className="vq-lrow__line">
            <span className="vq-lrow__title vq-act__name">
              <span className="vq-lrow__name">
                {name} <em>{context}</em>
              </span>
            </span>
            <span className="vq-lrow__meta">{time}</span>
          </span>
          {replyTo && (
            <span className="vq-act__re vq-cut">{t('uirAiActivityRepliedToAi', { n: displayNameOf(replyTo) })}</span>
          )}
          <span className="vq-lrow__line">
            <span className="vq-lrow__sub">{deletedAt > 0 ? <del>{words}</del> : words}</span>
            {deletedAt > 0 && <StatusTag tone="neutral" label={t('uirAiActivityDeleted')} />}
          </span>
        </span>
      </button>
      {onMore && (
        <button type="button" className="vq-act__more" aria-label={t('uirAiActivityMore')} onClick={onMore}>
          <Ellipsis className="vq-icon vq-icon--sm" />
        </button>
      )}
    </div>
  );
}
