import { type RefObject, useCallback, useEffect, useRef, useState } from 'react';
import { afterFrames } from '@/base/timers';
import { tMobile } from '@/i18n/i18n';
import type { ImMessage } from '@/im/types';
import { showToast } from '@/ui/feedback';
import type { MessageListHandle } from './MessageList';

const tellMissing = () => showToast(tMobile('quoteMsgNotInHistory'), 'info');

interface LocateOptions {
  /** what the chat shows */
  messages: readonly ImMessage[];
  /** by the first picture of each group, which has the row */
  imageGroups: ReadonlyMap<string, ImMessage[]>;
  /** loads older pages until the message is there */
  load: (clientMsgID: string) => Promise<boolean>;
}

/** The row in which a message is shown. */
function rowIDOf(messageID: string, imageGroups: LocateOptions['imageGroups']): string {
  const isWanted = ({ clientMsgID }: ImMessage) => clientMsgID === messageID;
  return [...imageGroups].find(([, members]) => members.some(isWanted))?.[0] ?? messageID;
}

interface Locate {
  /** shows a message in the middle of the list, or says that it is not there */
  locate: (clientMsgID: string) => Promise<void>;
  /** the same for who deals with a missing message: false */
  find: (clientMsgID: string) => Promise<boolean>;
}

/** Finds messages of the chat, loading older pages when it has to. */
export function useLocate(list: RefObject<MessageListHandle | null>, options: LocateOptions): Locate {
  const { messages, imageGroups, load } = options;
  const [targetID, setTargetID] = useState('');
  const isBusy = useRef(false);

  useEffect(() => {
    if (!targetID || !messages.some(({ clientMsgID }) => clientMsgID === targetID)) return;
    return afterFrames(1, () => {
      setTargetID('');
      if (!list.current?.scrollToMessage(rowIDOf(targetID, imageGroups))) tellMissing();
    });
  }, [targetID, messages, imageGroups, list]);

  const find = useCallback(
    async (clientMsgID: string) => {
      const isLoaded = await load(clientMsgID);
      if (isLoaded) setTargetID(clientMsgID);
      return isLoaded;
    },
    [load],
  );
  const locate = useCallback(
    async (clientMsgID: string) => {
      if (!clientMsgID || isBusy.current) return;
      isBusy.current = true;
      const isFound = await find(clientMsgID);
      isBusy.current = false;
      if (!isFound) tellMissing();
    },
    [find],
  );
  return { locate, find };
}
