import { Bot, Ellipsis, Plus, SearchX } from 'lucide-react';
import { useEffect, useState } from 'react';
import { tMobile } from '@/i18n/i18n';
import { pushPage } from '@/mobile/shell/frame/useNavStore';
import { displayNameOf } from '@/store/displayNames';
import { AsyncView } from '@/ui/AsyncView';
import { Avatar } from '@/ui/Avatar';
import { EmptyBlock } from '@/ui/EmptyBlock';
import { showActionSheet, showConfirm, showPrompt, showToast } from '@/ui/feedback';
import { IconButton } from '@/ui/IconButton';
import { PullToRefresh } from '@/ui/PullToRefresh';
import { SearchField } from '@/ui/SearchField';
import { SkeletonList } from '@/ui/Skeleton';
import { StatusTag } from '@/ui/StatusTag';
import { TopBar } from '@/ui/TopBar';
import { useBottomFill } from '@/ui/useBottomFill';
import { useTexts } from '@/ui/useTexts';
import { showCreateZombies } from './CreateZombiesForm';
import type { ZombieAccount } from './zombieApi';
import { openZombieDraft } from './zombieDrafts';
import './zombieManagerPage.css';
import {
  filterZombies,
  remainingZombieQuota,
  zombieChronotypeKey,
  zombieQuotaLabel,
  zombieRoleKey,
  zombieStyleKey,
} from './zombieRules';
import { retireZombie, updateZombie, useZombies } from './zombies';

async function switchActive(account: ZombieAccount): Promise<void> {
  const { userID, isActive } = account;
  if (isActive) {
    const isConfirmed = await showConfirm({
      title: tMobile('uirZombieDeactivateTitle', { name: displayNameOf(account) }),
      content: tMobile('uirZombieDeactivateHint'),
      okText: tMobile('uirZombieDeactivate'),
    });
    if (!isConfirmed) return;
  }
  try {
    await updateZombie(userID, { isActive: !isActive });
    showToast(tMobile(isActive ? 'uirZombieDeactivated' : 'uirZombieActivated'), 'success');
  } catch (error) {
    console.warn('[zombies] switch failed', error);
    showToast(tMobile('uirZombieSwitchFailed'), 'error');
  }
}

async function retire(account: ZombieAccount): Promise<void> {
  const name = displayNameOf(account);
  const typed = await showPrompt({
    title: tMobile('uirZombieRetireTitle', { name }),
    body: tMobile('uirZombieRetireBody'),
    placeholder: tMobile('uirZombieRetireHint'),
    okText: tMobile('uirZombieRetire'),
    danger: true,
    dismissible: false,
    validate: (text) => {
      if (text.trim() === name) return null;
      return text.trim() ? tMobile('uirZombieRetireMismatch') : '';
    },
  });
  if (typed === null) return;
  try {
    await retireZombie(account.userID);
    showToast(tMobile('uirZombieRetired', { name }), 'success');
  } catch (error) {
    console.warn('[zombies] retire failed', error);
    showToast(tMobile('uirZombieRetireFailed'), 'error');
  }
}

function showActions(account: ZombieAccount): void {
  showActionSheet({
    items: [
      {
        label: tMobile(account.isActive ? 'uirZombieDeactivate' : 'uirZombieActivate'),
        onSelect: () => void switchActive(account),
      },
      { label: tMobile('uirZombieRetire'), danger: true, onSelect: () => void retire(account) },
    ],
  });
}

function openEditor(account: ZombieAccount): void {
  openZombieDraft(account);
  pushPage(`/ai-ops/accounts/${encodeURIComponent(account.userID)}/edit`);
}

