import { useEffect } from 'react';
import type { ImConversation } from '@/im/types';
import { isGroupConversationType } from '@/store/conversationOrder';
import { useConversationStore } from '@/store/useConversationStore';
import { useUserStore } from '@/store/useUserStore';
import {
  postDisplayNamesToServiceWorker,
  postShowDetailToServiceWorker,
  SW_DISPLAY_NAMES_LIMIT,
  syncLocaleToServiceWorker,
} from './serviceWorkerBridge';

/** What the people of the newest one-to-one chats are called here, by user ID. */
export function displayNamesOf(conversations: readonly ImConversation[]): Record<string, string> {
  const names = new Map<string, string>();
  for (const { conversationType, userID, showName } of conversations) {
    if (names.size >= SW_DISPLAY_NAMES_LIMIT) break;
    if (!isGroupConversationType(conversationType) && userID && showName) names.set(userID, showName);
  }
  return Object.fromEntries(names);
}

/** Gives the service worker what its notifications need; while nobody is signed in it knows no names. */
export function useServiceWorkerDisplayNames(enabled: boolean): void {
  const showDetail = useUserStore((state) => state.appSettings.showMessageDetail);
  // A text, so that a new message alone posts nothing.
  const names = useConversationStore((state) => JSON.stringify(enabled ? displayNamesOf(state.conversationList) : {}));

  useEffect(syncLocaleToServiceWorker, []);
  useEffect(() => void postShowDetailToServiceWorker(showDetail), [showDetail]);
  useEffect(() => void postDisplayNamesToServiceWorker(JSON.parse(names)), [names]);
}
