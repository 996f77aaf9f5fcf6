import type { ConvState } from '@platform/wire';
import type { ImConversation, ImMessage } from '@/im/types';
import { conversationRecord } from './records';

export function parseLatest(latestMsg: string): ImMessage | null {
  if (!latestMsg) return null;
  try {
    return JSON.parse(latestMsg);
  } catch {
    return null;
  }
}

/** A message that only this device knows (unsent, failed, a hint) stays the latest until a newer one comes. */
function keepsLocalLatest(local: ImConversation, state: Omit<ConvState, 'latestMsg'>): boolean {
  return parseLatest(local.latestMsg)?.seq === 0 && state.maxSeq <= local.maxSeq;
}

/** What the server says of a conversation, joined with what only this device knows of it. */
export function mergeState(
  local: ImConversation | undefined,
  state: Omit<ConvState, 'latestMsg'>,
  latest: ImMessage | null,
): ImConversation {
  const merged: ImConversation = {
    ...conversationRecord(state),
    latestMsg: latest ? JSON.stringify(latest) : '',
    draftText: '',
    draftTextTime: 0,
  };
  if (!local) return merged;
  merged.draftText = local.draftText;
  merged.draftTextTime = local.draftTextTime;
  if (keepsLocalLatest(local, state)) {
    merged.latestMsg = local.latestMsg;
    merged.latestMsgSendTime = Math.max(local.latestMsgSendTime, state.latestMsgSendTime);
  }
  if (merged.latestMsgSendTime === 0 && local.draftText) merged.latestMsgSendTime = local.latestMsgSendTime;
  // Read here while the server did not know it yet: what is left can only be newer than that.
  if (local.hasReadSeq > state.hasReadSeq) {
    merged.hasReadSeq = local.hasReadSeq;
    merged.unreadCount = Math.min(state.unreadCount, Math.max(state.maxSeq - local.hasReadSeq, 0));
    if (merged.unreadCount === 0) merged.groupAtType = 0;
  }
  return merged;
}

export function isSameConversation(a: ImConversation, b: ImConversation): boolean {
  return Object.entries(a).every(([key, value]) => b[key as keyof ImConversation] === value);
}
