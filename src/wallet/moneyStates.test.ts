// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { TransferRecord } from './walletApi';

/**
 * Both mocks live outside `load`, so their call counts run on across a restart within a test.
 */
const askTransfers = vi.fn<() => Promise<{ states: TransferRecord[] }>>();
const askPackets = vi.fn<() => Promise<{ states: object[] }>>();
// Unlike `vi.mock`, `doMock` isn't moved to the top, so it can use the functions above. It affects
// only later imports, which is why `load` imports the stores dynamically.
vi.doMock('./walletApi', () => ({ getTransferStates: askTransfers, getRedPacketStates: askPackets }));

/**
 * Sent by ben to alice, the user that `load` signs in.
 */
const record = { transferID: 't1', fromUserID: 'ben', toUserID: 'alice', amountCents: 500, remark: '', createdAt: 1 };

/** The app's page begins anew, with what is stored. */
async function load() {
  // Empties the module cache, so the imports below build new stores. Local storage isn't touched
  // and plays the part of what survives a restart.
  vi.resetModules();
  const { useUserStore } = await import('@/store/useUserStore');
  useUserStore.getState().updateSelfInfo({ userID: 'alice' });
  const { usePacketStateStore } = await import('./packetStates');
  const transferStates = await import('./transferStates');
  // Has to come from the same round of imports: an instance from before the reset would not reach
  // the new stores.
  const { handleBusinessSignal } = await import('@/im/session/businessSignals');
  // The `getState` functions are handed out rather than their results, so each call in a test sees
  // the current state.
  return {
    ...transferStates,
    handleBusinessSignal,
    transfers: transferStates.useTransferStateStore.getState,
    packets: usePacketStateStore.getState,
  };
}

beforeEach(() => {
  vi.useFakeTimers();
  vi.clearAllMocks();
  vi.spyOn(console, 'warn').mockReturnValue();
  // A row stored by one test would otherwise be known in the next, and nothing would be asked.
  localStorage.clear();
});
afterEach(() => vi.useRealTimers());

test('a transfer is asked for once, and known after a restart', async () => {
  const { transfers } = await load();
  // The answer also holds a transfer that nobody asked for; it must not get into `rows`.
  askTransfers.mockResolvedValue({ states: [record, { ...record, transferID: 'forged' }] });
  // The repeated id and the empty one must not add to the question.
  for (const id of ['t1', 't1', '']) transfers().ensure(id);
  // Lets the collected question go out and its promises settle; the same wait is used after every
  // `ensure`.
  await vi.advanceTimersByTimeAsync(400);
  // Nested as calls, arguments, ids: one call whose only argument is a list of one id.
  expect(askTransfers.mock.calls).toEqual([[['t1']]]);
  expect(Object.keys(transfers().rows ?? {})).toEqual(['t1']);
  const restarted = await load();
  restarted.transfers().ensure('t1');
  await vi.advanceTimersByTimeAsync(400);
  expect(restarted.transfers().rows?.t1).toEqual(record);
  // Still the one call from before the restart, so the row came from storage.
  expect(askTransfers).toHaveBeenCalledTimes(1);
});

test('a transfer that the server does not know is asked for again after a minute', async () => {
  const { transfers, transferCardState, TRANSFER_ABSENT_RECHECK_MS } = await load();
  askTransfers.mockResolvedValue({ states: [] });
  // Reads the store anew each time. An absent id is recognised by its key being there, whatever
  // its value.
  const card = () => ({ record: transfers().rows?.t1, isAbsent: 't1' in transfers().absent });
  const look = async () => {
    transfers().ensure('t1');
    await vi.advanceTimersByTimeAsync(400);
  };
  await look();
  const unknown = transferCardState({ transferID: 't1', selfID: 'alice', isSender: false, ...card() });
  expect(unknown.phase).toBe('unverified');
  expect(unknown.amountCents).toBeUndefined();
  // Only 400 ms after the first answer, so the absence still counts and no second question goes
  // out.
  await look();
  expect(askTransfers).toHaveBeenCalledTimes(1);
  await vi.advanceTimersByTimeAsync(TRANSFER_ABSENT_RECHECK_MS);
  await look();
  expect(askTransfers).toHaveBeenCalledTimes(2);
});

test('after six failures nobody asks until the app comes back', async () => {
  const { transfers } = await load();
  askTransfers.mockRejectedValue({ errCode: 500 });
  transfers().ensure('t1');
  // Two minutes after a single `ensure`: the repeats come by themselves, and stop at six.
  await vi.advanceTimersByTimeAsync(120_000);
  expect(askTransfers).toHaveBeenCalledTimes(6);
  askTransfers.mockResolvedValue({ states: [record] });
  // No new `ensure` follows, so the event alone has to bring the waiting id back.
  window.dispatchEvent(new Event('online'));
  await vi.advanceTimersByTimeAsync(400);
  expect(transfers().rows?.t1).toEqual(record);
});

test('a wallet signal makes open packets be asked for at once, finished ones never', async () => {
  const { packets, handleBusinessSignal } = await load();
  askPackets.mockResolvedValue({ states: [{ packetID: 'p1', status: 'active', selfGrabbed: false }] });
  const look = async () => {
    packets().ensureFresh('p1');
    await vi.advanceTimersByTimeAsync(400);
  };
  await look();
  // Without a signal in between, the second look is content with the first answer.
  await look();
  expect(askPackets).toHaveBeenCalledTimes(1);
  askPackets.mockResolvedValue({ states: [{ packetID: 'p1', status: 'finished', selfGrabbed: false }] });
  // Outdates the active packet, so the next look asks again and learns that it is finished.
  handleBusinessSignal({ key: 'vrel.wallet.changed', data: { kind: 'balance' } });
  await look();
  expect(packets().map?.p1).toEqual({ status: 'finished', selfGrabbed: false });
  // The same signal once more, but now the packet is finished and the count stays at two.
  handleBusinessSignal({ key: 'vrel.wallet.changed', data: { kind: 'balance' } });
  await look();
  expect(askPackets).toHaveBeenCalledTimes(2);
});
