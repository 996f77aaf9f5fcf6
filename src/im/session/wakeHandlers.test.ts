// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ImConversation } from '@/im/types';

/**
 * The mock factories below are lifted above the imports, so what they use has to be hoisted with
 * them. One object serves all tests, even after the modules are loaded anew.
 */
const core = vi.hoisted(() => ({
  networkStatusChanged: vi.fn(async () => ({})),
  setAppBackgroundStatus: vi.fn(async () => ({})),
  die: undefined as (() => void) | undefined,
  reload: vi.fn(),
}));
vi.mock('@/im/imsdk', () => ({
  IMSDK: core,
  isNativeImRuntime: false,
  reloadPage: core.reload,
  // The listener is kept in core.die, so a test can let the core die at a moment of its choice.
  onSdkDeath: (listener: () => void) => {
    core.die = listener;
    return () => {};
  },
}));
vi.mock('./imLogin', () => ({ retryFailedLogin: vi.fn() }));
vi.mock('@/diagnostics/watchdog', () => ({ markCheckpoint: vi.fn(), probeWatchdog: vi.fn() }));

const IPHONE = 'Mozilla/5.0 (iPhone; CPU iPhone OS 18_0 like Mac OS X)';
const ANDROID = 'Mozilla/5.0 (Linux; Android 15)';

let visibility: DocumentVisibilityState = 'visible';
let remove = () => {};
let open = vi.fn();

let serviceWorker: EventTarget;
const clearAppBadge = vi.fn();
const setAppBadge = vi.fn();

/**
 * Imports happen here and not at the top: after resetModules each test gets new modules, and the
 * stores must be the same copies that wakeHandlers itself imports. The navigator is stubbed first,
 * because the handlers look for serviceWorker while they are being installed.
 */
async function start(userAgent: string) {
  serviceWorker = Object.assign(new EventTarget(), { startMessages: () => {} });
  const badge = { clearAppBadge, setAppBadge };
  vi.stubGlobal('navigator', { userAgent, maxTouchPoints: 5, onLine: true, serviceWorker, ...badge });
  const { installWakeHandlers } = await import('./wakeHandlers');
  const { useConnectionStore } = await import('@/store/useConnectionStore');
  const { holdReload } = await import('@/store/reloadHold');
  const { pushPage, popPage } = await import('@/mobile/shell/frame/useNavStore');
  // Starting from 'connected' makes a later 'disconnected' a real change and not a default.
  useConnectionStore.setState({ state: 'connected' });
  open = vi.fn();
  remove = installWakeHandlers(open);
  return { holdReload, pushPage, popPage, connection: () => useConnectionStore.getState().state };
}

/**
 * The faked clock also drives Date.now, so the handlers measure exactly `ms` of absence. The last
 * advance by 0 lets promises and timers that are already due finish before the test looks at the
 * calls.
 */
async function hideFor(ms: number): Promise<void> {
  visibility = 'hidden';
  document.dispatchEvent(new Event('visibilitychange'));
  await vi.advanceTimersByTimeAsync(ms);
  visibility = 'visible';
  document.dispatchEvent(new Event('visibilitychange'));
  await vi.advanceTimersByTimeAsync(0);
}

