import { useCallback, useEffect, useState } from 'react';
import { subscribeWebPush } from '@/api/webPush';
import { onAppResume, onPageVisible } from '@/base/appLifecycle';
import { VrelPush } from '@/base/plugins';
import { isAndroidShell } from '@/base/runtime';
import { raceWithDefault } from '@/base/timers';

export type NotificationPermissionState = 'granted' | 'denied' | 'default' | 'unsupported';

interface NotificationPermissionAdapter {
  canOpenSystemSettings: boolean;
  getPermission(): Promise<NotificationPermissionState>;
  /** true when the settings were opened */
  openSystemSettings(): Promise<boolean>;
  /** Tells when the permission may have changed outside the page; gives the remover. */
  onResume(listener: () => void): () => void;
  request(): Promise<NotificationPermissionState>;
}

const RESUME_GAP_MS = 300;
const REQUEST_LIMIT_MS = 20_000;

/** One return to the app raises several events. */
function oncePerResume(listener: () => void): () => void {
  let lastRunAt = Number.NEGATIVE_INFINITY;
  return () => {
    const now = Date.now();
    if (now - lastRunAt < RESUME_GAP_MS) return;
    lastRunAt = now;
    listener();
  };
}

const NATIVE_STATES: Record<string, NotificationPermissionState | undefined> = {
  granted: 'granted',
  denied: 'denied',
  prompt: 'default',
  'prompt-with-rationale': 'default',
};
const nativeStateOf = (value: string | undefined) => NATIVE_STATES[value ?? ''] ?? 'unsupported';

const phoneShellPermission: NotificationPermissionAdapter = {
  canOpenSystemSettings: true,
  getPermission: () =>
    VrelPush.checkPermission().then(
      ({ notifications }) => nativeStateOf(notifications),
      () => 'unsupported',
    ),
  openSystemSettings: () =>
    VrelPush.openNotificationSettings().then(
      () => true,
      () => false,
    ),
  onResume: (listener) => {
    const run = oncePerResume(listener);
    const stops = [onAppResume(run), onPageVisible(run)];
    return () => {
      for (const stop of stops) stop();
    };
  },
  async request() {
    const before = await this.getPermission();
    if (before === 'granted' || before === 'unsupported') return before;
    // The system's dialog takes the screen from the app; a refusal without one can only be undone in the settings.
    let wasDialogShown = false;
    const notePause = () => {
      wasDialogShown = true;
    };
    window.addEventListener('blur', notePause);
    document.addEventListener('pause', notePause);
    const answer: { notifications?: string; permanentlyDenied?: boolean } | undefined = await raceWithDefault(
      VrelPush.requestPermission(),
      REQUEST_LIMIT_MS,
      undefined,
    ).catch(() => undefined);
    window.removeEventListener('blur', notePause);
    document.removeEventListener('pause', notePause);
    const state = answer ? nativeStateOf(answer.notifications) : await this.getPermission();
    if (state === 'denied' && (answer?.permanentlyDenied || !wasDialogShown)) await this.openSystemSettings();
    return state;
  },
};

const canNotify = () =>
  typeof Notification !== 'undefined' && 'serviceWorker' in navigator && typeof PushManager !== 'undefined';

const browserPermission: NotificationPermissionAdapter = {
  canOpenSystemSettings: false,
  getPermission: async () => (canNotify() ? Notification.permission : 'unsupported'),
  openSystemSettings: async () => false,
  onResume: (listener) => {
    const run = oncePerResume(listener);
    const stopPage = onPageVisible(run);
    const watching = navigator.permissions?.query({ name: 'notifications' }).catch(() => undefined);
    watching?.then((status) => status?.addEventListener('change', run));
    return () => {
      stopPage();
      watching?.then((status) => status?.removeEventListener('change', run));
    };
  },
  async request() {
    const before = await this.getPermission();
    if (before !== 'default') return before;
    // Older web views answer by the callback only.
    return new Promise((resolve) => {
      const fail = () => resolve(Notification.permission);
      try {
        Notification.requestPermission(resolve)?.then(resolve, fail);
      } catch {
        fail();
      }
    });
  },
};

export const getNotificationPermissionAdapter = (): NotificationPermissionAdapter =>
  isAndroidShell ? phoneShellPermission : browserPermission;

let lastState: NotificationPermissionState | undefined;

/** A login subscribes to pushes that are allowed by then; this sees to those allowed later, in the app or outside. */
function note(next: NotificationPermissionState): void {
  if (next === 'granted' && lastState !== undefined && lastState !== next) void subscribeWebPush();
  lastState = next;
}

/** The state is undefined until it has been read for the first time. */
export function useNotificationPermission() {
  const adapter = getNotificationPermissionAdapter();
  const [state, setState] = useState(lastState);

  const remember = useCallback((next: NotificationPermissionState) => {
    note(next);
    setState(next);
    return next;
  }, []);
  const refresh = useCallback(async () => remember(await adapter.getPermission()), [adapter, remember]);
  const request = useCallback(async () => remember(await adapter.request()), [adapter, remember]);

  useEffect(() => {
    void refresh();
    return adapter.onResume(() => void refresh());
  }, [adapter, refresh]);

  return {
    state,
    request,
    refresh,
    openSystemSettings: adapter.openSystemSettings,
    canOpenSystemSettings: adapter.canOpenSystemSettings,
  };
}
