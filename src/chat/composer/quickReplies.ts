import { create } from 'zustand';
import { readLocalList, writeLocal } from '@/base/storage';

const keyOf = (userID: string) => `${userID}_quickReplies` as const;

/** By user; kept here too, since storage may refuse what is written. */
const useQuickReplyStore = create<Record<string, readonly string[]>>()(() => ({}));

const repliesOf = (userID: string): readonly string[] =>
  useQuickReplyStore.getState()[userID] ?? readLocalList(keyOf(userID)).filter((text) => typeof text === 'string');

function write(userID: string, replies: readonly string[]): void {
  useQuickReplyStore.setState({ [userID]: replies });
  writeLocal(keyOf(userID), JSON.stringify(replies));
}

/** The texts that an operator keeps on this device, in the order in which they were written. */
export function useQuickReplies(userID: string) {
  const kept = useQuickReplyStore((state) => state[userID]);
  return {
    replies: kept ?? repliesOf(userID),
    /** Without an index the text is a new one; an empty text changes nothing. */
    save: (text: string, index?: number) => {
      const replies = repliesOf(userID);
      const trimmed = text.trim();
      if (!trimmed) return;
      if (index === undefined) write(userID, [...replies, trimmed]);
      else if (index < replies.length) write(userID, replies.with(index, trimmed));
    },
    remove: (index: number) => write(userID, repliesOf(userID).toSpliced(index, 1)),
  };
}
