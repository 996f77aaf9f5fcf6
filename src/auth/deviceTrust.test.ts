// @vitest-environment jsdom
import { act, renderHook, waitFor } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { createProtectionTicker } from './deviceProtection';
import { revokeDevice, shapeDeviceTrustView, useDeviceTrust } from './deviceTrust';

/**
 * vi.mock is moved above the imports, so the object it returns has to be created by vi.hoisted to
 * exist by then. The removal answers with an empty object, which leaves the count to be taken from
 * the list on show.
 */
const api = vi.hoisted(() => ({ listDevices: vi.fn(), removeDevice: vi.fn(async () => ({})) }));
vi.mock('@/api/deviceApi', () => api);

test('removed devices are gone at once, also when the list was asked for before', async () => {
  const own = { deviceID: 'own', current: true };
  // Collects one resolver per request, so the test decides when and in which order the lists
  // arrive. As each list names the current device, no binding follows and each load asks just
  // once.
  const answers: ((list: unknown) => void)[] = [];
  api.listDevices.mockImplementation(() => new Promise((resolve) => answers.push(resolve)));
  const { result } = renderHook(useDeviceTrust);
  act(() => answers[0]?.({ current: own, devices: [own, { deviceID: 'old' }, { deviceID: 'stolen' }] }));
  await waitFor(() => expect(result.current.view?.others).toHaveLength(2));

  // This second request is sent before the removal and answered after it.
  act(() => void result.current.refresh());
  expect(await act(() => revokeDevice('stolen'))).toEqual({ ok: true, removed: 1, degraded: false });
  // The late list still names "stolen"; it must not bring the device back into the view.
  answers[1]?.({ current: own, devices: [own, { deviceID: 'old' }, { deviceID: 'stolen' }] });
  await waitFor(() => expect(result.current.view?.others).toEqual([{ deviceID: 'old' }]));
  act(() => answers[2]?.({ current: own, devices: [own] }));
  await waitFor(() => expect(result.current.view?.others).toEqual([]));
});

test('this device stands first, also when only the reply says which one it is', () => {
  const devices = [
    { deviceID: 'old', current: false, lastActiveAt: 1 },
    { deviceID: 'own', current: false, lastActiveAt: 2 },
    { deviceID: 'new', current: false, lastActiveAt: 3 },
  ];
  // The list marks no entry as current, so the ID in the reply has to pick out "own". The fraction
  // of 5.5 is dropped.
  const view = shapeDeviceTrustView({ current: { deviceID: 'own', protectionUntil: 5.5 }, devices });
  expect(view.current?.deviceID).toBe('own');
  expect(view.others.map(({ deviceID }) => deviceID)).toEqual(['new', 'old']);
  expect([view.protectionUntil, view.needBind]).toEqual([5, false]);
  expect(shapeDeviceTrustView({ devices }).needBind).toBe(true);
});

test('a window that ends while the page is hidden is told when the page is seen again, once', () => {
  // A clock moved by hand: the test sets the time and calls the timer's task itself.
  let now = 0;
  let tick = () => {};
  const onExpired = vi.fn();
  const clearInterval = vi.fn();
  const ticker = createProtectionTicker({
    untilMs: () => 100,
    clock: {
      now: () => now,
      setInterval: (task) => {
        tick = task;
        return 1;
      },
      clearInterval,
    },
    onChange: () => {},
    onExpired,
  });
  // At time 0 the window up to 100 still runs, so this tick must not end it.
  tick();
  ticker.setVisible(false);
  expect(clearInterval).toHaveBeenCalledOnce();
  now = 200;
  expect(onExpired).not.toHaveBeenCalled();
  ticker.setVisible(true);
  // The first showing at 200 tells the end and disarms the ticker; this one finds nothing left to
  // tell.
  ticker.setVisible(true);
  expect(onExpired).toHaveBeenCalledOnce();
});
