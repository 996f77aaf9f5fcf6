/*
 * Feeds raw signals to the handler and checks what they change: the session terminator, the user
 * and people stores, and the listeners for devices and the wallet. The tables give each signal in
 * several shapes together with the expected outcome, including shapes that must have no effect.
 * The stores and listener sets are shared by the module, so tests set their own starting state and
 * unsubscribe at the end.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { getLocalDeviceId } from '@/api/deviceIdentity';
import { setSessionTerminator } from '@/api/sessionPolicy';
import { usePeopleStore } from '@/store/usePeopleStore';
import { useUserStore } from '@/store/useUserStore';
import { handleBusinessSignal, onOtherDeviceRemoved, subscribeWalletSignal } from './businessSignals';

const terminate = vi.fn();
// Registered once for the whole file. Clearing the mock before each test removes the recorded
// calls and keeps the registration.
setSessionTerminator(terminate);

const revoked = (data: object) => ({ key: 'vrel.session.revoked', data });

beforeEach(() => terminate.mockClear());

// The last column is the reason that the terminator must receive, and undefined means that the
// session goes on. The text row also carries a leading space and capitals, so it passes only if
// the word is trimmed and lowercased before the lookup.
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

const ownStatus = { userID: 'me', status: 2, statusExpireAt: 0, serverTime: 5 };

// The last column is the status expected afterwards. Each row starts from 0, so 0 means that the
// signal left the own status alone. The toString row fails if inherited object properties count as
// handler names.
test.each([
  ['as a record', { key: 'vrel.user.status_changed', data: ownStatus }, 2],
  ['as text', JSON.stringify({ key: 'vrel.user.status_changed', data: JSON.stringify(ownStatus) }), 2],
  ['inside detail', { detail: JSON.stringify({ key: 'vrel.user.status_changed', data: ownStatus }) }, 2],
  ['of somebody else', { key: 'vrel.user.status_changed', data: { ...ownStatus, userID: 'ben' } }, 0],
  ['without a status', { key: 'vrel.user.status_changed', data: { userID: 'me' } }, 0],
  ['under the name of what every object has', { key: 'toString', data: ownStatus }, 0],
])('the own status, set on another device, comes %s', (_, signal, status) => {
  useUserStore.getState().updateSelfInfo({ userID: 'me', status: 0 });
  handleBusinessSignal(signal);
  expect(useUserStore.getState().selfInfo.status).toBe(status);
});

test('a badge that was taken away is gone wherever the person is shown, and so is an account', () => {
  const shop = { userID: 'shop', nickname: 'Harbour Books', faceURL: '' };
  usePeopleStore.setState({ people: { shop: { ...shop, verified: 1, verifiedOrgName: 'Harbour Books' } } });
  const hear = (user: object | null) =>
    handleBusinessSignal({ key: 'vrel.user.changed', data: { userID: 'shop', user } });
  hear({ ...shop, verified: 0 });
  // The person is replaced, not merged: verifiedOrgName is missing from the signal and must not
  // survive from the old record.
  expect(usePeopleStore.getState().people.shop).toEqual({ ...shop, verified: 0 });
  // A null user stands for an account that is gone. The store keeps the ID with null as its value.
  hear(null);
  expect(usePeopleStore.getState().people.shop).toBeNull();
});

test('an open list of devices hears that another one was removed', () => {
  const heard = vi.fn();
  const stop = onOtherDeviceRemoved(heard);
  // The removal of this device ends the session instead, so the list of devices hears nothing.
  handleBusinessSignal(revoked({ reason: 'device_removed', deviceID: getLocalDeviceId() }));
  expect(heard).not.toHaveBeenCalled();
  handleBusinessSignal(revoked({ reason: 'device_removed', deviceID: 'another-device' }));
  expect(heard).toHaveBeenCalledOnce();
  stop();
});

test('everybody who waits for the wallet hears of a change, also when one of them fails', () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const heard = vi.fn();
  // The failing listener is subscribed first, so the second is reached only if the loop goes on
  // after the error.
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
  // Both have unsubscribed, so the count stays at one.
  handleBusinessSignal(change);
  expect(heard).toHaveBeenCalledTimes(1);
});
