import { Bot, Check, CirclePause, Reply } from 'lucide-react';
import { useState } from 'react';
import type { AiOverview } from '@/api/aiOpsApi';
import { openGroupChatInfo } from '@/conversations/openChat';
import { formatListDay } from '@/format/time';
import { setPreselectedGroups } from '@/groups/preselectedGroups';
import { tMobile } from '@/i18n/i18n';
import { noteTopPage, pushPage } from '@/mobile/shell/frame/useNavStore';
import { AsyncView } from '@/ui/AsyncView';
import { Avatar } from '@/ui/Avatar';
import { Button } from '@/ui/Button';
import { EntryRow } from '@/ui/EntryRow';
import { showConfirm, showToast } from '@/ui/feedback';
import { InlineNotice } from '@/ui/InlineNotice';
import { ListSection } from '@/ui/ListSection';
import { PullToRefresh } from '@/ui/PullToRefresh';
import { SkeletonList } from '@/ui/Skeleton';
import { SwitchRefused } from '@/ui/SwitchRow';
import { TopBar } from '@/ui/TopBar';
import { useBottomFill } from '@/ui/useBottomFill';
import { useTexts } from '@/ui/useTexts';
import { ActivityRow } from './ActivityRow';
import './aiOpsHomePage.css';
import {
  AI_ACCOUNTS_PATH,
  AI_ACTIVITY_PATH,
  AI_REPLY_PATH,
  aiActivityPathForKind,
  firstGroupWithAiAccounts,
  groupPumpLabel,
  HOME_GROUP_ROWS,
  hasAiAccounts,
  hasBoostingGroup,
  hasGroupWithAiAccounts,
  isAiPaused,
  isPausedByOperator,
  isSetupIncomplete,
  purposeLabelKey,
} from './aiOverview';
import { isAiPermissionDenied } from './permitted';
import { setAiReplySwitch, setAllPaused, useAiOverview } from './useAiOverview';
import { listZombieUserIDs } from './zombies';

/** The next group that is made there begins with the AI accounts. */
async function openMyGroups(): Promise<void> {
  const isStillOnTop = noteTopPage();
  const userIDs = await listZombieUserIDs().catch((error) => {
    console.warn('[ai-ops] list zombies for preselect failed', error);
    return [];
  });
  if (!isStillOnTop()) return;
  setPreselectedGroups(userIDs);
  pushPage('/contacts/groups');
}

async function openGroup(groupID: string): Promise<void> {
  try {
    await openGroupChatInfo(groupID);
  } catch (error) {
    console.warn('[ai-ops] open group info failed', error);
    showToast(tMobile('uirAiOpsLoadFailed'), 'error');
  }
}

/** Whose right was withdrawn reads so. */
const failureText = (error: unknown, key: string) =>
  tMobile(isAiPermissionDenied(error) ? 'uirAdminNoPermission' : key);

async function resumeAll(): Promise<void> {
  try {
    await setAllPaused(false);
  } catch (error) {
    console.warn('[ai-ops] resume failed', error);
    showToast(failureText(error, 'uirAiOpsResumeFailed'), 'error');
  }
}

async function switchAiReply(enabled: boolean): Promise<void> {
  try {
    await setAiReplySwitch(enabled);
  } catch (error) {
    console.warn('[ai-ops] ai reply toggle failed', error);
    showToast(failureText(error, 'uirAiOpsAiReplyToggleFailed'), 'error');
    throw new SwitchRefused();
  }
}

const confirmPause = () =>
  showConfirm({
    title: tMobile('uirAiOpsPauseConfirmTitle'),
    content: tMobile('uirAiOpsPauseConfirmBody'),
    okText: tMobile('uirAiOpsPause'),
    danger: true,
    onConfirm: () => setAllPaused(true),
    errorText: (error) => failureText(error, 'uirAiOpsPauseFailed'),
  });

