import { Images, RefreshCw, SquarePen } from 'lucide-react';
import { type RefObject, useEffect, useLayoutEffect, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { useStore } from 'zustand';
import { formatBadgeCount } from '@/format/fileSize';
import { MOBILE_NS } from '@/i18n/i18n';
import { usePageVisible } from '@/mobile/shell/frame/pageContext';
import { pushPage } from '@/mobile/shell/frame/useNavStore';
import { useSelfInfo } from '@/store/entityViews';
import { useMomentNotifyStore } from '@/store/useMomentNotifyStore';
import { selfUserID } from '@/store/useUserStore';
import { Avatar } from '@/ui/Avatar';
import { IconButton } from '@/ui/IconButton';
import { TopBar } from '@/ui/TopBar';
import { FeedPill } from './FeedPill';
import { MomentFeed } from './MomentFeed';
import { latestOtherMomentAt, markMomentsShown } from './momentsBadge';
import { useMomentList, usePinnedMoments } from './momentsHooks';
import { FEED_KEY, userListKey } from './momentsState';
import { momentsStore } from './momentsStore';
import { useLocatedMoment } from './useLocatedMoment';

const PINNED_COLLAPSED_COUNT = 3;
const NEW_POSTS_POLL_MS = 60_000;

/** While the feed is looked at: what friends said about one's posts, and whether there are new ones. */
function useFeedNews(): void {
  const isVisible = usePageVisible();
  const hasBeenSeen = useRef(false);
  useEffect(() => {
    if (!isVisible) return;
    void useMomentNotifyStore.getState().refresh();
    // the first time the list itself is loaded
    if (hasBeenSeen.current) void momentsStore.checkNewPosts();
    hasBeenSeen.current = true;
    const timer = setInterval(() => void momentsStore.checkNewPosts(), NEW_POSTS_POLL_MS);
    return () => clearInterval(timer);
  }, [isVisible]);

  const noticeCount = useMomentNotifyStore((state) => state.newSignalSeq);
  const shownNoticeCount = useRef(noticeCount);
  useEffect(() => {
    if (!isVisible || noticeCount === shownNoticeCount.current) return;
    shownNoticeCount.current = noticeCount;
    // a notice does not say which post was liked or commented on
    void momentsStore.refreshListAnew(userListKey(selfUserID()));
  }, [isVisible, noticeCount]);
}

/** Whoever has just posted comes back to the top of the feed. */
function useTopAfterPosting(scroller: RefObject<HTMLElement | null>, firstID: string | undefined): void {
  const before = useRef(firstID);
  useLayoutEffect(() => {
    const { byId } = momentsStore.getState();
    const first = byId[firstID ?? ''];
    const earlier = byId[before.current ?? ''];
    before.current = firstID;
    const isOwn = first?.author.userID === selfUserID();
    if (first && earlier && isOwn && first.createdAt > earlier.createdAt) scroller.current?.scrollTo({ top: 0 });
  }, [scroller, firstID]);
}

/** The dot must not come back for what the user has just read. */
function useReadPosts(): void {
  const isVisible = usePageVisible();
  const newestAt = useStore(momentsStore, ({ lists, pinned, byId }) =>
    latestOtherMomentAt(
      [...(lists[FEED_KEY]?.ids ?? []), ...pinned.ids].flatMap((id) => byId[id] ?? []),
      selfUserID(),
    ),
  );
  useEffect(() => {
    if (isVisible && newestAt > 0) markMomentsShown(newestAt);
  }, [isVisible, newestAt]);
}

function MoreFromOfficial({ count, expanded }: { count: number; expanded: boolean }) {
  const { t } = useTranslation(MOBILE_NS);
  return (
    <button
      type="button"
      className="vq-feed__official"
      data-vq-role="moments-pinned-more"
      aria-expanded={expanded}
      onClick={() => momentsStore.togglePinnedExpanded()}
    >
      {expanded ? t('uirMomentsCollapse') : t('uirMomentsPinnedViewMore', { n: count })}
    </button>
  );
}

function NotificationsPill() {
  const { t } = useTranslation(MOBILE_NS);
  const unreadCount = useMomentNotifyStore((state) => state.unreadCount);
  const actors = useMomentNotifyStore((state) => state.actors);
  if (unreadCount === 0) return null;
  return (
    <FeedPill
      marker="moments-notify-pill"
      label={t('uirMomentsNotifyCapsule', { n: formatBadgeCount(unreadCount) })}
      faces={actors}
      onClick={() => pushPage('/moments/notify')}
    />
  );
}

/** What friends post, under the announcements of the official account. */
export default function MomentsPage() {
  const { t } = useTranslation(MOBILE_NS);
  const { userID, nickname, faceURL } = useSelfInfo();
  const list = useMomentList(FEED_KEY);
  const { ids: pinnedIDs, expanded, isSettled } = usePinnedMoments();
  const newPosts = useStore(momentsStore, (state) => state.newPosts);
  const scroller = useRef<HTMLDivElement>(null);
  const focusID = useLocatedMoment(scroller, list.phase === 'ready');
  useFeedNews();
  useReadPosts();
  useTopAfterPosting(scroller, list.ids[0]);

  const showNewPosts = async () => {
    await momentsStore.consumeNewPosts();
    scroller.current?.scrollTo({ top: 0, behavior: 'smooth' });
  };

  return (
    <>
      <TopBar
        back
        title={t('uirFriendsMoments')}
        right={
          <>
            <IconButton
              label={t('uirMomentsMyTitle')}
              testId="moments-self"
              onClick={() => userID && pushPage(`/moments/user/${encodeURIComponent(userID)}`)}
            >
              <Avatar size="sm" id={userID} name={nickname} src={faceURL} />
            </IconButton>
            <IconButton label={t('uirMomentsPost')} testId="moments-post" onClick={() => pushPage('/moments/compose')}>
              <SquarePen className="vq-icon" />
            </IconButton>
          </>
        }
      />
      <MomentFeed
        listKey={FEED_KEY}
        list={list}
        slot="moments-feed"
        isWaiting={!isSettled}
        pinnedIDs={expanded ? pinnedIDs : pinnedIDs.slice(0, PINNED_COLLAPSED_COUNT)}
        above={
          <>
            {pinnedIDs.length > PINNED_COLLAPSED_COUNT && (
              <MoreFromOfficial count={pinnedIDs.length} expanded={expanded} />
            )}
            <NotificationsPill />
          </>
        }
        floating={
          newPosts && (
            <FeedPill
              floating
              marker="moments-new-posts"
              icon={<RefreshCw className="vq-icon" />}
              label={t('uirMomentsNewPosts')}
              ariaLabel={t('uirMomentsNewSemantics')}
              onClick={() => void showNewPosts()}
            />
          )
        }
        focusID={focusID}
        empty={{
          icon: <Images className="vq-icon" />,
          titleKey: 'uirMomentsEmptyTitle',
          descriptionKey: 'uirMomentsEmptyDesc',
        }}
        onRefresh={momentsStore.refreshFeedAll}
        scrollerRef={scroller}
      />
    </>
  );
}
