/*
 * Runs the feedback functions against the real store with fake timers, and checks who gets which
 * answer when layers compete. Most tests open a layer, let another arrive, and then look at the
 * promises, the callbacks and the store.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import {
  acceptConfirm,
  cancelConfirm,
  closeFormSheet,
  closeOverlay,
  closeSessionEnd,
  hideToast,
  showActionSheet,
  showConfirm,
  showFormSheet,
  showMenuGrid,
  showOverlay,
  showPrompt,
  showSessionEnd,
  showToast,
} from './feedback';
import { useFeedbackStore } from './useFeedbackStore';

const shown = () => useFeedbackStore.getState();
/**
 * Tells a pending promise from a settled one without blocking: a promise that is already settled
 * comes first in the race and wins, otherwise "waiting" does.
 */
const settled = <T>(promise: Promise<T>) => Promise.race([promise, Promise.resolve('waiting' as const)]);

beforeEach(() => {
  vi.useFakeTimers({ now: Date.now() + 1e6 });
});
afterEach(() => {
  vi.useRealTimers();
  // Only the store is reset. The queue of waiting dialogs and the pending session end live in
  // module variables, so a test has to answer or close what it opens.
  useFeedbackStore.setState(useFeedbackStore.getInitialState());
});

test('the same toast is not repeated within two seconds; errors stay longer', () => {
  showToast('saved');
  hideToast();
  showToast('saved');
  expect(shown().toast).toBeNull();
  showToast('failed', 'error');
  // An error stays for 4000 ms: it is still there at 3900 and gone at 4100.
  vi.advanceTimersByTime(3900);
  expect(shown().toast?.text).toBe('failed');
  vi.advanceTimersByTime(200);
  expect(shown().toast).toBeNull();
  showToast('saved');
  expect(shown().toast?.text).toBe('saved');
});

test('a confirm takes the place of another, but not of one that is busy or forced', async () => {
  const first = showConfirm({ title: '1' });
  const second = showConfirm({ title: '2', checkbox: { label: 'all', defaultChecked: true } });
  expect(await first).toBe(false);

  let finish = () => {};
  const busy = showConfirm({ title: '3', onConfirm: () => new Promise<void>((resolve) => (finish = resolve)) });
  // The third dialog replaced the second, which therefore reports its checkbox default along with
  // the refusal.
  expect(await second).toEqual({ ok: false, checked: true });
  // The action runs up to its first wait within this call, so the dialog is busy and `finish` is
  // set before the next lines.
  const accepted = acceptConfirm();
  expect(await showPrompt({ title: '4' })).toBeNull();
  finish();
  await accepted;
  expect(await busy).toBe(true);
});

test('dialogs that arrive during a forced one wait, the newest of them only', async () => {
  const forced = showConfirm({ title: 'secure your account', forced: true });
  const older = showConfirm({ title: 'sign-in failed' });
  const newer = showConfirm({ title: 'update' });
  // The newer dialog pushed the older one out of the queue, which answers it with false.
  expect(await older).toBe(false);
  expect(await settled(forced)).toBe('waiting');
  cancelConfirm();
  expect(await forced).toBe(false);
  expect(shown().confirm?.title).toBe('update');
  acceptConfirm();
  expect(await newer).toBe(true);
});

test('a failed action keeps the dialog open with its error', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const onConfirm = vi.fn().mockRejectedValueOnce(new Error('no net')).mockResolvedValue(undefined);
  const answer = showPrompt({ title: 'rename', onConfirm, errorText: () => 'try later' });
  await acceptConfirm('Ann');
  expect(shown().confirm).toMatchObject({ busy: false, error: 'try later' });
  // The failure left the dialog open and no longer busy, so the same button can be pressed again.
  await acceptConfirm('Ann');
  expect(await answer).toBe('Ann');
  expect(onConfirm).toHaveBeenCalledWith('Ann');
});

test('sheets, menus and forms open only when nothing else is open', async () => {
  showOverlay({ content: '' });
  showActionSheet({ items: [] });
  const form = showFormSheet({ content: '' });
  expect(await showMenuGrid({ items: [] })).toBeNull();
  expect(shown()).toMatchObject({ sheet: null, formSheet: null });
  closeOverlay();
  const onClose = vi.fn();
  const sheet = showFormSheet({ content: '', onClose });
  // The handle of the refused form is inert and must not close the sheet that did open.
  form.close();
  sheet.setBusy(true);
  // A busy sheet ignores an ordinary close; its own handle, used below, still closes it.
  closeFormSheet();
  expect(onClose).not.toHaveBeenCalled();
  sheet.close();
  expect(onClose).toHaveBeenCalledOnce();
});

test('an overlay that is replaced, closed or refused says once that it is gone', () => {
  const opener = () => ({ content: '', onClose: vi.fn(), onGone: vi.fn() });
  const [replaced, closed, refused] = [opener(), opener(), opener()];
  const handle = showOverlay(replaced);
  showOverlay(closed);
  handle.close();
  // Being replaced reports only `onGone`; `onClose` is kept for an overlay that was really closed.
  expect(replaced.onClose).not.toHaveBeenCalled();
  expect(replaced.onGone).toHaveBeenCalledOnce();
  void showSessionEnd({ title: '', okText: 'OK' });
  expect(closed.onClose).toHaveBeenCalledOnce();
  expect(closed.onGone).toHaveBeenCalledOnce();
  showOverlay(refused);
  expect(refused.onGone).toHaveBeenCalledOnce();
  closeSessionEnd();
});

test('the end of the session closes everything, also what is busy or waits', async () => {
  // This action never finishes, so the dialog stays busy until the session end answers it.
  const forced = showConfirm({ title: '1', forced: true, onConfirm: () => new Promise(() => {}) });
  const next = showConfirm({ title: '2' });
  void acceptConfirm();
  const end = showSessionEnd({ title: 'signed out', okText: 'OK' });
  expect(showSessionEnd({ title: 'again', okText: 'OK' })).toBe(end);
  expect(await Promise.all([forced, next])).toEqual([false, false]);
  closeSessionEnd();
  await end;
  expect(shown().sessionEnd).toBeNull();
});