function PausedBanner({ overview }: { overview: AiOverview }) {
  const t = useTexts();
  const key = overview.paused.state === 'noCredential' ? 'uirAiOpsPausedBannerNoCredential' : 'uirAiOpsPausedBanner';
  return (
    <InlineNotice
      tone="warning"
      icon={<CirclePause className="vq-icon" />}
      title={t(key)}
      text={t(`${key}Hint`)}
      action={
        isPausedByOperator(overview) ? { label: t('uirAiOpsResume'), onPress: () => void resumeAll() } : undefined
      }
      testId="ai-paused"
    />
  );
}

function SetupCard({ overview }: { overview: AiOverview }) {
  const t = useTexts();
  const groupID = firstGroupWithAiAccounts(overview);
  const steps = [
    { done: hasAiAccounts(overview), run: () => pushPage(AI_ACCOUNTS_PATH) },
    { done: hasGroupWithAiAccounts(overview), run: () => void openMyGroups() },
    { done: hasBoostingGroup(overview), run: () => void (groupID ? openGroup(groupID) : openMyGroups()) },
  ];
  const next = steps.findIndex(({ done }) => !done);
  return (
    <section className="vq-lsec" data-testid="ai-setup">
      <div className="vq-lsec__card" data-inset="text">
        <h2 className="vq-step__title">{t('uirAiOpsSetupTitle')}</h2>
        {steps.map(({ done, run }, index) => {
          const key = `uirAiOpsSetupStep${index + 1}`;
          return (
            <div key={key} className="vq-step" data-done={done ? 'true' : undefined}>
              <span className="vq-step__no">{done ? <Check className="vq-icon" /> : index + 1}</span>
              <span className="vq-step__main">
                <span>{t(key)}</span>
                <span className="vq-step__hint">{t(`${key}Hint`)}</span>
              </span>
              <Button size="sm" variant={index === next ? 'primary' : 'secondary'} onClick={run}>
                {t(done ? 'uirAiOpsSetupDone' : `${key}Action`)}
              </Button>
            </div>
          );
        })}
      </div>
    </section>
  );
}

function Counters({ today }: Pick<AiOverview, 'today'>) {
  const t = useTexts();
  const counters = [
    { value: today.groupMessages, label: 'uirAiOpsGroupMessages', kind: 'group_message' },
    { value: today.momentComments, label: 'uirAiOpsMomentComments', kind: 'moment_comment' },
    { value: today.privateReplies, label: 'uirAiOpsPrivateReplies', kind: 'private_reply' },
  ];
  return (
    <section className="vq-lsec">
      <h2 className="vq-lsec__title">{t('uirAiOpsToday')}</h2>
      <div className="vq-counts">
        {counters.map(({ value, label, kind }) => (
          <button key={kind} type="button" className="vq-count" onClick={() => pushPage(aiActivityPathForKind(kind))}>
            <b className="vq-num">{value}</b>
            <span>{t(label)}</span>
          </button>
        ))}
      </div>
    </section>
  );
}

function Entries({ accounts, aiReply }: Pick<AiOverview, 'accounts' | 'aiReply'>) {
  const t = useTexts();
  const { enabled, configured, purpose } = aiReply;
  const hint = enabled ? 'uirAiOpsAiReplyDeferredHint' : configured ? '' : 'uirAiOpsAiReplyConfigureHint';
  return (
    <ListSection>
      <EntryRow
        icon={<Bot className="vq-icon" />}
        label={t('uirAiOpsAccounts')}
        value={
          accounts.total > 0
            ? t('uirAiOpsAccountsValue', { a: accounts.active, t: accounts.total })
            : t('uirAiOpsAccountsNone')
        }
        onClick={() => pushPage(AI_ACCOUNTS_PATH)}
        testId="ai-accounts"
      />
      <EntryRow
        icon={<Reply className="vq-icon" />}
        label={t('uirAiOpsAiReply')}
        subtitle={hint && t(hint)}
        value={enabled ? t('uirAiOpsAiReplyOn', { d: t(purposeLabelKey(purpose)) }) : t('uirAiOpsAiReplyOff')}
        switchAction={
          configured ? { label: t('uirAiOpsAiReplyToggleAria'), value: enabled, onChange: switchAiReply } : undefined
        }
        onClick={() => pushPage(AI_REPLY_PATH)}
        testId="ai-replies"
      />
    </ListSection>
  );
}

