/*
 * Presents a group with its name, date, members and ID, and offers to enter it or to ask for
 * admission. All data comes from useGroupProfile, whose phase chooses between an error block with
 * a retry, a skeleton and the cards. The bar at the bottom also waits for joined, which decides
 * between entering the chat and opening the verify page.
 */
import { CloudOff, RotateCw } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { enterGroupChat } from '@/contacts/enterGroupChat';
import { isBlankName } from '@/format/text';
import { formatDate } from '@/format/time';
import { MOBILE_NS } from '@/i18n/i18n';
import type { ImGroupMember } from '@/im/types';
import { useRouteParams } from '@/mobile/shell/frame/pageContext';
import { pushPage } from '@/mobile/shell/frame/useNavStore';
import type { GroupView } from '@/store/entityViews';
import { useGroupProfile } from '@/store/groupViews';
import { Avatar } from '@/ui/Avatar';
import { BottomBar } from '@/ui/BottomBar';
import { Button } from '@/ui/Button';
import { EmptyBlock } from '@/ui/EmptyBlock';
import { EntryRow } from '@/ui/EntryRow';
import { ListRow } from '@/ui/ListRow';
import { ListSection } from '@/ui/ListSection';
import { SkeletonList } from '@/ui/Skeleton';
import { TopBar } from '@/ui/TopBar';
import { useExclusive } from '@/ui/useExclusive';
import { MemberPreview } from './MemberPreview';
import { useMemberViews } from './memberViews';

/**
 * One shared array, so that useMemberViews gets the same reference at every render while members
 * is null; a literal there would be a new array each time.
 */
const NO_MEMBERS: ImGroupMember[] = [];

/**
 * Three sections with one row each. The "as const" keeps the variants as literal types, where a
 * plain array would make them mere strings.
 */
function ProfileSkeleton() {
  return (
    <div className="vq-page__pad" data-testid="group-profile-skeleton">
      {(['conversation', 'contact', 'setting'] as const).map((variant) => (
        <ListSection key={variant}>
          <SkeletonList variant={variant} count={1} />
        </ListSection>
      ))}
    </div>
  );
}

function GroupCards({ group, members }: { group: GroupView; members: ImGroupMember[] | null }) {
  const { t } = useTranslation(MOBILE_NS);
  const views = useMemberViews(members ?? NO_MEMBERS, group.ownerUserID);
  const { groupID, groupName, faceURL, createTime, memberCount } = group;
  // The replacement is for the title only; Avatar still gets groupName as it is, blank or not.
  const name = isBlankName(groupName) ? t('uirUnnamedGroup') : groupName;
  // A createTime of 0 gives false, which React draws as nothing, so no date from 1970 appears. The
  // number of members comes from the group, not from the loaded views: with 5 views and a
  // memberCount of 120, the row says 120.
  return (
    <div className="vq-page__pad" data-testid="group-profile">
      <ListSection>
        <ListRow
          size="lg"
          leading={<Avatar id={groupID} name={groupName} src={faceURL} isGroup size="lg" />}
          title={<span data-testid="group-profile-name">{name}</span>}
          titleEmphasis
          subtitle={
            createTime > 0 && (
              <span className="vq-num" data-testid="group-profile-time">
                {formatDate(createTime)}
              </span>
            )
          }
        />
      </ListSection>
      {views.length > 0 && (
        <ListSection testId="group-profile-members">
          <EntryRow
            label={t('groupMember')}
            value={<span className="vq-num">{t('nPerson', { v1: memberCount, count: memberCount })}</span>}
            chevron={false}
          />
          <MemberPreview members={views} memberCount={memberCount} />
        </ListSection>
      )}
      <ListSection>
        <EntryRow label={t('groupID')} value={<span className="vq-num">{groupID}</span>} chevron={false} />
      </ListSection>
    </div>
  );
}

function GroupAction({ groupID, joined }: { groupID: string; joined: boolean }) {
  const { t } = useTranslation(MOBILE_NS);
  const { busy, run } = useExclusive();
  // Entering goes through run, so busy can mark the button as loading. Applying only pushes a
  // page, with the ID encoded to remain one part of the path: "a/b" becomes "a%2Fb".
  const open = () => void run(() => enterGroupChat(groupID));
  return (
    <BottomBar plain>
      {joined ? (
        <Button size="lg" block loading={busy} onClick={open}>
          {t('enterGroup')}
        </Button>
      ) : (
        <Button size="lg" block onClick={() => pushPage(`/verify/group/${encodeURIComponent(groupID)}`)}>
          {t('applyJoin')}
        </Button>
      )}
    </BottomBar>
  );
}

/** A group as somebody sees it who has found it. */
export default function GroupProfilePage() {
  const { groupID } = useRouteParams();
  const { group, members, phase, joined, retry } = useGroupProfile(groupID);
  // The check for undefined also narrows the type of group for GroupCards. A 'ready' phase without
  // a group still shows the skeleton.
  const isReady = phase === 'ready' && group !== undefined;

  // The bar tests joined against undefined, not for truth: false must still draw it, with the
  // button for applying.
  return (
    <>
      <TopBar back />
      {phase === 'error' ? (
        <EmptyBlock
          icon={<CloudOff className="vq-icon" />}
          titleKey="uirGroupProfileLoadFailed"
          descriptionKey="uirLoadFailedDesc"
          action={{ labelKey: 'retry', icon: <RotateCw className="vq-icon" />, onClick: retry }}
          centerIn="remaining"
        />
      ) : (
        <main className="vq-scroll">
          {isReady ? <GroupCards group={group} members={members} /> : <ProfileSkeleton />}
        </main>
      )}
      {isReady && joined !== undefined && <GroupAction groupID={groupID} joined={joined} />}
    </>
  );
}
