import { History, SquareArrowOutUpRight, Trash2 } from 'lucide-react';
import { useState } from 'react';
import type { AiActivityItem } from '@/api/aiOpsApi';
import { openGroupConversation, openSingleChat } from '@/conversations/openChat';
import { formatClock, formatDayLabel } from '@/format/time';
import { tMobile } from '@/i18n/i18n';
import { useRouteQuery } from '@/mobile/shell/frame/pageContext';
import { pushPage } from '@/mobile/shell/frame/useNavStore';
import { displayNameOf } from '@/store/displayNames';
import { selfUserID } from '@/store/useUserStore';
import { AsyncView } from '@/ui/AsyncView';
import { showActionSheet, showConfirm, showToast } from '@/ui/feedback';
import { ListSection } from '@/ui/ListSection';
import { PagedFooter } from '@/ui/PagedFooter';
import { PullToRefresh } from '@/ui/PullToRefresh';
import { SkeletonList } from '@/ui/Skeleton';
import { showPicker } from '@/ui/showPicker';
import { TopBar } from '@/ui/TopBar';
import { useBottomFill } from '@/ui/useBottomFill';
import { useTexts } from '@/ui/useTexts';
import { ActivityRow } from './ActivityRow';
import { type ActivityFilter, deleteAiActivityEntry, useAiActivity } from './aiActivity';
import { FilterChipBar } from './FilterChipBar';
import { groupByDay } from './groupByDay';
import { useZombies } from './zombies';

const KIND_CHIPS = [
  { kind: '', label: 'uirAiActivityFilterAll' },
  { kind: 'group_message', label: 'uirAiOpsGroupMessages' },
  { kind: 'moment_comment', label: 'uirAiOpsMomentComments' },
  { kind: 'private_reply', label: 'uirAiOpsPrivateReplies' },
  { kind: 'dm_proactive', label: 'uirAdminAiProactiveLabel' },
] as const;

/** The keys of what is asked before something is deleted, without "Title" and "Body". */
const DELETE_TEXTS: Record<string, string> = {
  group_message: 'uirAiActivityDeleteMsg',
  moment_comment: 'uirAiActivityDeleteComment',
  dm_proactive: 'uirAiActivityDeleteDmProactive',
};

async function openInContext({ kind, aiUser, target, clientMsgID, deletedAt }: AiActivityItem): Promise<void> {
  if (kind === 'moment_comment') {
    pushPage(target.type === 'moment' ? `/moments?focus=${encodeURIComponent(target.id)}` : '/moments');
    return;
  }
  const place = deletedAt > 0 ? undefined : clientMsgID || undefined;
  // an AI account may have answered the operator herself
  const chatID = target.id === selfUserID() ? aiUser.userID : target.id;
  try {
    await (kind === 'group_message' ? openGroupConversation : openSingleChat)(chatID, place);
  } catch (error) {
    console.warn('[ai-activity] open in context failed', error);
    showToast(tMobile('uirAiActivityLoadFailed'), 'error');
  }
}

async function confirmDelete({ id, kind }: AiActivityItem): Promise<void> {
  const key = DELETE_TEXTS[kind] ?? 'uirAiActivityDeleteReply';
  const isConfirmed = await showConfirm({
    title: tMobile(`${key}Title`),
    content: tMobile(`${key}Body`),
    okText: tMobile('uirAiActivityDelete'),
    danger: true,
  });
  if (!isConfirmed) return;
  try {
    await deleteAiActivityEntry(id);
  } catch (error) {
    console.warn('[ai-activity] delete failed', error);
    showToast(tMobile('uirAiActivityDeleteFailed'), 'error');
  }
}

function showMore(item: AiActivityItem): void {
  const open = {
    label: tMobile('uirAiActivityOpenInContext'),
    icon: <SquareArrowOutUpRight className="vq-icon" />,
    onSelect: () => void openInContext(item),
  };
  const remove = {
    label: tMobile('uirAiActivityDelete'),
    icon: <Trash2 className="vq-icon" />,
    danger: true,
    onSelect: () => void confirmDelete(item),
  };
  showActionSheet({ items: item.deletedAt > 0 ? [open] : [open, remove] });
}

interface FiltersProps {
  filter: ActivityFilter;
  groups: { id: string; name: string }[];
  onChange: (changes: Partial<ActivityFilter>) => void;
}

