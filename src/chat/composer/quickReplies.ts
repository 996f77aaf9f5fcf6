import { readLocalList, writeLocal } from '@/base/storage';
import { useLocal } from '@/base/useLocal';

const keyOf = (userID: string) => `${userID}_quickReplies` as const;

const readReplies = (userID: string): string[] =>
  readLocalList(keyOf(userID)).filter((text) => typeof text === 'string');

/** The texts that an operator keeps on this device, in the order in which they were written. */
export function useQuickReplies(userID: string) {
  useLocal(keyOf(userID));
  const write = (replies: string[]) => writeLocal(keyOf(userID), JSON.stringify(replies));
  return {
    replies: readReplies(userID),
    /** Without an index the text is a new one; an empty text changes nothing. */
    save: (text: string, index?: number) => {
      const replies = readReplies(userID);
      const trimmed = text.trim();
      if (!trimmed) return;
      if (index === undefined) write([...replies, trimmed]);
      else if (index < replies.length) write(replies.map((reply, n) => (n === index ? trimmed : reply)));
    },
    remove: (index: number) => write(readReplies(userID).filter((_, n) => n !== index)),
  };
}
