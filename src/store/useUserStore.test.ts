import { afterEach, beforeEach, expect, test, vi } from 'vitest';

const sdk = vi.hoisted(() => ({ getSelfUserInfo: vi.fn() }));
const findUsersFull = vi.hoisted(() => vi.fn());
vi.mock('@/im/imsdk', () => ({ IMSDK: sdk }));
vi.mock('@/api/userApi', () => ({ findUsersFull }));

import { setSessionTerminator } from '@/api/sessionPolicy';
import { patchPerson, refreshPerson } from './usePeopleStore';
import { useUserStore } from './useUserStore';

const ended = vi.fn();
setSessionTerminator(ended);

const store = () => useUserStore.getState();

beforeEach(() => {
  vi.useFakeTimers({ now: 1_000_000 });
  findUsersFull.mockResolvedValue({ data: { users: [{ userID: 'me', role: 'admin' }] } });
});
afterEach(() => {
  vi.useRealTimers();
  vi.resetAllMocks();
});

test('the self user joins what both servers know', async () => {
  sdk.getSelfUserInfo.mockResolvedValue({ data: { userID: 'me', nickname: 'Me' } });
  await store().getSelfInfoByReq();
  await vi.advanceTimersByTimeAsync(50);
  expect(store().selfInfo).toMatchObject({ userID: 'me', nickname: 'Me', role: 'admin' });
});

test('an operator keeps the role when their name changes, and loses it when the server knows of none', async () => {
  sdk.getSelfUserInfo.mockResolvedValue({ data: { userID: 'me', nickname: 'Me' } });
  await store().getSelfInfoByReq();
  await vi.advanceTimersByTimeAsync(50);
  patchPerson('me', { nickname: 'Myself' });
  expect(store().selfInfo).toMatchObject({ nickname: 'Myself', role: 'admin' });

  findUsersFull.mockResolvedValue({ data: { users: [{ userID: 'me' }] } });
  await refreshPerson('me');
  expect(store().selfInfo.role).toBeUndefined();
});

test('a failed load is repeated three times; only a dead session ends the sign-in', async () => {
  sdk.getSelfUserInfo.mockRejectedValue({ errCode: 90004 });
  await store().getSelfInfoByReq();
  await vi.advanceTimersByTimeAsync(300_000);
  expect(sdk.getSelfUserInfo).toHaveBeenCalledTimes(4);
  expect(ended).not.toHaveBeenCalled();

  sdk.getSelfUserInfo.mockRejectedValue({ errCode: 1506 });
  await store().getSelfInfoByReq();
  expect(ended).toHaveBeenCalledExactlyOnceWith('kicked');
});
