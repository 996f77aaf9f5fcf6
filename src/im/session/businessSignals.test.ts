import { beforeEach, expect, test, vi } from 'vitest';
import { getLocalDeviceId } from '@/api/deviceIdentity';
import { handleBusinessSignal, subscribeWalletSignal } from './businessSignals';

const endSession = vi.hoisted(() => vi.fn());
vi.mock('./sessionCoordinator', () => ({ sessionCoordinator: { onRevoked: endSession } }));

const revoked = (data: object) => ({ key: 'vrel.session.revoked', data });

beforeEach(() => endSession.mockClear());

test.each([
  ['this device was removed', revoked({ reason: 'device_removed', deviceID: getLocalDeviceId() }), true],
  ['another device was removed', revoked({ reason: 'device_removed', deviceID: 'another-device' }), false],
  ['a removal that names nobody', revoked({ reason: 'device_removed' }), false],
  ['a new password ends all of them', revoked({ reason: 'password_changed', deviceID: 'another-device' }), true],
  ['a signal as text', JSON.stringify(revoked({ reason: 'account_banned' })), true],
  ['something else', { key: 'vrel.user.status_changed', data: { reason: 'account_banned' } }, false],
  ['nonsense', 'revoked', false],
])('%s', (_, signal, ends) => {
  handleBusinessSignal(signal);
  expect(endSession).toHaveBeenCalledTimes(ends ? 1 : 0);
});

test('everybody who waits for the wallet hears of a change, also when one of them fails', () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const heard = vi.fn();
  const stops = [
    subscribeWalletSignal(() => {
      throw new Error('page has gone');
    }),
    subscribeWalletSignal(heard),
  ];
  const change = { key: 'vrel.wallet.changed', data: { kind: 'deposit', refID: 'd1', serverTime: 5 } };
  handleBusinessSignal(change);
  expect(heard).toHaveBeenCalledWith({ kind: 'deposit', refID: 'd1', serverTime: 5 });
  for (const stop of stops) stop();
  handleBusinessSignal(change);
  expect(heard).toHaveBeenCalledTimes(1);
});
