import { beforeEach, expect, test, vi } from 'vitest';
import { getLocalDeviceId } from '@/api/deviceIdentity';
import { setSessionTerminator } from '@/api/sessionPolicy';
import { usePeopleStore } from '@/store/usePeopleStore';
import { handleBusinessSignal, subscribeWalletSignal } from './businessSignals';

const terminate = vi.fn();
setSessionTerminator(terminate);

const revoked = (data: object) => ({ key: 'vrel.session.revoked', data });

beforeEach(() => terminate.mockClear());

test.each([
  ['this device was removed', revoked({ reason: 'device_removed', deviceID: getLocalDeviceId() }), 'deviceRemoved'],
  ['another device was removed', revoked({ reason: 'device_removed', deviceID: 'another-device' }), undefined],
  ['a removal that names nobody', revoked({ reason: 'device_removed' }), undefined],
  [
    'a new password ends all of them',
    revoked({ reason: 'password_changed', deviceID: 'another-device' }),
    'passwordChanged',
  ],
  ['a signal as text', JSON.stringify(revoked({ reason: ' Account_Banned' })), 'accountDisabled'],
  ['a reason that the app does not know', revoked({ reason: 'something new' }), 'tokenExpired'],
  ['something else', { key: 'vrel.user.status_changed', data: { reason: 'account_banned' } }, undefined],
  ['nonsense', 'revoked', undefined],
])('%s', (_, signal, reason) => {
  handleBusinessSignal(signal);
  expect(terminate.mock.calls).toEqual(reason ? [[reason]] : []);
});

test('a badge that was taken away is gone wherever the person is shown, and so is an account', () => {
  const shop = { userID: 'shop', nickname: 'Harbour Books', faceURL: '' };
  usePeopleStore.setState({ people: { shop: { ...shop, verified: 1, verifiedOrgName: 'Harbour Books' } } });
  const hear = (user: object | null) =>
    handleBusinessSignal({ key: 'vrel.user.changed', data: { userID: 'shop', user } });
  hear({ ...shop, verified: 0 });
  expect(usePeopleStore.getState().people.shop).toEqual({ ...shop, verified: 0 });
  hear(null);
  expect(usePeopleStore.getState().people.shop).toBeNull();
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
