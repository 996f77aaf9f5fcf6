/*
 * Lays out the tab that lists the chats: a bar with search and the menu for new entries, an
 * optional notice, and the list inside a scroller that can be pulled to refresh. Two separate
 * states drive the list. The phase decides whether the whole area shows a skeleton, an empty page,
 * an error or the chats, while the paging status concerns only the footer that loads further
 * chats. Data comes from the conversation store and its hooks, and the page itself keeps nothing
 * but the paging status.
 */
import { BellRing, Plus, UserPlus } from 'lucide-react';
import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { HomeSearch } from '@/components/HomeSearch';
import { openAddFriend, showNewEntryMenu } from '@/contacts/newEntryMenu';
import {
  loadMoreConversations,
  reloadConversationList,
  retryConnectionAndReload,
  useConversationList,
  useConversationListLoaded,
} from '@/conversations/conversationList';
import { MOBILE_NS } from '@/i18n/i18n';
import { useBarColors } from '@/mobile/shell/frame/barColors';
import { useScrollToTopOnTabTap } from '@/mobile/shell/frame/tabReselect';
import { useNotifyBanner } from '@/notifications/notifyBanner';
import { useConversationStore } from '@/store/useConversationStore';
import { AsyncView } from '@/ui/AsyncView';
import { IconButton } from '@/ui/IconButton';
import { InlineNotice } from '@/ui/InlineNotice';
import { PagedFooter, type PagedStatus } from '@/ui/PagedFooter';
import { PullToRefresh } from '@/ui/PullToRefresh';
import { SkeletonList } from '@/ui/Skeleton';
import { TopBar } from '@/ui/TopBar';
import { ConversationList } from './ConversationList';
import { FirstFriendHint } from './FirstFriendHint';
import { LIST_PHASE_STATES, useConversationListPhase } from './listPhase';

/**
 * Defined outside the component so that each render hands useBarColors the same object.
 */
const CHATS_BAR_COLORS = { top: '--vrel-surface-bar', bottom: '--vrel-surface-tab-bar' } as const;

/** Asks for the permission to notify, once there has been something to notify of. */
function NotifyBanner() {
  const { t } = useTranslation();
  // The hook decides when the notice is due; this component only draws it and passes on the two
  // answers, allow and close.
  const { visible, allow, close } = useNotifyBanner();
  // Has to stay below the hooks, which must run in the same order on every render.
  if (!visible) return null;
  return (
    <div className="vq-chats__notice" data-vq-role="notify-banner">
      <InlineNotice
        tone="brand"
        icon={<BellRing className="vq-icon" />}
        text={t('notifyBanner.text')}
        action={{ label: t('pwa.notifAllow'), onPress: () => void allow() }}
        onClose={close}
        closeLabel={t('close')}
      />
    </div>
  );
}

/** Loads page after page of the chats; a list that was loaded anew pages anew. */
function useConversationPaging() {
  // "idle" means that more may be asked for, "end" that the last load reported nothing further.
  const [status, setStatus] = useState<PagedStatus>('idle');
  // Only a change of this value matters. It sets the status back to "idle", so a list that had
  // stopped at "end" or "error" can page again after being reloaded.
  const freshLoads = useConversationStore((state) => state.freshLoads);
  // biome-ignore lint/correctness/useExhaustiveDependencies: every fresh load is a reason
  useEffect(() => setStatus('idle'), [freshLoads]);

  const loadMore = async () => {
    setStatus('loading');
    const mayHaveMore = await loadMoreConversations();
    // Read from the store after the await, because a value taken during rendering would date from
    // before this load.
    const hasFailed = useConversationStore.getState().conversationLoadFailed;
    // Failure is checked first: if the load failed, the status is "error" whatever mayHaveMore
    // says, so a failed page is not mistaken for the end of the list.
    setStatus(hasFailed ? 'error' : mayHaveMore ? 'idle' : 'end');
  };
  return { status, loadMore };
}

/** The first tab: every chat, the latest on top. */
export default function ChatsPage() {
  const { t } = useTranslation(MOBILE_NS);
  // Translated through LIST_PHASE_STATES into the status that AsyncView understands; the footer's
  // status plays no part in it.
  const phase = useConversationListPhase();
  const conversations = useConversationList();
  // Given to the footer as `paging`, separately from its status, because that status starts as
  // "idle" even before the list has been loaded.
  const isLoaded = useConversationListLoaded();
  const { status, loadMore } = useConversationPaging();
  // The same ref goes to PullToRefresh as its scroller, so tapping the tab again and pulling down
  // act on one element.
  const scrollerRef = useScrollToTopOnTabTap<HTMLDivElement>('chats');
  useBarColors(CHATS_BAR_COLORS);

  // The bar and the notice stand outside PullToRefresh and so are not part of its content. Pulling
  // reloads just the list, while the retry on the error page also retries the connection. The hint
  // about a first friend is inside AsyncView but outside the footer, so it does not belong to the
  // paged content.
  return (
    <>
      <TopBar
        center={<HomeSearch />}
        right={
          <IconButton label={t('uirNewEntryMenu')} onClick={showNewEntryMenu}>
            <Plus className="vq-icon" />
          </IconButton>
        }
      />
      <NotifyBanner />
      <PullToRefresh
        onRefresh={reloadConversationList}
        scrollerRef={scrollerRef}
        scrollerClassName="vq-chats__body"
        scrollerRole="chats-scroller"
      >
        <AsyncView
          fill
          slot="conversation-list"
          status={LIST_PHASE_STATES[phase]}
          skeleton={<SkeletonList variant="conversation" count={6} />}
          empty={{
            art: 'conversation',
            titleKey: 'uirEmptyConversationTitle',
            descriptionKey: 'uirEmptyConversationDesc',
            action: { labelKey: 'addFriend', icon: <UserPlus className="vq-icon" />, onClick: openAddFriend },
          }}
          errorTitleKey="uirConversationLoadFailed"
          // each sync reads the list anew
          onlyByTap
          onRetry={() => void retryConnectionAndReload()}
        >
          <PagedFooter status={status} paging={isLoaded} onLoadMore={() => void loadMore()}>
            <ConversationList conversations={conversations} />
          </PagedFooter>
          <FirstFriendHint />
        </AsyncView>
      </PullToRefresh>
    </>
  );
}
