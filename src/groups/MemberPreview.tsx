import { Ellipsis } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { MOBILE_NS } from '@/i18n/i18n';
import { Avatar } from '@/ui/Avatar';
import type { GridMember } from './MemberGrid';
import './memberGrid.css';

const MAX_FACES = 7;

interface MemberPreviewProps {
  members: readonly GridMember[];
  /** of the whole group */
  memberCount: number;
}

/** One line of faces; the last place tells that there are more. */
export function MemberPreview({ members, memberCount }: MemberPreviewProps) {
  const { t } = useTranslation(MOBILE_NS);
  const hasMore = members.length > MAX_FACES;
  return (
    <div className="vq-members" data-variant="preview" data-vq-role="mg-grid">
      {members.slice(0, hasMore ? MAX_FACES - 1 : MAX_FACES).map(({ id, name, faceURL, deleted }) => (
        <span key={id} className="vq-member__face" data-vq-role="mg-preview-cell">
          <Avatar id={id} name={name} src={faceURL} deleted={deleted} size="lg" />
        </span>
      ))}
      {hasMore && (
        <span
          className="vq-member__face vq-member__more"
          role="img"
          aria-label={t('viewAllGroupMembers', { v1: memberCount, count: memberCount })}
          data-vq-role="mg-preview-more"
        >
          <Ellipsis className="vq-icon" />
        </span>
      )}
    </div>
  );
}
