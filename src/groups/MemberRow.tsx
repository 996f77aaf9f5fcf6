import { useTranslation } from 'react-i18next';
import { MOBILE_NS } from '@/i18n/i18n';
import { groupRoleBadgeKey } from '@/store/capabilities';
import { useVerified } from '@/store/useVerifiedStore';
import { Avatar } from '@/ui/Avatar';
import { ListRow } from '@/ui/ListRow';
import { StatusTag } from '@/ui/StatusTag';
import { VerifiedBadge } from '@/ui/VerifiedBadge';
import type { MemberView } from './memberViews';

interface MemberRowProps {
  member: MemberView;
  onOpen: (member: MemberView) => void;
}

/** A member of a group with the part that the member has in it. */
export function MemberRow({ member, onOpen }: MemberRowProps) {
  const { t } = useTranslation(MOBILE_NS);
  const { id, name, faceURL, deleted, roleLevel } = member;
  const isVerified = useVerified(id);
  const badgeKey = groupRoleBadgeKey(roleLevel);
  const badge = badgeKey && t(badgeKey);
  return (
    <ListRow
      testId="group-member-row"
      leading={<Avatar id={id} name={name} src={faceURL} deleted={deleted} size="md" />}
      title={name}
      titleAdornment={isVerified && <VerifiedBadge />}
      meta={badge && <StatusTag tone="brand" label={badge} />}
      ariaLabel={[name, isVerified && t('uirVerificationEntryStateApproved'), badge].filter(Boolean).join(', ')}
      onClick={() => onOpen(member)}
    />
  );
}
