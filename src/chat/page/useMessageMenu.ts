import { useCallback } from 'react';
import { useLatest } from '@/base/useLatest';
import { type MessageMenuContext, openMessageMenu } from '@/chat/actions/messageMenu';
import { type ImMessage, MESSAGE_STATUS } from '@/im/types';

interface MenuFacts {
  menu: MessageMenuContext;
  onRetry: (failed: ImMessage[], bubble: HTMLElement) => void;
  /** by the first picture of each group */
  imageGroups: ReadonlyMap<string, ImMessage[]>;
}

/** What a long press does; always the same function, so that no bubble is drawn anew for it. */
export function useMessageMenu(facts: MenuFacts): (message: ImMessage, bubble: HTMLElement) => void {
  const latest = useLatest(facts);
  return useCallback((message, bubble) => {
    const { menu, onRetry, imageGroups } = latest.current;
    const [first = message, ...others] = imageGroups.get(message.clientMsgID) ?? [];
    const failed = [first, ...others].filter(({ status }) => status === MESSAGE_STATUS.failed);
    if (failed.length > 0) onRetry(failed, bubble);
    else void openMessageMenu(menu, [first, ...others], bubble);
  }, []);
}
