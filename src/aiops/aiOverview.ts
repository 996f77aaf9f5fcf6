import type { AiOverview } from '@/api/aiOpsApi';

export const AI_ACCOUNTS_PATH = '/ai-ops/accounts';
export const AI_REPLY_PATH = '/ai-ops/reply';
export const AI_ACTIVITY_PATH = '/ai-ops/activity';
export const aiActivityPathForKind = (kind: string) => `${AI_ACTIVITY_PATH}?kind=${encodeURIComponent(kind)}` as const;

export const HOME_GROUP_ROWS = 5;

export const hasAiAccounts = ({ accounts }: AiOverview) => accounts.total > 0;
export const hasGroupWithAiAccounts = ({ groups }: AiOverview) => groups.some(({ inGroup }) => inGroup > 0);
export const hasBoostingGroup = ({ groups }: AiOverview) => groups.some(({ pump }) => pump === 'on');
export const isSetupIncomplete = (overview: AiOverview) =>
  !hasAiAccounts(overview) || !hasGroupWithAiAccounts(overview) || !hasBoostingGroup(overview);

export const isAiPaused = ({ paused }: AiOverview) => ['operator', 'platform', 'noCredential'].includes(paused.state);
export const isPausedByOperator = ({ paused }: AiOverview) => paused.state === 'operator';

export const firstGroupWithAiAccounts = ({ groups }: AiOverview): string | null =>
  groups.find(({ inGroup }) => inGroup > 0)?.groupID ?? null;

type OwnGroup = AiOverview['groups'][number];

/** Key and values of the text that says what goes on in a group. */
export function groupPumpLabel({ pump, roundsToday }: OwnGroup, paused: boolean): { key: string; n?: number } {
  if (paused) return { key: 'uirAiOpsGroupPaused' };
  if (pump === 'on') return { key: 'uirAiOpsGroupBoosting', n: roundsToday };
  return { key: pump === 'noAccounts' ? 'uirAiOpsGroupNoAccounts' : 'uirAiOpsGroupOff' };
}

const PURPOSE_LABEL_KEYS: Record<string, string> = {
  casual: 'aiCasual',
  companion: 'aiCompanion',
  comfort: 'aiComfort',
  confession: 'aiConfession',
  attract: 'aiAttract',
  motivate: 'aiMotivate',
};

export const purposeLabelKey = (purpose: string): string => PURPOSE_LABEL_KEYS[purpose] ?? 'aiAuto';
