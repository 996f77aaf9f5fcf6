import { containsWords } from '@/format/searchFold';
import type { ZombieAccount, ZombiePermission } from './zombieApi';

/** Stored and sent as these words; the screens show their labels. */
export const ZOMBIE_ROLE_TYPES = [
  '捧场者',
  '质疑者',
  '意向者',
  '旁观者',
  '老用户',
  '新手',
  '潜水员',
  '热心肠',
] as const;

export const ZOMBIE_STYLE_TYPES = ['A', 'B', 'C', 'D'] as const;

export const ZOMBIE_CHRONOTYPES = ['early', 'normal', 'late'] as const;

/** Each named in itself. */
export const ZOMBIE_LANGUAGES = [
  { code: 'zh', label: '简体中文' },
  { code: 'en', label: 'English' },
] as const;

/** In graphemes. */
export const ZOMBIE_FIELD_LIMITS = {
  nickname: 24,
  age: 2,
  region: 20,
  occupation: 40,
  interests: 80,
  catchphrase: 20,
  personality: 120,
  background: 120,
} as const;

export type ZombieField = keyof typeof ZOMBIE_FIELD_LIMITS;

const ZOMBIE_EDIT_FIELDS = [
  'nickname',
  'faceURL',
  'gender',
  'age',
  'region',
  'occupation',
  'interests',
  'personality',
  'catchphrase',
  'roleType',
  'styleType',
  'background',
  'language',
] as const satisfies readonly (keyof ZombieAccount)[];

export const ZOMBIE_AGE_MIN = 18;
export const ZOMBIE_AGE_MAX = 80;

/** The quota of whoever has no other, and the most that are made at once. */
export const ZOMBIE_QUOTA_DEFAULT = 50;

export function remainingZombieQuota(permission: ZombiePermission | undefined): number {
  if (!permission) return 0;
  const { remaining, zombieQuota = 0, used = 0 } = permission;
  if (typeof remaining === 'number') return Math.max(0, remaining);
  return zombieQuota > 0 ? Math.max(0, zombieQuota - used) : ZOMBIE_QUOTA_DEFAULT;
}

export const clampZombieBatch = (count: number): number => Math.min(count, ZOMBIE_QUOTA_DEFAULT);

/** Key and values of the text that says how many more there can be, or why there can be none. */
export function zombieQuotaLabel(remaining: number, limitedBy?: string): { key: string; n?: number } {
  if (remaining > 0) return { key: 'uirZombieRemaining', n: remaining };
  if (limitedBy === 'nickname') return { key: 'uirZombieLimitNickname' };
  return { key: limitedBy === 'avatar' ? 'uirZombieLimitAvatar' : 'uirZombieLimitQuota' };
}

export function parseZombieBatchCount(text: string, max: number): number | null {
  const digits = text.trim();
  const count = /^\d+$/.test(digits) ? Number(digits) : 0;
  return count >= 1 && count <= max ? count : null;
}

export function filterZombies(accounts: readonly ZombieAccount[], query: string): ZombieAccount[] {
  const wanted = query.trim();
  return accounts.filter(({ nickname, userID }) => containsWords(nickname, wanted) || containsWords(userID, wanted));
}

export const isZombieNicknameTaken = (accounts: readonly ZombieAccount[], nickname: string, selfUserID: string) =>
  accounts.some((account) => account.userID !== selfUserID && account.nickname === nickname.trim());

/** Key of the text that says what is wrong; an age may be left out. */
export function validateZombieAge(text: string): 'uirZombieAgeOutOfRange' | null {
  const digits = text.trim();
  if (!digits) return null;
  const age = /^\d+$/.test(digits) ? Number(digits) : 0;
  return age >= ZOMBIE_AGE_MIN && age <= ZOMBIE_AGE_MAX ? null : 'uirZombieAgeOutOfRange';
}

export function diffZombieFields(
  base: ZombieAccount,
  draft: ZombieAccount,
  fields: readonly (keyof ZombieAccount)[] = ZOMBIE_EDIT_FIELDS,
): Partial<ZombieAccount> {
  return Object.fromEntries(fields.flatMap((field) => (base[field] === draft[field] ? [] : [[field, draft[field]]])));
}

export const zombieStyleKey = (style: string): string | null =>
  ZOMBIE_STYLE_TYPES.some((known) => known === style) ? `uirZombieStyle${style}` : null;

const CHRONOTYPE_KEYS: Record<string, string> = {
  early: 'uirZombieChronotypeEarly',
  normal: 'uirZombieChronotypeNormal',
  late: 'uirZombieChronotypeLate',
};

export const zombieChronotypeKey = (chronotype: string): string | null => CHRONOTYPE_KEYS[chronotype] ?? null;

const ROLE_KEYS: Record<string, string> = {
  捧场者: 'zombieManager.roleCheerleader',
  质疑者: 'zombieManager.roleSkeptic',
  意向者: 'zombieManager.roleProspect',
  旁观者: 'zombieManager.roleBystander',
  老用户: 'zombieManager.roleVeteran',
  新手: 'zombieManager.roleNewcomer',
  潜水员: 'zombieManager.roleLurker',
  热心肠: 'zombieManager.roleHelper',
};

export const zombieRoleKey = (role: string): string | null => ROLE_KEYS[role] ?? null;
