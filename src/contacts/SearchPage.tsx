import { SearchX, UserPlus } from 'lucide-react';
import { type ReactNode, useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useRetryOnReconnect } from '@/base/useRetryOnReconnect';
import { MOBILE_NS } from '@/i18n/i18n';
import { useRouteParams } from '@/mobile/shell/frame/pageContext';
import { pushPage } from '@/mobile/shell/frame/useNavStore';
import { AsyncView } from '@/ui/AsyncView';
import { EntryRow } from '@/ui/EntryRow';
import { showToast } from '@/ui/feedback';
import { InlineNotice } from '@/ui/InlineNotice';
import { LineTabs } from '@/ui/LineTabs';
import { ListSection } from '@/ui/ListSection';
import { SearchField } from '@/ui/SearchField';
import { SkeletonList } from '@/ui/Skeleton';
import { TopBar } from '@/ui/TopBar';
import { FileHitRow, FriendHitRow, GroupHitRow, MessageHitRow } from './SearchRows';
import './searchPage.css';
import { MESSAGES_MAX, prepareMessageSearch } from './searchSources';
import { looksLikeAccountID } from './searchText';
import { type SearchResults, useSearch } from './useSearch';

type SearchKind = 'friends' | 'groups' | 'messages' | 'files';
type SearchTab = 'all' | SearchKind;

const KIND_KEYS: Record<SearchKind, string> = {
  friends: 'globalSearchContacts',
  groups: 'globalSearchGroup',
  messages: 'globalSearchChatHistory',
  files: 'globalSearchChatFile',
};
const KINDS: SearchKind[] = ['friends', 'groups', 'messages', 'files'];
const ALL_TAB_SECTION_LIMIT = 3;

/** Every hit of a kind as its row. */
function rowsOf(kind: SearchKind, results: SearchResults, keyword: string): ReactNode[] {
  switch (kind) {
    case 'friends':
      return results.friends.map((hit) => <FriendHitRow key={hit.userID} hit={hit} keyword={keyword} />);
    case 'groups':
      return results.groups.map((hit) => <GroupHitRow key={hit.groupID} hit={hit} keyword={keyword} />);
    case 'messages':
      return results.messages.map((hit) => <MessageHitRow key={hit.message.clientMsgID} hit={hit} keyword={keyword} />);
    case 'files':
      return results.files.map((hit) => <FileHitRow key={hit.message.clientMsgID} hit={hit} keyword={keyword} />);
  }
}

function FriendsRetry({ onRetry }: { onRetry: () => Promise<boolean> }) {
  const { t } = useTranslation(MOBILE_NS);
  useRetryOnReconnect(true, onRetry);
  const retry = async () => {
    if (!(await onRetry())) showToast(t('networkNotStable'), 'error');
  };
  return (
    <InlineNotice
      tone="danger"
      text={t('networkNotStable')}
      action={{ label: t('retry'), onPress: () => void retry() }}
    />
  );
}

function FindPeople({ keyword }: { keyword: string }) {
  const { t } = useTranslation(MOBILE_NS);
  return (
    <>
      <p className="vq-search__hint">{t('search.noFriends')}</p>
      <ListSection title={t('uirSearchFindPeopleSection')}>
        <div data-vq-role="search-add-friend">
          <EntryRow
            icon={<UserPlus className="vq-icon" />}
            label={t('uirSearchAddFriendAction', { v1: keyword })}
            onClick={() => pushPage(`/contacts-add/user/${encodeURIComponent(keyword)}`)}
          />
        </div>
      </ListSection>
    </>
  );
}

