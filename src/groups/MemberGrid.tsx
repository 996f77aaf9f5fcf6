import { Crown, Minus, Plus } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { MOBILE_NS } from '@/i18n/i18n';
import { Avatar } from '@/ui/Avatar';
import './memberGrid.css';

export interface GridMember {
  id: string;
  name: string;
  faceURL?: string;
  deleted?: boolean;
  isOwner?: boolean;
}

interface MemberGridProps {
  members: readonly GridMember[];
  /** "compact": smaller, and the tiles say what they do with their icon alone */
  variant?: 'info' | 'compact';
  /** the tiles look out of reach */
  dim?: boolean;
  onAdd?: () => void;
  onRemove?: () => void;
  /** without it the members cannot be pressed */
  onMember?: (userID: string) => void;
}

/** Two rows of five, the tiles among them. */
const MAX_CELLS = 10;

const TILES = {
  add: { Icon: Plus, labelKey: 'addMember', longLabelKey: 'uirPickerTitleAddMembers' },
  remove: { Icon: Minus, labelKey: 'delMember', longLabelKey: 'uirPickerTitleRemoveMembers' },
} as const;

/** The first members of a group, and the ways to change who belongs to it. */
export function MemberGrid({ members, variant = 'info', dim, onAdd, onRemove, onMember }: MemberGridProps) {
  const { t } = useTranslation(MOBILE_NS);
  const isCompact = variant === 'compact';
  const tiles = (['add', 'remove'] as const).flatMap((action) => {
    const onClick = action === 'add' ? onAdd : onRemove;
    return onClick ? [{ action, onClick }] : [];
  });

  return (
    <div className="vq-members" data-variant={variant} data-vq-role="mg-grid">
      {members.slice(0, MAX_CELLS - tiles.length).map(({ id, name, faceURL, deleted, isOwner }) => (
        <button
          key={id}
          type="button"
          className="vq-member"
          data-vq-role="mg-btn"
          aria-label={isOwner ? `${name}, ${t('groupOwner')}` : name}
          disabled={!onMember}
          onClick={() => onMember?.(id)}
        >
          <Avatar id={id} name={name} src={faceURL} deleted={deleted} size={isCompact ? 'md' : 'lg'} />
          {isOwner && (
            <span className="vq-member__crown">
              <Crown className="vq-icon" />
            </span>
          )}
          <span className="vq-member__name vq-cut" data-vq-role="mg-name">
            {name}
          </span>
        </button>
      ))}
      {tiles.map(({ action, onClick }) => {
        const { Icon, labelKey, longLabelKey } = TILES[action];
        return (
          <button
            key={action}
            type="button"
            className="vq-member"
            data-vq={action}
            aria-disabled={dim}
            aria-label={t(isCompact ? longLabelKey : labelKey)}
            onClick={onClick}
          >
            <span className="vq-member__tile">
              <Icon className="vq-icon" />
            </span>
            {!isCompact && <span className="vq-member__name vq-cut">{t(labelKey)}</span>}
          </button>
        );
      })}
    </div>
  );
}