beforeEach(() => {
  vi.useFakeTimers();
  // State at module level, such as fenceCount, would otherwise pass from one test to the next.
  vi.resetModules();
  vi.clearAllMocks();
  localStorage.clear();
  vi.stubGlobal('location', { hash: '', origin: 'http://localhost' });
  // The getter reads the variable each time, so setting `visibility` is enough; the event still
  // has to be dispatched by hand.
  vi.spyOn(document, 'visibilityState', 'get').mockImplementation(() => visibility);
});
afterEach(() => {
  // window and document outlive a test. Without the remover, the handlers of earlier tests would
  // answer the events of later ones and spoil the counts.
  remove();
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test.each([
  ['in use', true, 1],
  ['in the background', false, 0],
])('the badge that pushes have left, after a start %s', async (_, hasFocus, times) => {
  vi.spyOn(document, 'hasFocus').mockReturnValue(hasFocus);
  // No event follows the start, so the one expected call comes from the installation itself.
  await start(ANDROID);
  expect(clearAppBadge).toHaveBeenCalledTimes(times);
});

test('whoever leaves the app sees on its icon how much is unread, as long as no page is in use', async () => {
  vi.spyOn(document, 'hasFocus').mockReturnValue(true);
  await start(ANDROID);
  const { useConversationStore } = await import('@/store/useConversationStore');
  const unread = [
    { unreadCount: 3, recvMsgOpt: 0 },
    { unreadCount: 5, recvMsgOpt: 2 },
  ];
  useConversationStore.setState({ conversationList: unread as ImConversation[] });
  await hideFor(100);
  // Only the 3 counts: the chat with 5 unread messages has receive option 2.
  expect(setAppBadge.mock.calls).toEqual([[3]]);
  clearAppBadge.mockClear();
  // another page was hidden while this one is in use
  window.dispatchEvent(new StorageEvent('storage', { key: 'vrel.badgeSetAt' }));
  expect(clearAppBadge).toHaveBeenCalledTimes(1);
});

test('a short absence is reported, a long one looks at the connection, at most every five seconds', async () => {
  await start(ANDROID);
  await hideFor(3000);
  // 3000 ms is below the limit of 5000, so the return is just reported: true on hiding, false on
  // showing.
  expect(core.setAppBackgroundStatus.mock.calls).toEqual([[true], [false]]);
  expect(core.networkStatusChanged).not.toHaveBeenCalled();
  await hideFor(6000);
  expect(core.networkStatusChanged).toHaveBeenCalledTimes(1);
  // This comes 0 ms after the reconnect of the wake, within the gap of 5000 ms, and is therefore
  // dropped.
  window.dispatchEvent(new PageTransitionEvent('pageshow', { persisted: true }));
  expect(core.networkStatusChanged).toHaveBeenCalledTimes(1);
  expect(core.reload).not.toHaveBeenCalled();
});

/**
 * Gives undefined when nothing was saved, but '' when a restore was saved with no chat open.
 */
const chatToReopen = () => JSON.parse(localStorage.getItem('vrelmoot:preventive-restore') ?? '{}').conversationID;

test('an iPhone page reloads after a long absence and keeps the way back to its chat', async () => {
  const { pushPage } = await start(IPHONE);
  pushPage('/chat/c');
  // The profile lies on top of the chat, yet the chat below it is the one to return to.
  pushPage('/profile/1');
  await hideFor(6000);
  expect(core.reload).toHaveBeenCalledTimes(1);
  expect(chatToReopen()).toBe('c');
  expect(core.networkStatusChanged).not.toHaveBeenCalled();
  await hideFor(6000);
  // The reload is a mock, so this page lives on; its silenced handlers must not ask for a second
  // one.
  expect(core.reload).toHaveBeenCalledTimes(1);
});

test('a chat that the person has left is not opened again', async () => {
  const { pushPage, popPage } = await start(IPHONE);
  pushPage('/chat/c');
  popPage();
  await hideFor(6000);
  // The '' also proves that the reload took place and saved its record.
  expect(chatToReopen()).toBe('');
});

test('a tapped notification is left to the page that comes after the reload', async () => {
  await start(IPHONE);
  const tap = () =>
    serviceWorker.dispatchEvent(new MessageEvent('message', { data: { type: 'VREL_NOTIFICATION_CLICK' } }));
  tap();
  expect(open).toHaveBeenCalledTimes(1);
  visibility = 'hidden';
  document.dispatchEvent(new Event('visibilitychange'));
  // Hidden page: the tap is not passed on. The one after hideFor meets a visible page, but one
  // already silenced for its reload, so the count stays at 1.
  tap();
  await hideFor(6000);
  tap();
  expect(open).toHaveBeenCalledTimes(1);
});

test('while something would be lost by it, the page wakes in the ordinary way', async () => {
  const { holdReload } = await start(IPHONE);
  const release = holdReload();
  await hideFor(6000);
  expect(core.reload).not.toHaveBeenCalled();
  expect(core.networkStatusChanged).toHaveBeenCalledTimes(1);
  release();
  // Three things hold the reload in turn: an explicit hold, typed text, and a field that is empty
  // but has the focus. Only after the blur are all of them gone.
  const field = document.body.appendChild(document.createElement('input'));
  field.value = 'typed on any page';
  field.dispatchEvent(new Event('input', { bubbles: true }));
  await hideFor(6000);
  field.value = '';
  field.focus();
  await hideFor(6000);
  expect(core.reload).not.toHaveBeenCalled();
  field.blur();
  await hideFor(6000);
  expect(core.reload).toHaveBeenCalledTimes(1);
});

test('a dead core shows as a lost connection, and the next return brings a new page', async () => {
  const { connection } = await start(ANDROID);
  core.die?.();
  expect(connection()).toBe('disconnected');
  expect(core.reload).not.toHaveBeenCalled();
  // 100 ms on Android would never cause a reload by its length, so the dead core alone is the
  // reason.
  await hideFor(100);
  expect(core.reload).toHaveBeenCalledTimes(1);
});
