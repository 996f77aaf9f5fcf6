import { afterEach, beforeEach, expect, test, vi } from 'vitest';

const sdk = vi.hoisted(() => ({ getSelfUserInfo: vi.fn(), logout: vi.fn() }));
const findUsersFull = vi.hoisted(() => vi.fn());
const session = vi.hoisted(() => ({ unsubscribeWebPush: vi.fn(), signOutDeviceQuietly: vi.fn() }));
vi.mock('@/im/imsdk', () => ({ IMSDK: sdk }));
vi.mock('@/api/userApi', () => ({ findUsersFull }));
vi.mock('@/api/webPush', () => ({ unsubscribeWebPush: session.unsubscribeWebPush }));
vi.mock('@/api/deviceApi', () => ({ signOutDeviceQuietly: session.signOutDeviceQuietly }));

import { getChatToken, storeCredentials } from '@/api/credentials';
import { setSessionExpiredHandler } from '@/api/sessionPolicy';
import { onAccountRevoked, useUserStore } from './useUserStore';

const ended = vi.fn();
setSessionExpiredHandler(ended);

const store = () => useUserStore.getState();
const settle = () => vi.advanceTimersByTimeAsync(0);

beforeEach(() => {
  vi.useFakeTimers({ now: 1_000_000 });
  storeCredentials({ chatToken: 'chat', imToken: 'im', userID: 'me' });
  findUsersFull.mockResolvedValue({ data: { users: [{ userID: 'me', role: 'admin' }] } });
});
afterEach(async () => {
  await store().userLogout(true);
  vi.useRealTimers();
  vi.resetAllMocks();
});

test('the self user joins what both servers know', async () => {
  sdk.getSelfUserInfo.mockResolvedValue({ data: { userID: 'me', nickname: 'Me' } });
  await store().getSelfInfoByReq();
  await vi.advanceTimersByTimeAsync(50);
  expect(store().selfInfo).toMatchObject({ userID: 'me', nickname: 'Me', role: 'admin' });
});

test('a failed load is repeated three times; only a dead session ends the sign-in', async () => {
  sdk.getSelfUserInfo.mockRejectedValue({ errCode: 90004 });
  await store().getSelfInfoByReq();
  await vi.advanceTimersByTimeAsync(300_000);
  expect(sdk.getSelfUserInfo).toHaveBeenCalledTimes(4);
  expect(ended).not.toHaveBeenCalled();

  sdk.getSelfUserInfo.mockRejectedValue({ errCode: 1506 });
  await store().getSelfInfoByReq();
  await settle();
  expect(ended).toHaveBeenCalledExactlyOnceWith({ messageKey: 'toast.loginExpiration', source: 'selfInfo' });
  expect(getChatToken()).toBe('');
});

test('the answer for a user who has signed out meanwhile is dropped', async () => {
  let answer = (_: unknown) => {};
  sdk.getSelfUserInfo.mockReturnValue(new Promise((resolve) => (answer = resolve)));
  const load = store().getSelfInfoByReq();
  await store().userLogout(true);
  answer({ data: { userID: 'me', nickname: 'Me' } });
  await load;
  expect(store().selfInfo.userID).toBe('');
});

test('a sign-out goes through although the core does not answer it; a forced one tells no server', async () => {
  sdk.logout.mockRejectedValue({ errCode: 90004 });
  await store().userLogout();
  expect(session.signOutDeviceQuietly).toHaveBeenCalledTimes(1);
  expect(getChatToken()).toBe('');
  await store().userLogout(true);
  expect([sdk.logout.mock.calls.length, session.signOutDeviceQuietly.mock.calls.length]).toEqual([1, 1]);
});

test('a revoked account ends the session once, and never by the answer to an earlier session', async () => {
  onAccountRevoked(20012, 'token of last week');
  expect(ended).not.toHaveBeenCalled();
  onAccountRevoked(20012, 'chat');
  onAccountRevoked(20012, 'chat');
  await settle();
  expect(ended).toHaveBeenCalledExactlyOnceWith({
    messageKey: 'errCode.accountSuspended',
    source: 'http',
    code: 20012,
  });
});
