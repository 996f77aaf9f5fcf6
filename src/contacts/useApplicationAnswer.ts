/*
 * Runs the two answers to a request through one useExclusive, so both buttons share one busy
 * state. The chosen answer is sent with the function passed in; the page closes on success, and a
 * failure is shown while the page stays.
 */
import { useState } from 'react';
import { useClosePage } from '@/mobile/shell/frame/useClosePage';
import { RELATION_ACTION_FALLBACK_KEYS } from '@/store/groupErrors';
import { useExclusive } from '@/ui/useExclusive';
import { showRelationFailure } from './relationFailure';

export type Answer = 'accept' | 'refuse';

const FALLBACK_KEYS = { accept: RELATION_ACTION_FALLBACK_KEYS.accept, refuse: RELATION_ACTION_FALLBACK_KEYS.reject };

/** Answers a request, once, and closes its page; gives what the card of the request needs for it. */
export function useApplicationAnswer(send: Record<Answer, () => Promise<void>>) {
  const { busy, run } = useExclusive();
  const [answer, setAnswer] = useState<Answer>();
  const closePage = useClosePage();
  const reply = (chosen: Answer) =>
    void run(async () => {
      // Set before sending, so that the card can tell which of the two is under way.
      setAnswer(chosen);
      try {
        await send[chosen]();
        closePage();
      } catch (error) {
        showRelationFailure('answering a request', error, { fallback: FALLBACK_KEYS[chosen] });
      }
    });
  // The last answer stays in the state afterwards, hence it is given out only while busy.
  return {
    busy: busy ? answer : undefined,
    onAccept: () => reply('accept'),
    onRefuse: () => reply('refuse'),
  };
}
