/*
 * Lists the members of a group, and in transfer mode makes a tap the choice of a new owner. Loaded
 * pages and search hits take the same path through useMemberViews and renderMember; a non-empty
 * query decides which of the two feeds it, and the mode decides whether a tap opens the member or
 * starts the transfer. Paging, searching and transferring each keep their state in a hook of their
 * own, and the page joins them.
 */
import { Ellipsis, SearchX, UserMinus, UserPlus, UsersRound } from 'lucide-react';
import { useCallback, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { listStatusOf } from '@/contacts/ApplicationRow';
import { showRelationFailure } from '@/contacts/relationFailure';
import { useOpenMember } from '@/contacts/useOpenMember';
import { MOBILE_NS, tMobile } from '@/i18n/i18n';
import { useBarColors } from '@/mobile/shell/frame/barColors';
import { useRouteParams, useRouteQuery } from '@/mobile/shell/frame/pageContext';
import { useClosePage } from '@/mobile/shell/frame/useClosePage';
import { transferGroupOwnership } from '@/store/groupOperations';
import { useGroupMembers } from '@/store/groupViews';
import { useSelfGroupRole } from '@/store/selfGroupRole';
import { useSelfUserID } from '@/store/useUserStore';
import { AsyncView } from '@/ui/AsyncView';
import { EmptyBlock } from '@/ui/EmptyBlock';
import { showActionSheet, showConfirm } from '@/ui/feedback';
import { IconButton } from '@/ui/IconButton';
import { PagedFooter, type PagedStatus } from '@/ui/PagedFooter';
import { SearchField } from '@/ui/SearchField';
import { SkeletonList } from '@/ui/Skeleton';
import { TopBar } from '@/ui/TopBar';
import { useExclusive } from '@/ui/useExclusive';
import './groupMembersPage.css';
import { groupPagePath } from './groupPaths';
import { MemberRow } from './MemberRow';
import { addMembers, removeMembers } from './memberChanges';
import { type MemberView, useMemberViews } from './memberViews';
import { RowList } from './RowList';
import { useMemberSearch } from './useMemberSearch';
import { useRestrictedPage } from './useRestrictedPage';

/**
 * Milliseconds of rest before SearchField passes the query on, so that quick typing does not start
 * a search at each letter.
 */
const SEARCH_PAUSE_MS = 250;

/** Where the list of members stands with its next page. */
function useMemberPages(groupID: string) {
  const { phase, items, hasMore, loadMore, reload } = useGroupMembers(groupID);
  // Covers only the loading of further pages; how the list as a whole stands is told by phase.
  const [loading, setLoading] = useState<'idle' | 'loading' | 'error'>('idle');
  const loadNext = async () => {
    setLoading('loading');
    try {
      await loadMore();
      setLoading('idle');
    } catch (error) {
      // The failure ends here and becomes a state for the footer, as the caller drops the promise.
      // Another call of loadNext sets it back to 'loading'.
      console.warn('[groups] loading more members failed', error);
      setLoading('error');
    }
  };
  // No further page outranks the local state: with hasMore false the footer gets 'end', even if
  // loading is still 'idle' or 'error'.
  const paging: PagedStatus = hasMore ? loading : 'end';
  return { phase, items, paging, loadNext, reload };
}

/**
 * Given as overrides when a transfer fails, so that these two codes get texts of their own.
 */
const TRANSFER_ERROR_KEYS = { 1002: 'uirGroupOwnerUnfit', 1203: 'uirGroupPersonLeft' };

/** Gives the group away after a question. */
function useTransfer(groupID: string): (member: MemberView) => void {
  const { run } = useExclusive();
  const closePage = useClosePage(groupPagePath(groupID, 'manage'));
  // Keeps the same function until one of the dependencies changes. The page builds renderMember on
  // it, so a new function here would mean a new row renderer too.
  return useCallback(
    ({ id, name }) =>
      void run(async () => {
        // The question is asked inside run, so the exclusive stretch reaches from the tap over the
        // dialog to the end of the transfer.
        const isSure = await showConfirm({
          title: tMobile('confirmTransferGroupToUser', { v1: name }),
          okText: tMobile('confirm'),
          danger: true,
        });
        if (!isSure) return;
        try {
          await transferGroupOwnership(groupID, id);
          // Only after a successful transfer; a refusal or a failure leaves the list open for
          // another choice.
          closePage();
        } catch (error) {
          showRelationFailure('transferring', error, { overrides: TRANSFER_ERROR_KEYS });
        }
      }),
    [groupID, run, closePage],
  );
}

/**
 * Offers adding to whoever opens the menu, and removing only with isManager. As this is no
 * component and cannot use the translation hook, tMobile looks the labels up at each call.
 */
function showMemberMenu(groupID: string, isManager: boolean): void {
  const add = {
    label: tMobile('addMember'),
    icon: <UserPlus className="vq-icon" />,
    onSelect: () => void addMembers(groupID),
  };
  const remove = {
    label: tMobile('delMember'),
    icon: <UserMinus className="vq-icon" />,
    onSelect: () => void removeMembers(groupID),
  };
  showActionSheet({ items: isManager ? [add, remove] : [add] });
}

/** Everybody in a group; with "?mode=transfer" one of them is chosen as its new owner. */
export default function GroupMembersPage() {
  const { t } = useTranslation(MOBILE_NS);
  const { groupID } = useRouteParams();
  const isTransfer = useRouteQuery().get('mode') === 'transfer';
  const role = useSelfGroupRole(groupID);
  const selfID = useSelfUserID();
  const openMember = useOpenMember(groupID);
  const pages = useMemberPages(groupID);
  const search = useMemberSearch(groupID);
  const transfer = useTransfer(groupID);
  const isSearching = search.query !== '';
  // One call with a chosen source instead of a call in each branch, since hooks must run in the
  // same order at every render.
  const views = useMemberViews(isSearching ? search.hits : pages.items);
  // Nobody can hand the group to themselves. With views a, b and c and selfID b, transfer mode
  // leaves a and c; if b was the only one, the list counts as empty.
  const members = isTransfer ? views.filter(({ id }) => id !== selfID) : views;
  const mayStay = useRestrictedPage(groupID, 'members');
  useBarColors({ bottom: '--vrel-bg-page' });

  const view = useCallback(({ id }: MemberView) => openMember(id, { groupID }), [openMember, groupID]);
  const onOpen = isTransfer ? transfer : view;
  const renderMember = useCallback((member: MemberView) => <MemberRow member={member} onOpen={onOpen} />, [onOpen]);
  // An unknown role has to hide the menu: the button passes role !== 'member' as isManager, so
  // 'unknown' would be taken for a manager and offered removing.
  const hasMenu = !isTransfer && mayStay && role !== 'unknown';

  // Hits are asked for first, so they stay visible while another search is busy. Without hits, a
  // busy search draws nothing, and only a finished one says that nothing was found.
  const results = () => {
    if (members.length > 0) {
      return <RowList items={members} query={search.query} renderItem={renderMember} ariaLabel={t('groupMember')} />;
    }
    if (search.busy) return null;
    return (
      <div className="vq-rowpage" data-testid="members-no-result">
        <EmptyBlock icon={<SearchX />} titleKey="uirSearchNoResultTitle" centerIn="remaining" />
      </div>
    );
  };

  // Search results go round AsyncView, so the phase of the paged list has no say in them. They get
  // no footer either, because the paging belongs to the other list.
  return (
    <>
      <TopBar
        back
        title={t('groupMember')}
        right={
          hasMenu && (
            <IconButton label={t('uirMomentsMoreActions')} onClick={() => showMemberMenu(groupID, role !== 'member')}>
              <Ellipsis className="vq-icon" />
            </IconButton>
          )
        }
      />
      <div className="vq-gmembers__search">
        <SearchField
          placeholder={t('searchMembers')}
          debounceMs={SEARCH_PAUSE_MS}
          busy={search.busy}
          onQuery={(query) => void search.find(query)}
        />
      </div>
      <main className="vq-rowpage" data-testid="group-members">
        {isSearching ? (
          results()
        ) : (
          <AsyncView
            fill
            slot="group-members"
            status={listStatusOf(pages.phase, members.length)}
            skeleton={<SkeletonList variant="contact" />}
            empty={{ icon: <UsersRound />, titleKey: 'uirGroupMembersEmpty' }}
            errorTitleKey="uirMemberListLoadFailed"
            onRetry={() => void pages.reload().catch(() => {})}
          >
            <RowList
              items={members}
              renderItem={renderMember}
              ariaLabel={t('groupMember')}
              footer={<PagedFooter status={pages.paging} onLoadMore={() => void pages.loadNext()} />}
            />
          </AsyncView>
        )}
      </main>
    </>
  );
}
