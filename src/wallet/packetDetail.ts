import { senderNicknameOf } from '@/format/names';
import { pushPage } from '@/mobile/shell/frame/useNavStore';
import { usePacketStateStore } from './packetStates';
import { getRedPacketDetail, grabRedPacket, type PacketClaim, type RedPacket } from './walletApi';

export interface PacketDetail {
  packet: RedPacket;
  senderNickname: string;
  claims: PacketClaim[];
  /** below 0: the user holds no share */
  selfAmountCents: number;
}

export async function loadPacketDetail(packetID: string): Promise<PacketDetail> {
  const { packet, senderNickname, claims, selfAmountCents = -1 } = await getRedPacketDetail(packetID);
  usePacketStateStore.getState().mark(packetID, { status: packet.status, selfGrabbed: selfAmountCents >= 0 });
  return {
    packet,
    senderNickname: senderNicknameOf({ senderNickname }),
    claims: Array.isArray(claims) ? claims : [],
    selfAmountCents,
  };
}

/** Gives the amount of the share. */
export async function grabPacket(packetID: string): Promise<number> {
  const amountCents = (await grabRedPacket(packetID))?.amountCents ?? 0;
  usePacketStateStore.getState().mark(packetID, { selfGrabbed: true });
  return amountCents;
}

// Rules

export const canGrabPacket = ({ packet, selfAmountCents }: PacketDetail, selfID: string) =>
  packet.status === 'active' && selfAmountCents < 0 && !(packet.scene === 'single' && packet.senderID === selfID);

/** Key of the text that says why nobody can take a share any more. */
export function packetClosedReason({ status, grabbedCount = 0, totalCount = 0 }: RedPacket): string | undefined {
  if (status === 'expired') return 'walletPacketExpired';
  return status === 'finished' || grabbedCount >= totalCount ? 'walletPacketFinished' : undefined;
}

/** When the rest of one's own packet comes back. */
export const packetRefundAt = ({ status, senderID, expireAt }: RedPacket, selfID: string) =>
  status === 'active' && senderID === selfID && expireAt > 0 ? expireAt : undefined;

/** Who got the most of a packet of random shares, once all are taken; the earlier one of two equals. */
export function pickBestLuck(packet: RedPacket, claims: readonly PacketClaim[]): string | undefined {
  const { type, totalCount = 0, grabbedCount = 0 } = packet;
  if (type !== 'lucky' || totalCount < 2 || grabbedCount < totalCount || claims.length < totalCount) return undefined;
  let best: PacketClaim | undefined;
  for (const claim of claims) {
    if (!claim.claimerID || !Number.isSafeInteger(claim.amountCents)) continue;
    const isBetter =
      !best ||
      claim.amountCents > best.amountCents ||
      (claim.amountCents === best.amountCents && (claim.claimedAt ?? 0) < (best.claimedAt ?? 0));
    if (isBetter) best = claim;
  }
  return best?.claimerID;
}

// The way to the page of a packet

/** What is known already when the page opens. */
interface PacketHandoff {
  detail?: PacketDetail;
  /** as the chat names them */
  senderName: string;
  senderFaceURL: string;
}

const handoffs = new Map<string, PacketHandoff>();

export function goToPacketDetail(packetID: string, handoff: PacketHandoff): void {
  handoffs.set(packetID, handoff);
  pushPage(`/red-packet/${encodeURIComponent(packetID)}`);
}

/** Once: whoever comes back to the packet later sees it as it is then. */
export function takePacketHandoff(packetID: string): PacketHandoff | undefined {
  const handoff = handoffs.get(packetID);
  handoffs.delete(packetID);
  return handoff;
}
