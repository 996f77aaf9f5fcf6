import { CloudOff } from 'lucide-react';
import type { ReactNode, Ref } from 'react';
import { useTranslation } from 'react-i18next';
import { useRetryOnReconnect } from '@/base/useRetryOnReconnect';
import { MOBILE_NS } from '@/i18n/i18n';
import { usePageVisible } from '@/mobile/shell/frame/pageContext';
import { useSelfUserID } from '@/store/useUserStore';
import { AsyncView } from '@/ui/AsyncView';
import type { EmptyBlockProps } from '@/ui/EmptyBlock';
import { InlineNotice } from '@/ui/InlineNotice';
import { PagedFooter } from '@/ui/PagedFooter';
import { PullToRefresh } from '@/ui/PullToRefresh';
import { CommentSheet, useCommentSheet } from './CommentSheet';
import './feed.css';
import { MomentCard } from './MomentCard';
import { MomentsSkeleton } from './MomentsSkeleton';
import type { MomentList } from './momentsState';
import { momentsStore } from './momentsStore';
import { useGrowingCount } from './useGrowingCount';

/** Says that what is shown is old. */
export function OfflineNotice({ onRetry }: { onRetry: () => void }) {
  const { t } = useTranslation(MOBILE_NS);
  return (
    <div className="vq-feed__notice">
      <InlineNotice
        tone="warning"
        icon={<CloudOff className="vq-icon" />}
        text={t('uirMomentsOfflineBanner')}
        action={{ label: t('retry'), onPress: onRetry }}
      />
    </div>
  );
}

interface MomentFeedProps {
  listKey: string;
  list: MomentList;
  slot: string;
  /** What belongs above the posts is still to come: all appears together. */
  isWaiting?: boolean;
  /** before the posts of the list, also when there are none */
  pinnedIDs?: readonly string[];
  above?: ReactNode;
  /** over the top of the list */
  floating?: ReactNode;
  focusID?: string;
  isAuthorTappable?: boolean;
  empty: EmptyBlockProps;
  onRefresh: () => Promise<void>;
  scrollerRef?: Ref<HTMLDivElement>;
}

/** Posts to scroll through, with the bar in which they are commented on. */
export function MomentFeed(props: MomentFeedProps) {
  const { listKey, list, isWaiting, pinnedIDs = [], above, focusID, isAuthorTappable, onRefresh } = props;
  const { t } = useTranslation(MOBILE_NS);
  const selfID = useSelfUserID();
  const { target, open, close } = useCommentSheet();
  const retry = () => void onRefresh();
  const isVisible = usePageVisible();
  useRetryOnReconnect(list.offline && isVisible, () => momentsStore.catchUp(listKey));

  const cardsOf = (ids: readonly string[]) =>
    ids.map((id) => (
      <MomentCard
        key={id}
        id={id}
        selfID={selfID}
        isAuthorTappable={isAuthorTappable}
        isHighlighted={id === focusID}
        onComment={open}
      />
    ));
  const shownCount = useGrowingCount(list.ids.length);
  const hasPosts = list.ids.length > 0 || pinnedIDs.length > 0;
  const phase = isWaiting ? 'loading' : list.phase;
  const status = phase !== 'ready' ? phase : hasPosts ? 'data' : 'empty';
  const hasBlock = status === 'empty' || status === 'error';
  const head = (
    <>
      {pinnedIDs.length > 0 && cardsOf(pinnedIDs)}
      {above}
    </>
  );

  return (
    <>
      {list.offline && <OfflineNotice onRetry={retry} />}
      <div className="vq-feedwrap">
        {props.floating}
        <PullToRefresh onRefresh={onRefresh} scrollerRef={props.scrollerRef}>
          <AsyncView
            fill
            slot={props.slot}
            status={status}
            above={hasBlock && <div className="vq-feed vq-feed--above">{head}</div>}
            skeleton={
              <div className="vq-feed">
                <MomentsSkeleton />
              </div>
            }
            empty={props.empty}
            errorTitleKey="uirMomentsFirstScreenError"
            onRetry={retry}
          >
            <PagedFooter
              status={shownCount < list.ids.length ? 'loading' : list.more}
              onLoadMore={() => void momentsStore.retryMore(listKey)}
              endLabel={t('uirMomentsNoMore')}
            >
              <div className="vq-feed">
                {head}
                {cardsOf(list.ids.slice(0, shownCount))}
              </div>
            </PagedFooter>
          </AsyncView>
        </PullToRefresh>
      </div>
      <CommentSheet target={target} onClose={close} />
    </>
  );
}
