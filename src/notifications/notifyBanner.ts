import { useEffect, useState } from 'react';
import { create } from 'zustand';
import { readLocal, writeLocal } from '@/base/storage';
import { usePageVisible } from '@/mobile/shell/frame/pageContext';
import { type NotificationPermissionState, useNotificationPermission } from './permission';

const DISMISSED_KEY = 'vrelmoot:pwa:notif-dismissed';

interface PwaState {
  /** a message has arrived, so that notifications have become worth a question */
  notifyBannerPending: boolean;
  setNotifyBannerPending(value: boolean): void;
}

const usePwaStore = create<PwaState>()((set) => ({
  notifyBannerPending: false,
  setNotifyBannerPending: (notifyBannerPending) => set({ notifyBannerPending }),
}));

const isNotifyBannerDismissed = () => Boolean(readLocal(DISMISSED_KEY));
const setNotifyBannerDismissed = (value: '1' | 'denied') => writeLocal(DISMISSED_KEY, value);

export function shouldShowNotifyBanner(facts: {
  permission: NotificationPermissionState | undefined;
  pending: boolean;
  dismissed: boolean;
}): boolean {
  return facts.permission === 'default' && facts.pending && !facts.dismissed;
}

/** Makes the banner wait for the first message of this run; called once when the main area's module loads. */
export function offerNotificationsAfterFirstMessage(): void {
  const offer = () => {
    if (!isNotifyBannerDismissed()) usePwaStore.getState().setNotifyBannerPending(true);
  };
  window.addEventListener('vrelmoot:first-message', offer, { once: true });
}

/**
 * The question whether to allow notifications, at the top of the chats list. It comes while the list is out of sight: a
 * list that moves down under a finger opens the wrong chat.
 */
export function useNotifyBanner() {
  const { state, request } = useNotificationPermission();
  const { notifyBannerPending, setNotifyBannerPending } = usePwaStore();
  const isListSeen = usePageVisible();
  const [pending, setPending] = useState(false);
  useEffect(() => {
    if (notifyBannerPending && !isListSeen) setPending(true);
  }, [notifyBannerPending, isListSeen]);

  const hide = () => {
    setPending(false);
    setNotifyBannerPending(false);
  };
  return {
    visible: shouldShowNotifyBanner({ permission: state, pending, dismissed: isNotifyBannerDismissed() }),
    allow: async () => {
      hide();
      if ((await request()) === 'denied') setNotifyBannerDismissed('denied');
    },
    close: () => {
      setNotifyBannerDismissed('1');
      hide();
    },
  };
}
