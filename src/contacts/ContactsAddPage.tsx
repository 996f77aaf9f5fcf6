import { SearchX } from 'lucide-react';
import { useEffect, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import type { FoundUser } from '@/api/userApi';
import { MOBILE_NS } from '@/i18n/i18n';
import type { ImGroup } from '@/im/types';
import { usePageContext, useRouteParams } from '@/mobile/shell/frame/pageContext';
import { pushPage } from '@/mobile/shell/frame/useNavStore';
import { displayNameOf } from '@/store/displayNames';
import { useReloadHold } from '@/store/reloadHold';
import { findFriend, useContactStore } from '@/store/useContactStore';
import { Avatar } from '@/ui/Avatar';
import { EmptyBlock } from '@/ui/EmptyBlock';
import { EntryRow } from '@/ui/EntryRow';
import { ListSection } from '@/ui/ListSection';
import { SearchField } from '@/ui/SearchField';
import { TopBar } from '@/ui/TopBar';
import './contactsAddPage.css';
import { enterGroupChat } from './enterGroupChat';
import { openProfile } from './profilePath';
import { useContactSearch } from './useContactSearch';

const TEXTS = {
  user: {
    title: 'addFriend',
    placeholder: 'addFriendHint',
    hint: 'uirAddFriendScopeHint',
    emptyTitle: 'noFoundUser',
    emptyText: 'uirAddFriendNotFoundDesc',
  },
  group: {
    title: 'uirJoinGroup',
    placeholder: 'addGroupHint',
    hint: 'uirJoinGroupScopeHint',
    emptyTitle: 'noFoundGroup',
    emptyText: 'uirJoinGroupNotFoundDesc',
  },
} as const;

/** Says by what the person was found, and whether they are a friend already. */
function UserRow({ user, keyword }: { user: FoundUser; keyword: string }) {
  const { t } = useTranslation(MOBILE_NS);
  const { userID, nickname, faceURL, account } = user;
  const isFriend = useContactStore(({ friendList }) => findFriend(friendList, userID) !== undefined);
  const match =
    keyword === userID
      ? t('uirLabelValue', { v1: t('userID'), v2: userID })
      : t('uirLabelValue', { v1: t('account'), v2: account || keyword });
  return (
    <EntryRow
      testId="contacts-add-user-row"
      leading={<Avatar id={userID} name={nickname} src={faceURL} size="md" />}
      label={displayNameOf({ userID, nickname })}
      subtitle={isFriend ? `${match} · ${t('uirAlreadyFriend')}` : match}
      onClick={() => openProfile(userID)}
    />
  );
}

function GroupRow({ group: { groupID, groupName, faceURL } }: { group: ImGroup }) {
  const { t } = useTranslation(MOBILE_NS);
  const isJoined = useContactStore(({ groupList }) => groupList.some((group) => group.groupID === groupID));
  const open = () => {
    if (!isJoined) pushPage(`/group-profile/${encodeURIComponent(groupID)}`);
    else void enterGroupChat(groupID);
  };
  return (
    <EntryRow
      testId="contacts-add-group-row"
      leading={<Avatar id={groupID} name={groupName} src={faceURL} isGroup size="md" />}
      label={groupName || groupID}
      subtitle={t('uirLabelValue', { v1: t('groupID'), v2: groupID })}
      onClick={open}
    />
  );
}

/** Finds somebody by their user name, or a group by its ID. */
export default function ContactsAddPage() {
  const { t } = useTranslation(MOBILE_NS);
  const { type, keyword: routeKeyword } = useRouteParams();
  const kind = type === 'group' ? 'group' : 'user';
  const texts = TEXTS[kind];
  const { status, busy, keyword, users, groups, search, clear } = useContactSearch(kind);
  const searchAtFirst = useRef(() => void search(routeKeyword));
  useEffect(() => searchAtFirst.current(), []);
  // The ID is often fetched from another app.
  useReloadHold(usePageContext().active);

  return (
    <>
      <TopBar back title={t(texts.title)} />
      <div className="vq-addc__head">
        <SearchField
          value={routeKeyword}
          placeholder={t(texts.placeholder)}
          autoFocus
          busy={busy}
          onQuery={(text) => {
            if (!text) clear();
          }}
          onSubmit={(text) => void search(text)}
        />
        <p className="vq-addc__hint" data-vq-role="contacts-add-hint">
          {t(texts.hint)}
        </p>
      </div>
      <main className="vq-addc__body" data-vq-role="contacts-add-body">
        {status === 'empty' && (
          <EmptyBlock icon={<SearchX />} titleKey={texts.emptyTitle} descriptionKey={texts.emptyText} />
        )}
        {status === 'ok' && (
          <div className="vq-scroll">
            <div className="vq-page__pad">
              <ListSection inset="avatar">
                {users.map((user) => (
                  <UserRow key={user.userID} user={user} keyword={keyword} />
                ))}
                {groups.map((group) => (
                  <GroupRow key={group.groupID} group={group} />
                ))}
              </ListSection>
            </div>
          </div>
        )}
      </main>
    </>
  );
}
