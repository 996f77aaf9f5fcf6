/*
 * Describes the three kinds of payment, transfer, packet and withdrawal, as request fields and as
 * flat lists of content. The scene of a verified body picks the builder of its list in contentOf.
 * The order of the entries matters, because a ticket is compared with the list as JSON: the
 * request that pays must give the very list the PIN was entered for.
 */
import { z } from 'zod';
import type { PaymentContent } from './ledger';

/** A whole number of smallest units above 0. */
export const amountField = z.int().min(1);
export const idField = z.string().max(64);
export const keyField = z.string().min(1).max(100);

export const transferFields = { toUserID: idField, amountCents: amountField };
export const packetFields = {
  groupID: idField.optional(),
  toUserID: idField.optional(),
  type: z.enum(['lucky', 'equal']),
  totalCents: amountField,
  count: z.int().min(1),
};
export const withdrawalFields = { payoutAccountID: idField, amountCents: amountField };

const transferBody = z.object(transferFields);
const packetBody = z.object(packetFields);
const withdrawalBody = z.object(withdrawalFields);

export const transferContent = ({ toUserID, amountCents }: z.infer<typeof transferBody>): PaymentContent => [
  'transfer',
  toUserID,
  amountCents,
];

/**
 * A missing groupID or toUserID still takes up its place, so the list has six entries for a group
 * and for a person alike.
 */
export const packetContent = (packet: z.infer<typeof packetBody>): PaymentContent => {
  const { groupID = '', toUserID = '', type, totalCents, count } = packet;
  return ['packet', groupID, toUserID, type, totalCents, count];
};

export const withdrawalContent = (withdrawal: z.infer<typeof withdrawalBody>): PaymentContent => [
  'withdraw',
  withdrawal.payoutAccountID,
  withdrawal.amountCents,
];

/** What a PIN is entered for. */
export const bindingBody = z.discriminatedUnion('scene', [
  transferBody.extend({ scene: z.literal('transfer'), idempotencyKey: keyField }),
  packetBody.extend({ scene: z.literal('packet'), idempotencyKey: keyField }),
  withdrawalBody.extend({ scene: z.literal('withdraw'), idempotencyKey: keyField }),
]);

export function contentOf(binding: z.infer<typeof bindingBody>): PaymentContent {
  if (binding.scene === 'transfer') return transferContent(binding);
  return binding.scene === 'packet' ? packetContent(binding) : withdrawalContent(binding);
}
