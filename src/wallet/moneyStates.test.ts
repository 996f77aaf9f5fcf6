// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { handleBusinessSignal } from '@/im/session/businessSignals';
import { usePacketStateStore } from './packetStates';
import { TRANSFER_ABSENT_RECHECK_MS, transferCardState, useTransferStateStore } from './transferStates';
import { getRedPacketStates, getTransferStates } from './walletApi';

vi.mock('./walletApi');
const askTransfers = vi.mocked(getTransferStates);
const askPackets = vi.mocked(getRedPacketStates);

const record = { transferID: 't1', fromUserID: 'ben', toUserID: 'alice', amountCents: 500, remark: '', createdAt: 1 };
const transfers = () => useTransferStateStore.getState();
const packets = () => usePacketStateStore.getState();

beforeEach(() => {
  vi.useFakeTimers();
  vi.clearAllMocks();
  vi.spyOn(console, 'warn').mockReturnValue();
  localStorage.clear();
  for (const store of [transfers(), packets()]) {
    store.bindOwner('nobody');
    store.bindOwner('alice');
  }
});
afterEach(() => vi.useRealTimers());

test('a transfer is asked for once, and known after a restart', async () => {
  askTransfers.mockResolvedValue({ states: [record, { ...record, transferID: 'forged' }] });
  for (const id of ['t1', 't1', '']) transfers().ensure(id);
  await vi.advanceTimersByTimeAsync(400);
  expect(askTransfers.mock.calls).toEqual([[['t1']]]);
  expect(Object.keys(transfers().rows)).toEqual(['t1']);
  transfers().bindOwner('ben');
  expect(transfers().rows).toEqual({});
  transfers().bindOwner('alice');
  transfers().ensure('t1');
  await vi.advanceTimersByTimeAsync(400);
  expect(transfers().rows.t1).toEqual(record);
  expect(askTransfers).toHaveBeenCalledTimes(1);
});

test('a transfer that the server does not know is asked for again after a minute', async () => {
  askTransfers.mockResolvedValue({ states: [] });
  const card = () => ({ record: transfers().rows.t1, isAbsent: 't1' in transfers().absent });
  const look = async () => {
    transfers().ensure('t1');
    await vi.advanceTimersByTimeAsync(400);
  };
  await look();
  const unknown = transferCardState({ transferID: 't1', selfID: 'alice', isSender: false, ...card() });
  expect(unknown.phase).toBe('unverified');
  expect(unknown.amountCents).toBeUndefined();
  await look();
  expect(askTransfers).toHaveBeenCalledTimes(1);
  await vi.advanceTimersByTimeAsync(TRANSFER_ABSENT_RECHECK_MS);
  await look();
  expect(askTransfers).toHaveBeenCalledTimes(2);
});

test('after six failures nobody asks until the app comes back', async () => {
  askTransfers.mockRejectedValue({ errCode: 500 });
  transfers().ensure('t1');
  await vi.advanceTimersByTimeAsync(120_000);
  expect(askTransfers).toHaveBeenCalledTimes(6);
  askTransfers.mockResolvedValue({ states: [record] });
  window.dispatchEvent(new Event('online'));
  await vi.advanceTimersByTimeAsync(400);
  expect(transfers().rows.t1).toEqual(record);
});

test('a wallet signal makes open packets be asked for at once, finished ones never', async () => {
  askPackets.mockResolvedValue({ states: [{ packetID: 'p1', status: 'active', selfGrabbed: false }] });
  const look = async () => {
    packets().ensureFresh('p1');
    await vi.advanceTimersByTimeAsync(400);
  };
  await look();
  await look();
  expect(askPackets).toHaveBeenCalledTimes(1);
  askPackets.mockResolvedValue({ states: [{ packetID: 'p1', status: 'finished', selfGrabbed: false }] });
  handleBusinessSignal({ key: 'vrel.wallet.changed', data: { kind: 'balance' } });
  await look();
  expect(packets().map.p1).toEqual({ status: 'finished', selfGrabbed: false });
  handleBusinessSignal({ key: 'vrel.wallet.changed', data: { kind: 'balance' } });
  await look();
  expect(askPackets).toHaveBeenCalledTimes(2);
});
