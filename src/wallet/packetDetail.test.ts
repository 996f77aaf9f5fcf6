/*
 * Checks the packet rules by calling them directly, with no server and no rendered card. The cases
 * for best luck, closing, refund and grabbing vary one shared group packet by spreading overrides
 * over it. The card cases pass in the known state, the viewer and the time, so no clock has to be
 * faked.
 */
import { expect, test } from 'vitest';
import { describePacketCard } from './packetCards';
import { canGrabPacket, type PacketDetail, packetClosedReason, packetRefundAt, pickBestLuck } from './packetDetail';
import type { PacketClaim, RedPacket } from './walletApi';

/**
 * The status is still active although 3 of 3 shares are gone, so the closing test gets its
 * "finished" text from the counts alone.
 */
const packet = {
  senderID: 'ben',
  scene: 'group',
  type: 'lucky',
  status: 'active',
  totalCount: 3,
  grabbedCount: 3,
  expireAt: 900,
} as RedPacket;
const claim = (claimerID: string, amountCents: number, claimedAt: number) =>
  ({ claimerID, amountCents, claimedAt }) as PacketClaim;
/**
 * b and c tie at 250; c claimed at 2 and b at 3, so c wins although b comes first in the list.
 */
const claims = [claim('a', 100, 1), claim('b', 250, 3), claim('c', 250, 2)];

// The last three rows stop at different guards: 2 of 3 grabbed, a type other than lucky, a total
// below 2.
test.each([
  ['all shares taken', packet, claims, 'c'],
  ['one share left', { ...packet, grabbedCount: 2 }, claims.slice(1), undefined],
  ['identical amounts', { ...packet, type: 'equal' as const }, claims, undefined],
  ['a single share', { ...packet, totalCount: 1, grabbedCount: 1 }, claims.slice(0, 1), undefined],
])('best luck with %s', (_, of, taken, expected) => {
  expect(pickBestLuck(of, taken)).toBe(expected);
});

test('a packet is over when it says so, and when nothing is left of it', () => {
  expect(packetClosedReason({ ...packet, status: 'expired' })).toBe('walletPacketExpired');
  expect(packetClosedReason(packet)).toBe('walletPacketFinished');
  expect(packetClosedReason({ ...packet, grabbedCount: 1 })).toBeUndefined();
  expect([packetRefundAt(packet, 'ben'), packetRefundAt(packet, 'alice')]).toEqual([900, undefined]);
});

// -1 stands for no share at all, while 0 is a share already held and rules out another.
test.each([
  ['somebody else in a group', packet, -1, 'alice', true],
  ['its sender in a group', packet, -1, 'ben', true],
  ['its sender in a chat of two', { ...packet, scene: 'single' as const }, -1, 'ben', false],
  ['who has a share of nothing', packet, 0, 'alice', false],
])('%s may take a share: %5$s', (_, of, selfAmountCents, selfID, expected) => {
  const detail: PacketDetail = { packet: of, senderNickname: '', claims: [], selfAmountCents };
  expect(canGrabPacket(detail, selfID)).toBe(expected);
});

const card = { kind: 'packet', packetID: 'p', blessing: '', scene: 'single', senderID: 'ben', expireAt: 900 } as const;

// The card expires at 900, so 901 is past it and 800 is not. The rows at 901 with a share or a
// finished status show that both outrank expiry.
test.each([
  ['open', {}, 800, 'alice', 'open', 'open'],
  ['one’s own', {}, 800, 'ben', 'open', 'detail'],
  ['run out while the server calls it active', { status: 'active' }, 901, 'alice', 'expired', 'detail'],
  ['emptied, with a share', { status: 'finished', selfGrabbed: true }, 800, 'alice', 'claimed', 'detail'],
  ['emptied by others', { status: 'finished' }, 800, 'alice', 'finished', 'detail'],
  ['opened, long after', { status: 'active', selfGrabbed: true }, 901, 'alice', 'claimed', 'detail'],
  ['emptied by others, long after', { status: 'finished' }, 901, 'ben', 'finished', 'detail'],
] as const)('a card %s', (_, state, now, selfID, status, action) => {
  expect(describePacketCard(card, state, selfID, now)).toMatchObject({ status, action });
});
