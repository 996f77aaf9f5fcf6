import { textOf } from '@/base/records';
import type { ImMessage } from '@/im/types';
import { customPayloadData, customPayloadOf, customTypeOf } from '@/messages/customPayload';
import { CUSTOM_MESSAGE_TYPE } from '@/messages/customTypes';

export interface PacketCard {
  kind: 'packet';
  packetID: string;
  blessing: string;
  /** in milliseconds since the epoch */
  expireAt?: number;
  scene?: string;
  senderID?: string;
}

export interface TransferCard {
  kind: 'transfer';
  transferID: string;
  /** in the smallest unit of the wallet's currency */
  amountCents: number;
  remark: string;
}

const integerOf = (value: unknown): number | undefined =>
  typeof value === 'number' && Number.isSafeInteger(value) ? value : undefined;

/** What a red packet or transfer says; nothing for any other message. */
export function parseFinanceCard(message: ImMessage): PacketCard | TransferCard | undefined {
  const type = customTypeOf(message);
  // The server puts the fields into `data`; without it they are the payload itself.
  const data = { ...customPayloadOf(message), ...customPayloadData(message) } as Record<string, unknown>;
  if (type === CUSTOM_MESSAGE_TYPE.RedPacket) {
    return {
      kind: 'packet',
      packetID: textOf(data.packetID),
      blessing: textOf(data.blessing).trim(),
      expireAt: integerOf(data.expireAt),
      scene: textOf(data.scene) || undefined,
      senderID: textOf(data.senderID) || undefined,
    };
  }
  if (type === CUSTOM_MESSAGE_TYPE.Transfer) {
    return {
      kind: 'transfer',
      transferID: textOf(data.transferID),
      amountCents: integerOf(data.amountCents) ?? 0,
      remark: textOf(data.remark).trim(),
    };
  }
  return undefined;
}
