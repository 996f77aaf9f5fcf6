import type { ImMessage } from '@/im/types';

/**
 * Messages that the IM core does not have. Texts that it could not even build stand in the chat as failed ones until they
 * are built and sent, or deleted.
 */
export const LOCAL_FAILED_PREFIX = 'local-failed-';

export const isLocalFailedID = (clientMsgID: string): boolean => clientMsgID.startsWith(LOCAL_FAILED_PREFIX);

const placeholders = new Map<string, ImMessage[]>();
const rebuilds = new Map<string, () => Promise<void>>();

export function addLocalFailedPlaceholder(conversationID: string, message: ImMessage): void {
  if (conversationID) placeholders.set(conversationID, [...(placeholders.get(conversationID) ?? []), message]);
}

/** Gives whether it was still there. */
export function forgetLocalFailedPlaceholder(clientMsgID: string): boolean {
  let wasThere = false;
  for (const [conversationID, list] of placeholders) {
    const rest = list.filter((message) => message.clientMsgID !== clientMsgID);
    wasThere ||= rest.length < list.length;
    if (rest.length > 0) placeholders.set(conversationID, rest);
    else placeholders.delete(conversationID);
  }
  return wasThere;
}

export function localFailedPlaceholdersNotIn(conversationID: string, list: readonly ImMessage[]): ImMessage[] {
  const listed = new Set(list.map(({ clientMsgID }) => clientMsgID));
  return (placeholders.get(conversationID) ?? []).filter(({ clientMsgID }) => !listed.has(clientMsgID));
}

/** How a placeholder becomes a real message and is sent. */
export function setLocalFailedRebuild(clientMsgID: string, rebuild: () => Promise<void>): void {
  rebuilds.set(clientMsgID, rebuild);
}

export function takeLocalFailedRebuild(clientMsgID: string): (() => Promise<void>) | undefined {
  const rebuild = rebuilds.get(clientMsgID);
  rebuilds.delete(clientMsgID);
  return rebuild;
}
