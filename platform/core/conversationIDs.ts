/*
 * Derives a conversation's ID from its two users or its group, without a lookup.
 */
import type { ImMessage } from '@/im/types';

/**
 * Sorted, so both sides get the same ID: b and a give si_a_b.
 */
export const peerConversationID = (userID: string, peerID: string) => `si_${[userID, peerID].sort().join('_')}`;

export const groupConversationID = (groupID: string) => `sg_${groupID}`;

export function conversationIDOf(message: ImMessage): string {
  return message.groupID ? groupConversationID(message.groupID) : peerConversationID(message.sendID, message.recvID);
}
