import { Ban, MessageCircleMore, UserPlus, UserRoundPlus, UsersRound } from 'lucide-react';
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { HomeSearch } from '@/components/HomeSearch';
import { MOBILE_NS } from '@/i18n/i18n';
import { useBarColors } from '@/mobile/shell/frame/barColors';
import { useScrollToTopOnTabTap } from '@/mobile/shell/frame/tabReselect';
import { pushPage } from '@/mobile/shell/frame/useNavStore';
import { useVerifiedStore } from '@/store/useVerifiedStore';
import { Avatar } from '@/ui/Avatar';
import { EmptyBlock } from '@/ui/EmptyBlock';
import { EntryRow } from '@/ui/EntryRow';
import { IconButton } from '@/ui/IconButton';
import { IndexedList } from '@/ui/IndexedList';
import { InlineNotice } from '@/ui/InlineNotice';
import { ListRow } from '@/ui/ListRow';
import { PullToRefresh } from '@/ui/PullToRefresh';
import { SkeletonList } from '@/ui/Skeleton';
import { TopBar } from '@/ui/TopBar';
import { VerifiedBadge } from '@/ui/VerifiedBadge';
import type { ContactRow } from './contactIndex';
import './contactsPage.css';
import { openAddFriend, showNewEntryMenu } from './newEntryMenu';
import { openProfile } from './profilePath';
import { refreshContacts } from './refreshContacts';
import { useApplicationBadges } from './useApplicationBadges';
import { useContactIndex } from './useContactIndex';

const ENTRIES = [
  { path: '/contacts/friend-requests', labelKey: 'newFriend', Icon: UserRoundPlus, badge: 'friend' },
  { path: '/contacts/group-requests', labelKey: 'newGroupRequest', Icon: UsersRound, badge: 'group' },
  { path: '/contacts/groups', labelKey: 'myGroup', Icon: MessageCircleMore, badge: undefined },
  { path: '/contacts/blacklist', labelKey: 'blacklist', Icon: Ban, badge: undefined },
] as const;

function FixedEntries() {
  const { t } = useTranslation(MOBILE_NS);
  const badges = useApplicationBadges();
  return (
    <div className="vq-contacts__fixed" data-vq-role="contacts-fixed" data-center-exclude="true">
      {ENTRIES.map(({ path, labelKey, Icon, badge }) => (
        <EntryRow
          key={path}
          leading={<Avatar size="sm" icon={<Icon className="vq-icon" />} />}
          label={t(labelKey)}
          badgeCount={badge && badges[badge]}
          onClick={() => pushPage(path)}
        />
      ))}
    </div>
  );
}

function FriendRow({ friend: { userID, name, faceURL, deleted } }: { friend: ContactRow }) {
  const verified = useVerifiedStore((state) => state.isVerified(userID));
  return (
    <ListRow
      leading={<Avatar id={userID} name={name} src={faceURL} deleted={deleted} size="sm" />}
      title={name}
      titleAdornment={verified && <VerifiedBadge />}
      testId="friend-row"
      onClick={() => openProfile(userID)}
    />
  );
}

const renderFriend = (friend: ContactRow) => <FriendRow friend={friend} />;
const friendKey = ({ userID }: ContactRow) => userID;
/** The list itself shows that it could not be loaded. */
const refresh = () => refreshContacts().catch(() => {});

function ContactsBody() {
  const { t } = useTranslation(MOBILE_NS);
  const { phase, groups } = useContactIndex();
  const scrollerRef = useScrollToTopOnTabTap<HTMLDivElement>('contacts');
  const refreshing = (children: ReactNode) => (
    <PullToRefresh onRefresh={refresh} scrollerRef={scrollerRef} scrollerClassName="vq-contacts__state">
      {children}
    </PullToRefresh>
  );

  if (groups.length > 0) {
    return (
      <IndexedList
        groups={groups}
        renderItem={renderFriend}
        itemKey={friendKey}
        header={<FixedEntries />}
        ariaLabel={t('contacts')}
        onRefresh={refresh}
        scrollerRef={scrollerRef}
      />
    );
  }
  if (phase === 'ready') {
    return refreshing(
      <EmptyBlock
        art="contacts"
        titleKey="uirEmptyContactsTitle"
        descriptionKey="uirEmptyContactsDesc"
        action={{ labelKey: 'addFriend', icon: <UserPlus className="vq-icon" />, onClick: openAddFriend }}
        above={<FixedEntries />}
        centerIn="remaining"
      />,
    );
  }
  return refreshing(
    <>
      <FixedEntries />
      {phase === 'loading' ? (
        <SkeletonList variant="contact" avatar="sm" />
      ) : (
        <div className="vq-contacts__notice">
          <InlineNotice
            tone="danger"
            text={t('uirContactsLoadFailed')}
            action={{ label: t('retry'), onPress: () => void refresh() }}
          />
        </div>
      )}
    </>,
  );
}

/** The second tab: everybody the user knows. */
export default function ContactsPage() {
  const { t } = useTranslation(MOBILE_NS);
  useBarColors({ bottom: '--vrel-surface-tab-bar' });
  return (
    <>
      <TopBar
        title={t('contacts')}
        right={
          <IconButton label={t('uirNewEntryMenu')} onClick={showNewEntryMenu}>
            <UserPlus className="vq-icon" />
          </IconButton>
        }
      />
      <div className="vq-contacts__search">
        <HomeSearch />
      </div>
      <div className="vq-contacts__body" data-vq-role="contacts-body">
        <ContactsBody />
      </div>
    </>
  );
}
