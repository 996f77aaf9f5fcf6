/*
 * Takes conversation IDs apart into a pair of users or a group, and finds a user's peer from that.
 */
import { pairConversationID } from '@/im/conversationIds';

type ConversationParties = { pair: [string, string] } | { groupID: string };

export function partiesOf(conversationID: string): ConversationParties | null {
  const [kind, first, second, ...rest] = conversationID.split('_');
  if (!first || rest.length > 0) return null;
  if (kind === 'sg' && second === undefined) return { groupID: first };
  // Building the ID again refuses a pair in the wrong order: `si_ben_alice` gives null.
  if (kind === 'si' && second && pairConversationID(first, second) === conversationID) return { pair: [first, second] };
  return null;
}

/** The other one of a pair; oneself among saved messages, '' in groups. */
export function peerOf(conversationID: string, userID: string): string {
  const parties = partiesOf(conversationID);
  if (!parties || !('pair' in parties)) return '';
  const [a, b] = parties.pair;
  // Somebody outside the pair gets its first user, so membership has to be checked separately.
  return a === userID ? b : a;
}
