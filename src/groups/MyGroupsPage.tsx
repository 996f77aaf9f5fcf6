import { MessageCirclePlus } from 'lucide-react';
import { useEffect, useMemo, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { listStatusOf } from '@/contacts/ApplicationRow';
import { enterGroupChat } from '@/contacts/enterGroupChat';
import { startCreateGroup } from '@/contacts/newEntryMenu';
import { isBlankName } from '@/format/text';
import { MOBILE_NS } from '@/i18n/i18n';
import { useBarColors } from '@/mobile/shell/frame/barColors';
import { useMyGroups } from '@/store/contactViews';
import type { GroupView } from '@/store/entityViews';
import { AsyncView } from '@/ui/AsyncView';
import { Avatar } from '@/ui/Avatar';
import { LineTabs } from '@/ui/LineTabs';
import { ListRow } from '@/ui/ListRow';
import { PullToRefresh } from '@/ui/PullToRefresh';
import { SkeletonList } from '@/ui/Skeleton';
import { TopBar } from '@/ui/TopBar';
import { clearPreselectedGroups, peekPreselectedGroups } from './preselectedGroups';
import { RowList } from './RowList';

type Tab = Parameters<typeof useMyGroups>[0];

const EMPTY_TEXTS = {
  created: { titleKey: 'uirGroupListCreatedEmptyTitle', descriptionKey: 'uirGroupListCreatedEmptyDesc' },
  joined: { titleKey: 'uirGroupListJoinedEmptyTitle', descriptionKey: 'uirGroupListJoinedEmptyDesc' },
} as const;

function GroupRow({ group: { groupID, groupName, faceURL, memberCount } }: { group: GroupView }) {
  const { t } = useTranslation(MOBILE_NS);
  return (
    <ListRow
      testId="group-row"
      leading={<Avatar id={groupID} name={groupName} src={faceURL} isGroup size="md" />}
      title={isBlankName(groupName) ? t('uirUnnamedGroup') : groupName}
      subtitle={<span className="vq-num">{t('nPerson', { v1: memberCount, count: memberCount })}</span>}
      onClick={() => void enterGroupChat(groupID)}
    />
  );
}

const renderGroup = ({ group }: { group: GroupView }) => <GroupRow group={group} />;

function GroupList({ tab, onCreate }: { tab: Tab; onCreate: () => void }) {
  const { t } = useTranslation(MOBILE_NS);
  const { phase, items, reload } = useMyGroups(tab);
  const rows = useMemo(() => items.map((group) => ({ id: group.groupID, group })), [items]);
  const refresh = () => reload().catch(() => {}); // the view shows the state of the list
  return (
    <main className="vq-rowpage" data-testid={`my-groups-${tab}`}>
      {rows.length > 0 ? (
        <RowList items={rows} renderItem={renderGroup} onRefresh={refresh} ariaLabel={t('myGroup')} />
      ) : (
        <PullToRefresh onRefresh={refresh}>
          <AsyncView
            fill
            slot="my-groups"
            status={listStatusOf(phase, items.length)}
            skeleton={<SkeletonList variant="contactSub" />}
            empty={{
              art: 'contacts',
              ...EMPTY_TEXTS[tab],
              action: {
                labelKey: 'uirNewGroup',
                icon: <MessageCirclePlus className="vq-icon" />,
                onClick: onCreate,
              },
            }}
            errorTitleKey="uirGroupListLoadFailed"
            onRetry={() => void refresh()}
          />
        </PullToRefresh>
      )}
    </main>
  );
}

/** The groups that the user has made, and the others. */
export default function MyGroupsPage() {
  const { t } = useTranslation(MOBILE_NS);
  const [tab, setTab] = useState<Tab>('created');
  useBarColors({ bottom: '--vrel-bg-page' });
  const [preselected] = useState(peekPreselectedGroups);
  useEffect(() => clearPreselectedGroups, []);
  const create = () => void startCreateGroup({ defaultCheckedIDs: [...preselected] });
  // an empty list offers a new group by itself
  const isForPreselected = useMyGroups(tab).items.length > 0 && preselected.length > 0;
  const tabs = [
    { value: 'created', label: t('iCreatedGroup') },
    { value: 'joined', label: t('iJoinedGroup') },
  ] as const;
  return (
    <>
      <TopBar
        back
        title={t('myGroup')}
        action={isForPreselected ? { label: t('uirNewGroup'), onClick: create } : undefined}
      />
      <LineTabs items={tabs} value={tab} onChange={setTab} label={t('myGroup')} vqId="seg" />
      <GroupList key={tab} tab={tab} onCreate={create} />
    </>
  );
}
