import type { MergeElem } from '@/im/types';

/** Characters of JSON text: some forty messages. What is longer reaches a chat without what its card does not show. */
const WHOLE_MAX = 16 * 1024;
const CARD_LINES = 4;
/** With more people in it, the title names nobody. */
const SPEAKERS_MAX = 3;

/** Forwarded messages as a chat shows them: with hundreds in each of its messages it takes seconds to open. */
export function shortHistory(history: MergeElem, size: number): MergeElem {
  if (size <= WHOLE_MAX || history.count) return history;
  const speakers = new Set<string>();
  const shown = history.multiMessage.filter(({ sendID }, index) => {
    const isFirstOfSpeaker = speakers.size < SPEAKERS_MAX && !speakers.has(sendID);
    speakers.add(sendID);
    return index < CARD_LINES || isFirstOfSpeaker;
  });
  return {
    title: history.title,
    abstractList: history.abstractList.slice(0, CARD_LINES),
    multiMessage: shown.map((message) =>
      message.mergeElem ? { ...message, mergeElem: { ...message.mergeElem, multiMessage: [] } } : message,
    ),
    count: history.multiMessage.length,
  };
}
