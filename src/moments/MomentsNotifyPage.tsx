import { useTranslation } from 'react-i18next';
import type { MomentNotification } from '@/api/momentsApi';
import { resolveImageUrl } from '@/format/mediaUrl';
import { MOBILE_NS } from '@/i18n/i18n';
import { useBarColors } from '@/mobile/shell/frame/barColors';
import { popPage } from '@/mobile/shell/frame/useNavStore';
import { AsyncView } from '@/ui/AsyncView';
import { Avatar } from '@/ui/Avatar';
import { PagedFooter } from '@/ui/PagedFooter';
import { PullToRefresh } from '@/ui/PullToRefresh';
import { TopBar } from '@/ui/TopBar';
import { OfflineNotice } from './MomentFeed';
import { MomentsSkeleton } from './MomentsSkeleton';
import './momentsNotifyPage.css';
import { useMomentAuthor } from './momentsHooks';
import { setPendingMomentFocus } from './momentsStore';
import { useMomentAge } from './useMomentAge';
import { useNotificationList } from './useNotificationList';

const THUMB_PX = 48;

const ACTION_KEYS = {
  like: 'uirMomentsNotifyLiked',
  comment: 'uirMomentsNotifyCommented',
  reply: 'uirMomentsNotifyReplied',
} as const satisfies Record<MomentNotification['type'], string>;

function PostThumb({ momentThumb, momentDigest }: MomentNotification) {
  if (momentThumb) {
    return (
      <span className="vq-mnote__post">
        <img src={resolveImageUrl(momentThumb, { use: 'thumb', px: THUMB_PX })} alt="" draggable={false} />
      </span>
    );
  }
  return (
    momentDigest && (
      <span className="vq-mnote__digest">
        <span className="vq-cut2">{momentDigest}</span>
      </span>
    )
  );
}

function NotificationRow({ notification }: { notification: MomentNotification }) {
  const { t } = useTranslation(MOBILE_NS);
  const { type, actor, content, createdAt, momentID } = notification;
  const { name, faceURL } = useMomentAuthor(actor);
  const age = useMomentAge(createdAt);
  const action = t(ACTION_KEYS[type] ?? ACTION_KEYS.comment);
  const said = type !== 'like' && content;
  const openPost = () => {
    setPendingMomentFocus(momentID);
    popPage();
  };
  return (
    <button
      type="button"
      className="vq-mnote"
      data-vq-role="moments-notify-row"
      aria-label={[`${name} ${action}`, said, age].filter(Boolean).join(', ')}
      onClick={openPost}
    >
      <Avatar size="md" id={actor.userID} name={name} src={faceURL} />
      <span className="vq-mnote__main">
        <span className="vq-mnote__line">
          <span className="vq-mnote__name vq-cut">{name}</span>
          <span className="vq-mnote__age">{age}</span>
        </span>
        <span className="vq-mnote__did">{action}</span>
        {said && <span className="vq-mnote__said vq-cut2">{said}</span>}
      </span>
      <PostThumb {...notification} />
    </button>
  );
}

/** Likes, comments and replies; a tap leads back to the feed, to the post. */
export default function MomentsNotifyPage() {
  const { t } = useTranslation(MOBILE_NS);
  const { items, isPending, isOffline, more, refresh, loadMore } = useNotificationList();
  const bare = isPending ? 'loading' : 'error';
  useBarColors({ bottom: '--vrel-bg-page' });
  return (
    <>
      <TopBar back title={t('uirMomentsNotifyTitle')} />
      {isOffline && <OfflineNotice onRetry={() => void refresh()} />}
      <PullToRefresh onRefresh={refresh}>
        <AsyncView
          fill
          slot="moments-notify"
          status={items ? (items.length > 0 ? 'data' : 'empty') : bare}
          skeleton={
            <div className="vq-feed">
              <MomentsSkeleton count={4} />
            </div>
          }
          empty={{
            art: 'notification',
            titleKey: 'uirMomentsNotifyEmptyTitle',
            descriptionKey: 'uirMomentsNotifyEmptyDesc',
          }}
          errorTitleKey="uirMomentsFirstScreenError"
          onRetry={() => void refresh()}
        >
          <div className="vq-mnotes">
            <PagedFooter status={more} onLoadMore={() => void loadMore()} endLabel={t('uirMomentsNotifyNoMore')}>
              <div className="vq-mnotes__card">
                {items?.map((notification) => (
                  <NotificationRow key={notification.id} notification={notification} />
                ))}
              </div>
            </PagedFooter>
          </div>
        </AsyncView>
      </PullToRefresh>
    </>
  );
}
