import { useTranslation } from 'react-i18next';
import { MOBILE_NS } from '@/i18n/i18n';
import { groupRoleBadgeKey } from '@/store/capabilities';
import { Avatar } from '@/ui/Avatar';
import { ListRow } from '@/ui/ListRow';
import { StatusTag } from '@/ui/StatusTag';
import type { MemberView } from './memberViews';

interface MemberRowProps {
  member: MemberView;
  onOpen: (member: MemberView) => void;
}

/** A member of a group with the part that the member has in it. */
export function MemberRow({ member, onOpen }: MemberRowProps) {
  const { t } = useTranslation(MOBILE_NS);
  const { id, name, faceURL, deleted, roleLevel } = member;
  const badgeKey = groupRoleBadgeKey(roleLevel);
  const badge = badgeKey && t(badgeKey);
  return (
    <ListRow
      testId="group-member-row"
      leading={<Avatar id={id} name={name} src={faceURL} deleted={deleted} size="md" />}
      title={name}
      meta={badge && <StatusTag tone="brand" label={badge} />}
      ariaLabel={badge ? `${name}, ${badge}` : name}
      onClick={() => onOpen(member)}
    />
  );
}