function AccountRow({ account }: { account: ZombieAccount }) {
  const t = useTexts();
  const { userID, faceURL, isActive, roleType, styleType, chronotype, currentGroupName } = account;
  const name = displayNameOf(account);
  const labels = [
    t(zombieRoleKey(roleType) ?? roleType),
    t(zombieStyleKey(styleType) ?? styleType),
    zombieChronotypeKey(chronotype) && t(zombieChronotypeKey(chronotype) ?? ''),
  ];
  return (
    <section className="vq-acc" data-off={isActive ? undefined : 'true'} data-testid="ai-account">
      <Avatar size="lg" id={userID} name={name} src={faceURL} />
      <div className="vq-acc__main">
        <div className="vq-acc__head">
          <button type="button" className="vq-acc__name vq-cut" onClick={() => openEditor(account)}>
            {name}
          </button>
          <StatusTag
            tone={isActive ? 'success' : 'neutral'}
            label={t(isActive ? 'uirZombieActive' : 'uirZombieInactive')}
          />
        </div>
        <div className="vq-acc__line vq-cut2">{labels.filter(Boolean).join(' · ')}</div>
        <div className="vq-acc__line vq-cut">
          {currentGroupName ? t('uirZombieInGroup', { name: currentGroupName }) : t('uirZombieNotInGroup')}
        </div>
      </div>
      <button
        type="button"
        className="vq-acc__more"
        aria-label={t('uirZombieMoreActions')}
        onClick={() => showActions(account)}
      >
        <Ellipsis className="vq-icon vq-icon--sm" />
      </button>
    </section>
  );
}

function AccountList({ accounts, query }: { accounts: ZombieAccount[]; query: string }) {
  const found = filterZombies(accounts, query);
  if (found.length === 0) {
    const none =
      accounts.length === 0
        ? { icon: <Bot className="vq-icon" />, titleKey: 'uirZombieEmpty', descriptionKey: 'uirZombieEmptyHint' }
        : { icon: <SearchX className="vq-icon" />, titleKey: 'uirZombieSearchNoResult' };
    return <EmptyBlock {...none} centerIn="remaining" />;
  }
  return (
    <div className="vq-accs">
      {found.map((account) => (
        <AccountRow key={account.userID} account={account} />
      ))}
    </div>
  );
}

/** The operator's AI accounts. */
export default function ZombieManagerPage() {
  const t = useTexts();
  const { data, status, isDenied, refresh } = useZombies();
  const { accounts = [], permission } = data ?? {};
  const [query, setQuery] = useState('');
  const [scroller, setScroller] = useState<HTMLElement | null>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another search begins at its first hit
  useEffect(() => {
    scroller?.scrollTo(0, 0);
  }, [query]);
  useBottomFill(scroller, accounts.length > 0 ? 'rows' : 'cards');
  const quota = zombieQuotaLabel(remainingZombieQuota(permission), permission?.limitedBy);
  return (
    <>
      <TopBar
        back
        title={t('uirZombieTitle')}
        right={
          <IconButton label={t('uirZombieCreateTitle')} onClick={showCreateZombies} testId="ai-account-add">
            <Plus className="vq-icon" />
          </IconButton>
        }
      />
      {data && (
        <p className="vq-accs__count vq-num">
          {`${t('uirZombieCreatedCount', { n: permission?.used ?? accounts.length })} · ${t(quota.key, { n: quota.n })}`}
        </p>
      )}
      {accounts.length > 0 && (
        <div className="vq-accs__search">
          <SearchField
            placeholder={t('uirZombieSearchPh')}
            debounceMs={0}
            onQuery={setQuery}
            onClear={() => setQuery('')}
          />
        </div>
      )}
      <PullToRefresh
        onRefresh={refresh}
        scrollerRef={setScroller}
        scrollerClassName={accounts.length > 0 ? 'vq-accs__scroll' : undefined}
      >
        <AsyncView
          fill
          slot="ai-accounts"
          status={status}
          skeleton={<SkeletonList variant="contact" count={6} />}
          errorTitleKey={isDenied ? 'uirAdminNoPermission' : 'uirAdminLoadFailed'}
          errorDescriptionKey=""
          onRetry={() => void refresh()}
        >
          <AccountList accounts={accounts} query={query} />
        </AsyncView>
      </PullToRefresh>
    </>
  );
}
