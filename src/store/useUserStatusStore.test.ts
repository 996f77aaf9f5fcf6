import { afterEach, beforeEach, expect, test, vi } from 'vitest';

const sdk = vi.hoisted(() => ({ subscribeUsersStatus: vi.fn(), unsubscribeUsersStatus: vi.fn() }));
const api = vi.hoisted(() => ({ subscribeOnlineUsers: vi.fn(), unsubscribeOnlineUsers: vi.fn() }));
vi.mock('@/im/imsdk', () => ({ IMSDK: sdk }));
vi.mock('@/api/presenceApi', () => api);
vi.mock('@/api/userApi', () => ({}));

import { collectPresenceTargets, createPresenceInterest } from './presenceInterest';
import { useConnectionStore } from './useConnectionStore';
import { useLightStatusStore } from './useLightStatusStore';
import { usePeopleStore } from './usePeopleStore';
import { useUserStatusStore } from './useUserStatusStore';

const presence = () => useUserStatusStore.getState();
const ids = (prefix: string, count: number) => Array.from({ length: count }, (_, index) => `${prefix}${index}`);

beforeEach(() => {
  vi.useFakeTimers();
  useConnectionStore.getState().onConnectSuccess();
  api.subscribeOnlineUsers.mockImplementation(async (userIDs: string[]) => userIDs);
  api.unsubscribeOnlineUsers.mockResolvedValue({});
  sdk.unsubscribeUsersStatus.mockResolvedValue({});
  sdk.subscribeUsersStatus.mockImplementation(async (userIDs: string[]) => ({
    data: userIDs.map((userID) => ({ userID, status: 1 })),
  }));
});
afterEach(() => {
  vi.useRealTimers();
  vi.resetAllMocks();
});

test('an open profile comes before the chat, and the chat before the lists', () => {
  const targets = collectPresenceTargets({ list: ids('l', 60), chat: ['l3', ...ids('c', 49)], profile: ['p', ''] });
  expect(targets).toHaveLength(100);
  expect(targets.slice(0, 2)).toEqual(['p', 'l3']);
  expect(targets.at(-1)).toBe('l49');
});

test('a user shown by two rows is followed until both are gone; the one shown last comes first', () => {
  const onChange = vi.fn();
  const interest = createPresenceInterest({ schedule: (publish) => void setTimeout(publish, 0), onChange });
  for (const id of ['a', 'b', 'a']) interest.acquire(id);
  vi.runAllTimers();
  interest.release('a');
  vi.runAllTimers();
  interest.release('a');
  vi.runAllTimers();
  expect(onChange.mock.calls).toEqual([[['a', 'b']], [['b']]]);
});

test('the subscription follows what is shown and is renewed after a reconnect', async () => {
  useConnectionStore.getState().onConnecting();
  presence().setStatusSource('chat', ['early']);
  await vi.advanceTimersByTimeAsync(0);
  expect(api.subscribeOnlineUsers).not.toHaveBeenCalled();

  useConnectionStore.getState().onConnectSuccess();
  presence().setStatusSource('chat', ['a', 'b']);
  presence().setStatusSource('chat', ['a', 'b']);
  await vi.advanceTimersByTimeAsync(0);
  expect(api.subscribeOnlineUsers).toHaveBeenCalledTimes(1);
  expect(presence().getUserStatus('b')).toBe(1);

  api.subscribeOnlineUsers.mockResolvedValueOnce(['a']);
  presence().resyncUserStatusSubscription();
  await vi.advanceTimersByTimeAsync(0);
  expect(sdk.unsubscribeUsersStatus).toHaveBeenCalledExactlyOnceWith(['b']);

  presence().setStatusSource('chat', []);
  await vi.advanceTimersByTimeAsync(0);
  expect(sdk.unsubscribeUsersStatus).toHaveBeenLastCalledWith(['a']);
  expect(api.unsubscribeOnlineUsers).toHaveBeenCalledTimes(1);
});

test('an older signal does not bring a status back', () => {
  usePeopleStore.setState({ people: { a: { userID: 'a', nickname: 'Ann', faceURL: '' } } });
  const { applySignal, statusOf } = useLightStatusStore.getState();
  expect(applySignal('a', 3, Date.now() + 10_000, 2000)).toBe(true);
  expect(applySignal('a', 5, 0, 1000)).toBe(false);
  expect(statusOf('a')).toBe(3);
  expect(applySignal('10000', 3, 0, 0)).toBe(false);
});
