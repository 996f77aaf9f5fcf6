import { beforeEach, expect, test, vi } from 'vitest';
import { DAY_MS } from '@/base/durations';
import type { ImMessage } from '@/im/types';
import { messageDeletePath } from './deleteMessages';
import { resolveMessageSeq } from './resolveMessageSeq';

const calls = vi.hoisted(() => ({
  server: vi.fn(),
  local: vi.fn(),
  probe: vi.fn(),
}));
vi.mock('@/api/messageApi', () => ({ deleteMessagesOnServer: calls.server }));
vi.mock('@/im/imsdk', () => ({ IMSDK: { deleteMessage: calls.local, findMessageList: calls.probe } }));

const CHAT = 'si_1_2';

const stored = (copy?: Partial<ImMessage>) =>
  calls.probe.mockImplementation(async ([{ clientMsgIDList }]) => ({
    data: { findResultItems: copy ? [{ messageList: [{ ...copy, clientMsgID: clientMsgIDList[0] }] }] : null },
  }));
const message = (clientMsgID: string, fields: Partial<ImMessage> = {}) =>
  ({ clientMsgID, seq: 0, sendTime: Date.now(), ...fields }) as ImMessage;

beforeEach(() => {
  vi.useFakeTimers({ now: 1e12 });
  vi.resetAllMocks();
  return () => vi.useRealTimers();
});

test('what the server has is deleted there in one go, what never left this device only here', async () => {
  stored({ seq: 0, status: 3 });
  const batch = [message('a', { seq: 4 }), message('failed'), message('local-failed-b', { seq: 6 })];
  expect(await messageDeletePath(CHAT, [...batch, message('local-failed-c')], false)).toBe('done');
  expect(calls.server.mock.calls).toEqual([[CHAT, [4, 6], false]]);
  expect(calls.local.mock.calls).toEqual([[{ conversationID: CHAT, clientMsgID: 'failed' }]]);
});

test('a message that was sent a moment ago is waited for', async () => {
  stored({ seq: 0, status: 1 });
  const deletion = messageDeletePath(CHAT, [message('new')]);
  await vi.advanceTimersByTimeAsync(700);
  stored({ seq: 9, status: 2 });
  await vi.advanceTimersByTimeAsync(600);
  expect(await deletion).toBe('done');
  expect(calls.server).toHaveBeenCalledWith(CHAT, [9], undefined);
});

test.each([
  ['that nobody knows', undefined, 0, 'none', 17, 14_032],
  ['that is known and new', { seq: 0, status: 2 }, 0, 'syncing', 17, 14_032],
  ['that is known and old', { seq: 0, status: 2 }, DAY_MS, 'none', 17, 14_032],
  ['that is still being sent', { seq: 0, status: 1 }, 0, 'syncing', 62, 59_032],
] as const)('a message %s is given up in time', async (_, copy, age, status, probes, duration) => {
  stored(copy);
  const wanted = message('m', { sendTime: Date.now() - age });
  const both = Promise.all([resolveMessageSeq(CHAT, wanted), resolveMessageSeq(CHAT, wanted)]);
  await vi.advanceTimersByTimeAsync(duration);
  expect(await both).toEqual([{ status }, { status }]);
  expect(calls.probe).toHaveBeenCalledTimes(probes);
});

test('nothing is deleted while one of the messages is still on its way', async () => {
  stored({ seq: 0, status: 1 });
  const deletion = messageDeletePath(CHAT, [message('a', { seq: 4 }), message('new')]);
  await vi.advanceTimersByTimeAsync(60_000);
  expect([await deletion, calls.server.mock.calls.length]).toEqual(['syncing', 0]);
});
