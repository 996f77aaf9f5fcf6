import { afterEach, beforeEach, expect, test, vi } from 'vitest';

const findUsersFull = vi.hoisted(() => vi.fn());
vi.mock('@/api/userApi', () => ({ findUsersFull }));

import { useConnectionStore } from './useConnectionStore';
import { ensurePeople, patchPerson, refreshPerson, replacePerson, usePeopleStore } from './usePeopleStore';

const person = (userID: string, fields = {}) => ({ userID, nickname: `Name ${userID}`, faceURL: '', ...fields });
const people = () => usePeopleStore.getState().people;
const asked = () => findUsersFull.mock.calls.map(([userIDs]) => userIDs);

beforeEach(() => {
  vi.useFakeTimers();
  findUsersFull.mockImplementation(async (ids: string[]) => ({
    data: { users: ids.filter((id) => id !== 'gone').map((id) => person(id)) },
  }));
});
afterEach(async () => {
  await vi.advanceTimersByTimeAsync(60_000);
  usePeopleStore.setState({ people: {} });
  vi.useRealTimers();
  vi.resetAllMocks();
});

test('who is asked for within a moment comes with one request, and stays fresh for half a minute', async () => {
  let answer = () => {};
  findUsersFull.mockImplementationOnce(async (ids: string[]) => {
    await new Promise<void>((resolve) => (answer = resolve));
    return { data: { users: ids.filter((id) => id !== 'gone').map((id) => person(id)) } };
  });
  ensurePeople(['ann', 'gone', '']);
  ensurePeople(['ben', 'ann', 'x'.repeat(65)]);
  await vi.advanceTimersByTimeAsync(50);
  ensurePeople(['ann']);
  answer();
  await vi.advanceTimersByTimeAsync(1000);
  expect(asked()).toEqual([['ann', 'gone', 'ben']]);
  expect(people()).toEqual({ ann: person('ann'), ben: person('ben'), gone: null });

  const before = people();
  ensurePeople(['ann']);
  await vi.advanceTimersByTimeAsync(30_000);
  expect(findUsersFull).toHaveBeenCalledTimes(1);
  ensurePeople(['ann', 'gone']);
  await vi.advanceTimersByTimeAsync(50);
  expect(findUsersFull).toHaveBeenCalledTimes(2);
  expect(people()).toBe(before);
});

test('no answer decides nothing, and the question is repeated', async () => {
  findUsersFull.mockRejectedValueOnce(new Error('Network Error'));
  ensurePeople(['ann']);
  await vi.advanceTimersByTimeAsync(50);
  expect(people()).toEqual({});
  await vi.advanceTimersByTimeAsync(2000);
  expect(people()).toEqual({ ann: person('ann') });
});

test('an answer that is older than an event does not undo it', async () => {
  await refreshPerson('ann');
  let answer = (_: unknown) => {};
  findUsersFull.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)));
  const refresh = refreshPerson('ann');
  patchPerson('ann', { nickname: 'Anna' });
  answer({ data: { users: [person('ann')] } });
  await refresh;
  expect(people().ann?.nickname).toBe('Anna');
  patchPerson('stranger', { status: 3 });
  expect(people().stranger).toBeUndefined();
});

test('who gets a new name while the first answer is on its way is asked for again', async () => {
  let answer = (_: unknown) => {};
  findUsersFull.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)));
  ensurePeople(['ann']);
  await vi.advanceTimersByTimeAsync(50);
  replacePerson('ann', person('ann', { nickname: 'Anna' }));
  findUsersFull.mockResolvedValueOnce({ data: { users: [person('ann', { nickname: 'Anna' })] } });
  answer({ data: { users: [person('ann')] } });
  await vi.advanceTimersByTimeAsync(1000);
  expect(people().ann?.nickname).toBe('Anna');
});

test('whoever is on the screen does not wait for a long list', async () => {
  let answerList = () => {};
  findUsersFull.mockImplementationOnce(async (ids: string[]) => {
    await new Promise<void>((resolve) => (answerList = resolve));
    return { data: { users: ids.map((id) => person(id)) } };
  });
  ensurePeople(Array.from({ length: 5000 }, (_, index) => `f${index}`));
  await vi.advanceTimersByTimeAsync(50);
  ensurePeople(['f7']);
  await vi.advanceTimersByTimeAsync(50);
  expect(Object.keys(people())).toEqual(['f7']);
  answerList();
  await vi.advanceTimersByTimeAsync(0);
  expect(Object.keys(people())).toHaveLength(5000);
});

test('a status runs out by itself', async () => {
  findUsersFull.mockResolvedValueOnce({
    data: { users: [person('ann', { status: 3, statusExpireAt: Date.now() + 10_000 })] },
  });
  await refreshPerson('ann');
  expect(people().ann?.status).toBe(3);
  await vi.advanceTimersByTimeAsync(10_000);
  expect(people().ann?.status).toBe(0);
});

test('whoever changed while the connection was lost for a moment is asked for again', async () => {
  const connection = useConnectionStore.getState();
  connection.onConnectSuccess();
  await refreshPerson('ann');
  await vi.advanceTimersByTimeAsync(1000);
  connection.onConnectFailed();
  connection.onConnecting();
  connection.onConnectSuccess();
  findUsersFull.mockResolvedValueOnce({ data: { users: [person('ann', { nickname: 'Anna' })] } });
  connection.onSyncFinish();
  await vi.advanceTimersByTimeAsync(1000);
  expect(people().ann?.nickname).toBe('Anna');
});
