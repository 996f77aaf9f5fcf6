import { badRequest } from '@platform/server/http/refusal';
import type { ImPort } from '@platform/server/ports';

/** Whom a message in this conversation goes to, seen by one of its people. */
export type Receiver = { recvID: string } | { groupID: string };

export const idOf = (receiver: Receiver) => ('groupID' in receiver ? receiver.groupID : receiver.recvID);

/** Everybody who reads the conversation; `userID` is one of them. */
export function readersOf(im: ImPort, conversationID: string, userID: string): string[] {
  const to = receiverIn(conversationID, userID);
  return 'groupID' in to ? im.membersOf(to.groupID) : [userID, to.recvID];
}

export function receiverIn(conversationID: string, userID: string): Receiver {
  const [kind, first, second] = conversationID.split('_');
  if (kind === 'sg' && first) return { groupID: first };
  if (kind === 'si' && first && second && (first === userID || second === userID)) {
    return { recvID: first === userID ? second : first };
  }
  throw badRequest('Not a conversation of yours');
}
