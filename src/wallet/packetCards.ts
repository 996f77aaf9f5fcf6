import type { PacketCard } from './financeCard';
import type { PacketState } from './walletApi';

type PacketStatus = 'open' | 'claimed' | 'finished' | 'expired';

export interface PacketCardView {
  status: PacketStatus;
  labelKey: string;
  /** where a tap leads */
  action: 'open' | 'detail';
}

const LABEL_KEYS: Record<PacketStatus, string> = {
  open: 'wallet.packetTapToOpen',
  claimed: 'wallet.packetClaimedTag',
  finished: 'wallet.packetFinishedTag',
  expired: 'wallet.packetExpiredTag',
};

/** What is known of a packet from the server. */
export type KnownPacket = Partial<Omit<PacketState, 'packetID'>>;

const hasPassed = (expireAt: number | undefined, now: number) =>
  expireAt !== undefined && expireAt > 0 && expireAt < now;

/** What was taken stays taken: only a packet that still had something left runs out. */
function statusOf({ expireAt }: Pick<PacketCard, 'expireAt'>, state: KnownPacket | undefined, now: number) {
  if (state?.selfGrabbed) return 'claimed';
  if (state?.status === 'finished') return 'finished';
  return state?.status === 'expired' || hasPassed(expireAt, now) ? 'expired' : 'open';
}

export function describePacketCard(
  card: PacketCard,
  state: KnownPacket | undefined,
  selfID: string,
  now: number,
): PacketCardView {
  const status = statusOf(card, state, now);
  // one's own packet for somebody else can only be looked at
  const isOwnGift = card.scene === 'single' && card.senderID === selfID;
  return { status, labelKey: LABEL_KEYS[status], action: status !== 'open' || isOwnGift ? 'detail' : 'open' };
}

/** Whether the server could still say something new about a packet, such as how one ended whose time is over. */
export const canPacketChange = (state: KnownPacket | undefined) =>
  !state?.selfGrabbed && state?.status !== 'finished' && state?.status !== 'expired';
