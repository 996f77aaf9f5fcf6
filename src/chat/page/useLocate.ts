import { type RefObject, useCallback, useEffect, useRef, useState } from 'react';
import { afterFrames } from '@/base/timers';
import { tMobile } from '@/i18n/i18n';
import type { ImMessage } from '@/im/types';
import { showToast } from '@/ui/feedback';
import type { MessageListHandle } from './MessageList';

const tellMissing = () => showToast(tMobile('quoteMsgNotInHistory'), 'info');

/** Finds a message of the chat, loading older pages when it has to, and shows it in the middle of the list. */
export function useLocate(
  list: RefObject<MessageListHandle | null>,
  messages: readonly ImMessage[],
  load: (clientMsgID: string) => Promise<boolean>,
): (clientMsgID: string) => Promise<void> {
  const [targetID, setTargetID] = useState('');
  const isBusy = useRef(false);

  useEffect(() => {
    if (!targetID || !messages.some(({ clientMsgID }) => clientMsgID === targetID)) return;
    return afterFrames(1, () => {
      setTargetID('');
      if (!list.current?.scrollToMessage(targetID)) tellMissing();
    });
  }, [targetID, messages, list]);

  return useCallback(
    async (clientMsgID) => {
      if (!clientMsgID || isBusy.current) return;
      isBusy.current = true;
      const isLoaded = await load(clientMsgID);
      isBusy.current = false;
      if (isLoaded) setTargetID(clientMsgID);
      else tellMissing();
    },
    [load],
  );
}
