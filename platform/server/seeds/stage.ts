import { newMessageID } from '@platform/messageID';
import { customMessage } from '@platform/server/customMessage';
import type { Platform } from '@platform/server/platform';
import type { OutgoingMessage } from '@platform/wire';
import { MINUTE_MS } from '@/base/durations';
import type { ImMessage } from '@/im/types';

/** A person's ID, or a group's. */
export type To = { recvID: string } | { groupID: string };

/** What is said, without what every message has. */
export type Said = Omit<OutgoingMessage, 'clientMsgID'>;

/** Lets the demo people act in the past, through the same requests as everybody else. */
export function createStage({ im }: Platform, setTime: (time: number | null) => void) {
  const start = Date.now();

  const at = <T>(minutesAgo: number, act: () => T): T => {
    setTime(start - minutesAgo * MINUTE_MS);
    try {
      return act();
    } finally {
      setTime(null);
    }
  };

  return {
    at,
    /** What a person sends. */
    say: (minutesAgo: number, from: string, to: To, said: Said): ImMessage =>
      at(minutesAgo, () => {
        const message = { ...said, clientMsgID: newMessageID(start - minutesAgo * MINUTE_MS) };
        return im.request(from, 'sendMessage', { recvID: '', groupID: '', ...to, message }).message;
      }),
    /** What only the server may post in a person's name. */
    post: (minutesAgo: number, from: string, to: To, customType: number | string, fields: object) =>
      at(minutesAgo, () => im.post({ sendID: from, ...to, ...customMessage({ customType, ...fields }) })),
    read: (reader: string, { seq, conversationID = '' }: Pick<ImMessage, 'seq' | 'conversationID'>) =>
      im.request(reader, 'markConversationMessageAsRead', { conversationID, seq }),
  };
}

export type Stage = ReturnType<typeof createStage>;
