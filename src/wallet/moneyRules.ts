import { ceilDiv, type MoneyIssue, parseCents, positiveConfigValue, toBigInt } from '@/format/money';
import type { PayBinding, WalletConfig } from './walletApi';

/** Money that is sent from a chat. */
export interface MoneyRequest {
  mode: 'packet' | 'transfer';
  scene: 'group' | 'single';
  /** of a group */
  groupID?: string;
  /** the other one in a chat of two */
  peer?: { userID: string; nickname: string; faceURL: string };
}

export type PacketType = 'lucky' | 'equal';

export interface MoneySubmission {
  currency: string;
  /** smallest units as a decimal text */
  amountCents: string;
  count: number;
  text: string;
  type: PacketType;
}

interface MoneyEntry extends Pick<MoneyRequest, 'mode' | 'scene'> {
  config: WalletConfig | null;
  /** absent while it is unknown */
  balanceCents: number | null | undefined;
  /** both as typed */
  amount: string;
  count: string;
  decimals: number;
}

interface MoneyCheck {
  error: MoneyIssue | null;
  limit: string | null;
  cents: string | null;
  canSubmit: boolean;
}

/** More digits than anybody sends packets. */
const COUNT_DIGITS_MAX = 15;

interface PacketCount {
  isEmpty: boolean;
  isTooLong: boolean;
  /** 0: not a number of packets */
  value: bigint;
}

function readCount(text: string): PacketCount {
  const digits = /^\d+$/.test(text.trim()) ? text.trim().replace(/^0+/, '') : '';
  const isTooLong = digits.length > COUNT_DIGITS_MAX;
  return { isEmpty: !text.trim(), isTooLong, value: digits && !isTooLong ? BigInt(digits) : 0n };
}

/** What the server would say to the amount, as far as its limits are known. */
export function validateMoneyAmount(entry: MoneyEntry): MoneyCheck {
  const { config, balanceCents, mode, scene, decimals } = entry;
  const parsed = parseCents(entry.amount, decimals);
  const limitOf = (field: keyof WalletConfig) => toBigInt(positiveConfigValue(config, field));
  const result = (rest: Partial<MoneyCheck>): MoneyCheck => ({
    error: null,
    limit: null,
    cents: 'cents' in parsed ? `${parsed.cents}` : null,
    canSubmit: false,
    ...rest,
  });
  const refuse = (error: MoneyIssue, limit?: bigint) =>
    result({ error, limit: limit === undefined ? null : `${limit}` });

  if ('reason' in parsed) return parsed.reason === 'empty' ? result({}) : refuse('invalid');
  const { cents } = parsed;

  if (mode === 'transfer') {
    const most = limitOf('transferMaxCents');
    const least = limitOf('transferMinCents') ?? 1n;
    if (most !== undefined && cents > most) return refuse('transferMax', most);
    if (cents < least) return refuse('transferMin', least);
  } else {
    const count = readCount(entry.count);
    const shares = scene === 'group' && count.value > 0n ? count.value : 1n;
    const single = limitOf('packetMaxSingleCents');
    const total = limitOf('packetMaxTotalCents');
    if (single !== undefined && single !== total && ceilDiv(cents, shares) > single) {
      return refuse('packetSingleMax', single);
    }
    if (total !== undefined && cents > total) {
      return refuse(scene === 'single' ? 'packetSingleMax' : 'packetTotalMax', total);
    }
    if (scene === 'group') {
      const most = limitOf('packetMaxCount');
      if (count.isEmpty) return result({});
      if (most !== undefined && (count.isTooLong || count.value > most)) return refuse('packetCountMax', most);
      if (count.value < 1n) return refuse('packetCountMin');
    }
    const share = limitOf('packetMinCents') ?? 1n;
    if (cents < share * shares) return refuse('packetMinShare', share);
  }

  const balance = toBigInt(balanceCents);
  if (balance !== undefined && cents > balance) return refuse('overBalance');
  return result({ canSubmit: true });
}

/** Amounts travel as numbers; one that a number cannot hold is refused by the server. */
const numberOf = (cents: string) => {
  const value = Number(cents);
  return /^\d+$/.test(cents) && Number.isSafeInteger(value) ? value : 0;
};

/** The payment that the PIN is entered for; the same fields are then sent with its ticket. */
export function buildPayBinding(
  { mode, scene, groupID, peer }: MoneyRequest,
  idempotencyKey: string,
  { amountCents, count, type }: MoneySubmission,
) {
  const toUserID = peer?.userID ?? '';
  const amount = numberOf(amountCents);
  if (mode === 'transfer') {
    return { scene: 'transfer', idempotencyKey, toUserID, amountCents: amount } as const satisfies PayBinding;
  }
  const to = scene === 'group' ? { groupID } : { toUserID };
  const shares = scene === 'group' ? { type, count } : ({ type: 'equal', count: 1 } as const);
  return { scene: 'packet', idempotencyKey, ...to, ...shares, totalCents: amount } as const satisfies PayBinding;
}
