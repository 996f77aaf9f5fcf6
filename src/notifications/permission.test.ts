// @vitest-environment jsdom
import { act, renderHook } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { subscribeWebPush } from '@/api/webPush';
import { useNotificationPermission } from './permission';

vi.mock('@/api/webPush', () => ({ subscribeWebPush: vi.fn() }));

test("what is allowed in the browser's own settings brings pushes at once", async () => {
  const browser = { permission: 'denied' };
  vi.stubGlobal('Notification', browser);
  vi.stubGlobal('PushManager', class {});
  vi.stubGlobal('navigator', { serviceWorker: {} });
  // The chats list and the settings both ask.
  const { result } = renderHook(() => [useNotificationPermission().state, useNotificationPermission().state]);
  await act(async () => {});
  expect(result.current).toEqual(['denied', 'denied']);
  browser.permission = 'granted';
  await act(async () => void document.dispatchEvent(new Event('visibilitychange')));
  expect(result.current).toEqual(['granted', 'granted']);
  expect(subscribeWebPush).toHaveBeenCalledTimes(1);
});