function ActivityFilters({ filter, groups, onChange }: FiltersProps) {
  const t = useTexts();
  const { accounts = [] } = useZombies().data ?? {};
  const account = accounts.find(({ userID }) => userID === filter.aiUserID);
  const group = groups.find(({ id }) => id === filter.groupID);

  const pickAccount = () => {
    const all = { value: '', label: t('uirAiActivityAllAccounts') };
    showPicker({
      title: t('uirAiActivityFilterAccount'),
      options: [all, ...accounts.map((each) => ({ value: each.userID, label: displayNameOf(each) }))],
      chosen: filter.aiUserID,
      onPick: (aiUserID) => onChange({ aiUserID }),
    });
  };
  const pickGroup = () => {
    const all = { value: '', label: t('uirAiActivityAllGroups') };
    showPicker({
      title: t('uirAiActivityFilterGroup'),
      options: [all, ...groups.map(({ id, name }) => ({ value: id, label: name || id }))],
      chosen: filter.groupID,
      onPick: (groupID) => onChange({ groupID }),
    });
  };

  return (
    <FilterChipBar
      ariaLabel={t('uirAiActivityTitle')}
      groups={[
        KIND_CHIPS.map(({ kind, label }) => ({
          id: kind || 'all',
          label: t(label),
          selected: filter.kind === kind,
          onClick: () => {
            if (filter.kind !== kind) onChange({ kind });
          },
        })),
        [
          {
            id: 'account',
            label: account?.nickname ?? t('uirAiActivityFilterAccount'),
            selected: filter.aiUserID !== '',
            dropdown: true,
            onClick: pickAccount,
          },
          {
            id: 'group',
            label: group ? group.name || group.id : t('uirAiActivityFilterGroup'),
            selected: filter.groupID !== '',
            dropdown: true,
            onClick: pickGroup,
          },
        ],
      ]}
    />
  );
}

function ActivityList({
  items,
  more,
  loadMore,
}: Pick<ReturnType<typeof useAiActivity>, 'items' | 'more' | 'loadMore'>) {
  const t = useTexts();
  const [expandedID, setExpandedID] = useState('');
  return (
    <div className="vq-page__pad" data-testid="ai-activity">
      <PagedFooter status={more} onLoadMore={() => void loadMore()} endLabel={t('uirAiActivityNoMore')}>
        {groupByDay(items, ({ createdAt }) => createdAt).map((day) => (
          <ListSection key={day[0].id} title={formatDayLabel(day[0].createdAt)} inset="avatar">
            {day.map((item) => (
              <ActivityRow
                key={item.id}
                item={item}
                time={formatClock(item.createdAt)}
                expanded={item.id === expandedID}
                onClick={() => setExpandedID(item.id === expandedID ? '' : item.id)}
                onMore={() => showMore(item)}
              />
            ))}
          </ListSection>
        ))}
      </PagedFooter>
    </div>
  );
}

/** All that the operator's AI has said. */
export default function AiActivityPage() {
  const t = useTexts();
  const kind = useRouteQuery().get('kind') ?? '';
  const [filter, setFilter] = useState({ kind, aiUserID: '', groupID: '' });
  const { items, groups, status, isDenied, refresh, ...paging } = useAiActivity(filter);
  const [scroller, setScroller] = useState<HTMLElement | null>(null);
  useBottomFill(scroller, 'cards');
  const isFiltered = Object.values(filter).some(Boolean);
  return (
    <>
      <TopBar back title={t('uirAiActivityTitle')} />
      <ActivityFilters filter={filter} groups={groups} onChange={(changes) => setFilter({ ...filter, ...changes })} />
      <PullToRefresh onRefresh={refresh} scrollerRef={setScroller}>
        <AsyncView
          fill
          slot="ai-activity"
          status={status === 'data' && items.length === 0 ? 'empty' : status}
          skeleton={<SkeletonList variant="contact" count={6} card />}
          empty={{
            icon: <History className="vq-icon" />,
            ...(isFiltered
              ? { titleKey: 'uirAiActivityEmptyFiltered' }
              : { titleKey: 'uirAiActivityEmpty', descriptionKey: 'uirAiActivityEmptyHint' }),
          }}
          errorTitleKey={isDenied ? 'uirAdminNoPermission' : 'uirAiActivityLoadFailed'}
          errorDescriptionKey=""
          onRetry={() => void refresh()}
        >
          <ActivityList items={items} {...paging} />
        </AsyncView>
      </PullToRefresh>
    </>
  );
}
