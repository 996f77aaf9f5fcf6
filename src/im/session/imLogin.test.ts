import { expect, test, vi } from 'vitest';
import { useConnectionStore } from '@/store/useConnectionStore';
import { showConfirm } from '@/ui/feedback';
import { loginWithReuse, retryFailedLogin, runImLoginOnce } from './imLogin';
import { loginFailureTexts, RuntimeLoadTimeoutError } from './loginFailure';
import { CallTimeoutError } from './sdkGate';

const core = vi.hoisted(() => ({ login: vi.fn(async () => {}), getConversationListSplit: vi.fn() }));
vi.mock('@/im/imsdk', () => ({
  IMSDK: core,
  isNativeImRuntime: false,
  awaitSdkRuntimeReady: async () => 'ready',
  purgeStaleWasmCache: async () => {},
}));
vi.mock('./postLoginLoad', () => ({ loadPostLoginData: vi.fn() }));
vi.mock('@/ui/feedback', () => ({ showConfirm: vi.fn(async () => false) }));

const ALREADY_LOGGED_IN = { errCode: 10102 };

test.each([
  ['the core is free', [undefined], 'me', 'fresh', 0],
  ['the core still has this user', [ALREADY_LOGGED_IN], 'me', 'reused', 0],
  ['the core has somebody else', [ALREADY_LOGGED_IN, undefined], 'you', 'relogin', 1],
  ['the core cannot say whom it has', [ALREADY_LOGGED_IN, undefined], null, 'relogin', 1],
])('%s', async (_, answers, loggedIn, outcome, logouts) => {
  const login = vi.fn(async () => {
    const answer = answers.shift();
    if (answer) throw answer;
  });
  const logout = vi.fn(async () => {});
  const getLoggedInUserID = async () => loggedIn ?? Promise.reject(new Error('timeout'));
  await expect(loginWithReuse({ login, logout, getLoggedInUserID, expectedUserID: 'me' })).resolves.toBe(outcome);
  expect(logout).toHaveBeenCalledTimes(logouts);
});

test('any other refusal is passed on', async () => {
  const login = () => Promise.reject({ errCode: 1506 });
  const steps = { login, logout: login, getLoggedInUserID: async () => 'me', expectedUserID: 'me' };
  await expect(loginWithReuse(steps)).rejects.toEqual({ errCode: 1506 });
});

test.each([
  [new RuntimeLoadTimeoutError('late'), 'toast.runtimeLoadTimeout', 'toast.loginTimeoutTip'],
  [new CallTimeoutError('login', 45_000), 'toast.loginTimeout', 'toast.loginTimeoutTip'],
  [{ errCode: 10001, errMsg: 'init database failed: x' }, 'toast.loginFailedNetwork', 'toast.loginLocalStorageTip'],
  [new DOMException('full', 'QuotaExceededError'), 'toast.loginFailedNetwork', 'mobile:upgradeStorageFailed'],
  [{ errCode: 90004, errMsg: 'no connection' }, 'toast.loginFailedNetwork', 'toast.loginTimeoutTip'],
])('%o is explained', (error, title, content) => {
  expect(loginFailureTexts(error)).toEqual({ title, content });
});

test('a login that failed is made up for once; one that the server refused is not', async () => {
  core.getConversationListSplit.mockRejectedValue({ errCode: 10101 });
  core.login.mockRejectedValueOnce({ errCode: 90004 });
  await runImLoginOnce();
  await retryFailedLogin();
  await retryFailedLogin();
  expect(core.login).toHaveBeenCalledTimes(2);

  core.login.mockRejectedValueOnce({ errCode: 1503 });
  await runImLoginOnce();
  await retryFailedLogin();
  expect(core.login).toHaveBeenCalledTimes(3);
});

test('who reads that the session is over is not asked to try again', async () => {
  useConnectionStore.getState().onSessionInvalid();
  vi.mocked(showConfirm).mockClear();
  core.login.mockRejectedValueOnce({ errCode: 10101 });
  await runImLoginOnce();
  expect(showConfirm).not.toHaveBeenCalled();
});
