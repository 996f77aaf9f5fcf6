import { useCallback, useEffect, useState } from 'react';
import type { LocateOutcome } from '@/conversations/history';
import { tMobile } from '@/i18n/i18n';
import type { ImMessage } from '@/im/types';
import { showToast } from '@/ui/feedback';
import type { SoughtMessage } from './listState';

const tellMissing = () => showToast(tMobile('quoteMsgNotInHistory'), 'info');

interface LocateOptions {
  /** what the chat shows */
  messages: readonly ImMessage[];
  /** the list is on the screen, or another one is being loaded */
  isListed: boolean;
  /** brings a message into the list */
  load: (clientMsgID: string) => Promise<LocateOutcome>;
}

interface Locate {
  /** what the list has to show */
  sought?: SoughtMessage;
  /** shows a message in the middle of the list, or says why not */
  locate: (clientMsgID: string) => Promise<void>;
  /** the same for who deals with a missing message */
  find: (clientMsgID: string) => Promise<LocateOutcome>;
}

/** Finds messages of the chat, however far back they lie. */
export function useLocate({ messages, isListed, load }: LocateOptions): Locate {
  const [sought, setSought] = useState<SoughtMessage>();

  // A new list begins where its own messages say.
  useEffect(() => {
    if (isListed) return () => setSought(undefined);
  }, [isListed]);

  const isMissing = sought && !messages.some(({ clientMsgID }) => clientMsgID === sought.id);
  // biome-ignore lint/correctness/useExhaustiveDependencies: told once for each message that was looked for
  useEffect(() => {
    if (isMissing) tellMissing();
  }, [sought]);

  const find = useCallback(
    async (clientMsgID: string) => {
      const outcome = await load(clientMsgID);
      if (outcome === 'found') setSought((before) => ({ id: clientMsgID, count: (before?.count ?? 0) + 1 }));
      if (outcome === 'failed') showToast(tMobile('operationFailed'), 'error');
      return outcome;
    },
    [load],
  );
  const locate = useCallback(
    async (clientMsgID: string) => {
      if (clientMsgID && (await find(clientMsgID)) === 'missing') tellMissing();
    },
    [find],
  );
  return { sought, locate, find };
}
