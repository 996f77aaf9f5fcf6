import type { ByeFrame } from '@platform/wire';
import { createLane } from '@/base/lane';
import { type Account, type Credentials, openAccount, type SessionHandlers } from './account';
import { CODE, CoreError, noConnection } from './coreError';
import type { CoreEnvironment } from './environment';

const OFFLINE_START_AFTER_MS = 5000;
const LOGIN_WITHIN_MS = 40_000;
const RELOGIN_WITHIN_MS = 15_000;
const RESUMED_SENDS_WITHIN_MS = 1000;
const EARLY_CALL_WAITS_MS = 10_000;

const loggedOut = () => new CoreError(CODE.NotLoggedIn, 'logged out');

type State = 'out' | 'opening' | 'in' | 'kicked';

export type Core = ReturnType<typeof createCore>;

/** The IM core behind the facade: who is signed in, and the operations for that user. */
export function createCore(env: CoreEnvironment) {
  let state: State = 'out';
  let account: Account | null = null;
  let logins = 0;
  /** A sign-out in the middle of a login closes what that login has opened. */
  const inTurn = createLane();
  let endLogin: ((error: CoreError) => void) | null = null;
  const earlyCalls: (() => void)[] = [];
  /** Connects an account as the session that began last. */
  let attach = (_account: Account) => {};

  /** A page that starts in a chat reads it before its login has opened the account; null when no login is awaited. */
  function opening(): Promise<void> | null {
    const isStarting = !account && (state === 'opening' || state === 'in' || logins === 0);
    if (!isStarting) return null;
    return new Promise((resolve) => {
      const stopTimer = env.after(EARLY_CALL_WAITS_MS, resolve);
      earlyCalls.push(() => {
        stopTimer();
        resolve();
      });
    });
  }

  function admitEarlyCalls() {
    for (const admit of earlyCalls.splice(0)) admit();
  }

  async function accountOf(credentials: Credentials): Promise<Account> {
    if (account && account.selfID !== credentials.userID) await closeAccount();
    account ??= await open(credentials);
    return account;
  }

  async function open(credentials: Credentials, isDamaged = false): Promise<Account> {
    let opened: Account | null = null;
    let hasDamage = false;
    const onDamage = () => {
      hasDamage = true;
      if (opened) startAnew(opened, credentials).catch((error) => env.logError('im: no new database', error));
    };
    try {
      opened = await openAccount(env, credentials, { isDamaged, onDamage });
    } catch (error) {
      if (!hasDamage || isDamaged) throw error;
    }
    if (opened && (!hasDamage || isDamaged)) return opened;
    await opened?.close();
    return open(credentials, true);
  }

  /** The database is only a copy: instead of a damaged one a new one is filled from the server. */
  function startAnew(damaged: Account, credentials: Credentials): Promise<void> {
    return inTurn(async () => {
      if (account !== damaged) return;
      await closeAccount();
      account = await open(credentials, true).finally(admitEarlyCalls);
      attach(account);
    });
  }

  async function closeAccount() {
    const closing = account;
    account = null;
    await closing?.close();
  }

  function sessionEnded({ code, msg }: ByeFrame) {
    state = 'kicked';
    if (code === CODE.KickedOut) env.emit('OnKickedOffline');
    else
      env.emit(code === CODE.TokenExpired ? 'OnUserTokenExpired' : 'OnUserTokenInvalid', undefined, {
        errCode: code,
        errMsg: msg,
      });
  }

  function connectFailed() {
    const { errCode, message } = noConnection();
    env.emit('OnConnectFailed', undefined, { errCode, errMsg: message });
  }

  /** Resolves once connected, or offline with what an earlier sync left here. */
  function connect(opened: Account, credentials: Credentials, withinMs: number): Promise<void> {
    return new Promise((resolve, reject) => {
      const stopTimers = [env.after(withinMs, () => settle(noConnection()))];
      if (opened.isSynced()) stopTimers.push(env.after(OFFLINE_START_AFTER_MS, startOffline));
      let isSettled = false;

      function settle(error?: CoreError) {
        if (isSettled) return;
        isSettled = true;
        endLogin = null;
        for (const stop of stopTimers) stop();
        if (error) reject(error);
        else resolve();
      }

      function startOffline() {
        if (isSettled) return;
        // In this order the app counts its first sync as settled and shows that it is offline.
        env.emit('OnSyncServerFailed');
        connectFailed();
        settle();
      }

      endLogin = settle;
      const handlers: SessionHandlers = {
        connecting: () => env.emit('OnConnecting'),
        welcomed() {
          env.emit('OnConnectSuccess');
          // The app reads its open chat right after the login: better not while messages still look unsent.
          const stopWaiting = env.after(RESUMED_SENDS_WITHIN_MS, settle);
          opened.sendsSettled().then(() => {
            stopWaiting();
            settle();
          });
        },
        failed() {
          if (!isSettled && opened.isSynced()) startOffline();
          else connectFailed();
        },
        refused(frame) {
          if (isSettled) sessionEnded(frame);
          else settle(new CoreError(frame.code, frame.msg));
        },
        isAwaited: () => !isSettled,
      };
      attach = (to) => to.connect(credentials, handlers);
      attach(opened);
    });
  }

  async function login(credentials: Credentials): Promise<void> {
    if (state === 'in' || state === 'opening') throw new CoreError(CODE.AlreadyLoggedIn, 'already logged in');
    const withinMs = state === 'kicked' ? RELOGIN_WITHIN_MS : LOGIN_WITHIN_MS;
    state = 'opening';
    logins += 1;
    const login = logins;
    try {
      const opened = await inTurn(() => accountOf(credentials)).finally(admitEarlyCalls);
      if (login !== logins) throw loggedOut();
      await connect(opened, credentials, withinMs);
      state = 'in';
    } catch (error) {
      if (login === logins) {
        state = 'out';
        account?.disconnect();
      }
      throw error;
    }
  }

  async function logout(): Promise<void> {
    state = 'out';
    logins += 1;
    endLogin?.(loggedOut());
    await inTurn(closeAccount);
  }

  /** Also when the server has just refused the login. */
  const getUnsentMessages = async () => (await account?.unsentMessages()) ?? [];

  return {
    login,
    logout,
    getUnsentMessages,
    opening,
    operations: () => (state === 'out' ? null : (account?.operations ?? null)),
  };
}