function Groups({ groups, paused }: Pick<AiOverview, 'groups'> & { paused: boolean }) {
  const t = useTexts();
  return (
    <ListSection title={t('uirAiOpsGroups')} inset="avatar">
      {groups.slice(0, HOME_GROUP_ROWS).map((group) => {
        const { key, n } = groupPumpLabel(group, paused);
        const name = group.name || group.groupID;
        return (
          <EntryRow
            key={group.groupID}
            leading={<Avatar size="md" id={group.groupID} name={name} src={group.faceURL} isGroup />}
            label={name}
            subtitle={<span className="vq-num">{t(key, { n, count: n })}</span>}
            onClick={() => void openGroup(group.groupID)}
            testId="ai-group"
          />
        );
      })}
      {groups.length > HOME_GROUP_ROWS && (
        <EntryRow label={t('uirAiOpsAllGroups')} action onClick={() => pushPage('/contacts/groups')} />
      )}
    </ListSection>
  );
}

function RecentActivity({ recent }: Pick<AiOverview, 'recent'>) {
  const t = useTexts();
  const open = () => pushPage(AI_ACTIVITY_PATH);
  return (
    <ListSection title={t('uirAiOpsRecentActivity')} inset={recent.length > 0 ? 'avatar' : 'text'}>
      {recent.length === 0 && <p className="vq-lrow vq-aihome__none">{t('uirAiOpsNoActivity')}</p>}
      {recent.map((item) => (
        <ActivityRow key={item.id} item={item} time={formatListDay(item.createdAt)} onClick={open} />
      ))}
      <EntryRow label={t('uirAiOpsAllActivity')} action onClick={open} testId="ai-all-activity" />
    </ListSection>
  );
}

function Overview({ overview, onPause }: { overview: AiOverview; onPause: () => void }) {
  const t = useTexts();
  const paused = isAiPaused(overview);
  return (
    <div className="vq-page__pad" data-testid="ai-home">
      {paused && <PausedBanner overview={overview} />}
      {isSetupIncomplete(overview) && <SetupCard overview={overview} />}
      <Counters today={overview.today} />
      <Entries accounts={overview.accounts} aiReply={overview.aiReply} />
      {overview.groups.length > 0 && <Groups groups={overview.groups} paused={paused} />}
      <RecentActivity recent={overview.recent} />
      {!paused && (
        <ListSection>
          <EntryRow
            icon={<CirclePause className="vq-icon" />}
            label={t('uirAiOpsPauseAll')}
            subtitle={t('uirAiOpsPauseAllHint')}
            destructive
            chevron={false}
            onClick={onPause}
            testId="ai-pause"
          />
        </ListSection>
      )}
    </div>
  );
}

/** How the operator's AI is doing, and the way to all that can be set. */
export default function AiOpsHomePage() {
  const t = useTexts();
  const { data, status, isDenied, refresh } = useAiOverview();
  const [scroller, setScroller] = useState<HTMLElement | null>(null);
  useBottomFill(scroller, 'cards');
  const pause = async () => {
    // the notice that all is paused stands at the top
    if (await confirmPause()) scroller?.scrollTo({ top: 0 });
  };
  return (
    <>
      <TopBar back title={t('uirAiOpsTitle')} />
      <PullToRefresh onRefresh={refresh} scrollerRef={setScroller}>
        <AsyncView
          fill
          slot="ai-home"
          status={status}
          skeleton={<SkeletonList variant="setting" count={6} card />}
          errorTitleKey={isDenied ? 'uirAdminNoPermission' : 'uirAdminLoadFailed'}
          errorDescriptionKey=""
          onRetry={() => void refresh()}
        >
          {data && <Overview overview={data} onPause={() => void pause()} />}
        </AsyncView>
      </PullToRefresh>
    </>
  );
}