/** Finds people, groups, messages and files, everywhere or in one chat. */
export default function SearchPage() {
  const { t } = useTranslation(MOBILE_NS);
  const { conversationID } = useRouteParams();
  const { keyword, busy, results, search, retry, retryFriends } = useSearch(conversationID);
  useEffect(prepareMessageSearch, []);
  const [tab, setTab] = useState<SearchTab>('all');
  const scroller = useRef<HTMLElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another tab or search starts at its top
  useEffect(() => {
    scroller.current?.scrollTo(0, 0);
  }, [tab, keyword]);

  const shownKinds = KINDS.filter((kind) => tab === 'all' || tab === kind);
  const sections = results
    ? shownKinds.map((kind) => ({ kind, rows: rowsOf(kind, results, keyword) })).filter(({ rows }) => rows.length > 0)
    : [];
  const offersPeople =
    !conversationID &&
    !busy &&
    shownKinds.includes('friends') &&
    results?.friends.length === 0 &&
    !results.friendsFailed &&
    looksLikeAccountID(keyword);
  /** the tab of everything shows only the first of each kind */
  const isWhole = tab !== 'all' || Boolean(conversationID);
  const hasContent = sections.length > 0 || offersPeople;
  const isIdle = !busy && !results;

  const field = (
    <SearchField
      placeholder={t(conversationID ? 'uirSearchInChatHint' : 'search')}
      autoFocus
      busy={busy}
      onQuery={(text) => void search(text)}
      onSubmit={(text) => void search(text)}
    />
  );
  return (
    <>
      <TopBar back title={t('uirSearchInChat')} center={conversationID ? undefined : field} />
      {conversationID ? (
        <div className="vq-search__field">{field}</div>
      ) : (
        !isIdle && (
          <div data-vq-role="search-tabs">
            <LineTabs
              label={t('search')}
              value={tab}
              onChange={setTab}
              items={[
                { value: 'all', label: t('globalSearchAll') },
                ...KINDS.map((kind) => ({ value: kind, label: t(KIND_KEYS[kind]) })),
              ]}
            />
          </div>
        )
      )}
      {isIdle ? (
        <p className="vq-search__hint" data-vq-role="search-hint">
          {t(conversationID ? 'uirSearchInChatHint' : 'uirSearchScopeHint')}
        </p>
      ) : (
        <AsyncView
          fill
          slot="search"
          status={hasContent ? 'data' : busy ? 'loading' : results?.anyFailed ? 'error' : 'empty'}
          skeleton={<SkeletonList variant="conversation" card />}
          empty={{
            icon: <SearchX />,
            titleKey: conversationID ? 'uirSearchNoMessagesTitle' : 'uirSearchNoResultTitle',
            descriptionKey: results?.isLacking ? 'search.olderToCome' : 'uirSearchNoResultDesc',
          }}
          errorTitleKey="uirSearchFailed"
          onRetry={() => void retry()}
        >
          <main ref={scroller} className="vq-scroll" data-vq-role="search-body">
            <div className="vq-page__pad vq-search__results">
              {sections.map(({ kind, rows }) => (
                <div key={kind} className="vq-search__section">
                  {kind === 'friends' && results?.friendsFailed && <FriendsRetry onRetry={retryFriends} />}
                  <ListSection title={t(KIND_KEYS[kind])} inset="avatar">
                    {isWhole ? rows : rows.slice(0, ALL_TAB_SECTION_LIMIT)}
                    {!isWhole && rows.length > ALL_TAB_SECTION_LIMIT && (
                      <div data-vq-role="search-view-more">
                        <EntryRow action label={t('uirSearchViewMore')} onClick={() => setTab(kind)} />
                      </div>
                    )}
                  </ListSection>
                  {(kind === 'messages' || kind === 'files') && isWhole && rows.length >= MESSAGES_MAX && (
                    <p className="vq-search__hint">{t('search.newestOnly', { count: MESSAGES_MAX })}</p>
                  )}
                </div>
              ))}
              {offersPeople && <FindPeople keyword={keyword} />}
              {!busy && results?.isLacking && results.messages.length === 0 && (
                <p className="vq-search__hint">{t('search.olderToCome')}</p>
              )}
            </div>
          </main>
        </AsyncView>
      )}
    </>
  );
}
