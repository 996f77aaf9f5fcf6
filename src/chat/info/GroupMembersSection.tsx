import { useTranslation } from 'react-i18next';
import { useOpenMember } from '@/contacts/useOpenMember';
import { groupPagePath } from '@/groups/groupPaths';
import { MemberGrid } from '@/groups/MemberGrid';
import { addMembers, removeMembers } from '@/groups/memberChanges';
import { useMemberViews } from '@/groups/memberViews';
import { MOBILE_NS } from '@/i18n/i18n';
import type { ImGroupMember } from '@/im/types';
import { pushPage } from '@/mobile/shell/frame/useNavStore';
import { useGroupCard } from '@/store/groupViews';
import { EntryRow } from '@/ui/EntryRow';
import { ListSection } from '@/ui/ListSection';
import { sendInviteCards } from './chatInfoActions';
import type { ChatInfoPartProps } from './chatInfoPart';
import { hasVisibleRow } from './chatInfoSections';

const NO_MEMBERS: ImGroupMember[] = [];

/** Who belongs to the group, and the ways to bring in more. */
export function GroupMembersSection({ conversation: { groupID }, sections, start, busy }: ChatInfoPartProps) {
  const { t } = useTranslation(MOBILE_NS);
  const { group, members } = useGroupCard(groupID);
  const views = useMemberViews(members ?? NO_MEMBERS, group?.ownerUserID);
  const openMember = useOpenMember(groupID);
  const { memberCount = 0, groupName = '' } = group ?? {};
  const sees = (row: Parameters<typeof hasVisibleRow>[1]) => hasVisibleRow(sections, row);

  return (
    <ListSection inset="text">
      <MemberGrid
        members={views}
        dim={busy}
        onMember={(userID) => openMember(userID, { groupID })}
        onAdd={sees('memberAdd') ? () => start(() => addMembers(groupID)) : undefined}
        onRemove={sees('memberRemove') ? () => start(() => removeMembers(groupID)) : undefined}
      />
      {sees('memberAll') && (
        <EntryRow
          label={t('viewAllGroupMembers', { v1: memberCount, count: memberCount })}
          onClick={() => pushPage(groupPagePath(groupID, 'members'))}
        />
      )}
      {sees('inviteCard') && (
        <EntryRow
          label={t('uirGroupInviteCardEntry')}
          dim={busy}
          onClick={() => start(() => sendInviteCards(groupID, groupName.trim()))}
        />
      )}
    </ListSection>
  );
}
