/*
 * Runs the login form on top of two text fields that keep their own values and are read and filled
 * through refs. A submit passes the rate-limit check and the missing-field check, then makes one
 * exclusive request under a generation number from the session module. Success is handed to that
 * module; a failure comes back as a classified value, which decides between a device step, a
 * dialog, a wait and a message. Effects bring in what other screens left behind: a reason for the
 * last sign-out, values to fill in and a notice.
 */
import { type RefObject, useEffect, useState } from 'react';
import { serverNow } from '@/base/serverClock';
import { diagLog } from '@/diagnostics/diagLog';
import { formatUnbrokenDate } from '@/format/time';
import { tMobile } from '@/i18n/i18n';
import { showConfirm, showToast } from '@/ui/feedback';
import type { TextFieldHandle } from '@/ui/TextField';
import { useExclusive } from '@/ui/useExclusive';
import { loginRequest } from './accountApi';
import { classifyLoginError, failureName, type LoginFailure } from './accountErrors';
import { readLoginNotice, readRegistering } from './accountMemory';
import { loginMissingField, normalizeAccount } from './accountRules';
import {
  enterDeviceStep,
  isLoginCovered,
  setAuthAccount,
  takeAuthNotice,
  takeAuthPrefill,
  useAuthFlowStore,
} from './authFlow';
import { loginRateLimits } from './rateLimits';
import { beginFormSignIn, completeSignIn, settleFormSignIn } from './session';

type LoginField = 'account' | 'password';

/**
 * Both refs are null while their field is not mounted, so each use goes through optional chaining
 * and a missing field reads as an empty text.
 */
interface LoginFields {
  account: RefObject<TextFieldHandle | null>;
  password: RefObject<TextFieldHandle | null>;
}

type DeletionPending = Extract<LoginFailure, { kind: 'deletionPending' }>;

interface LoginNotice {
  text: string;
  /** absent: something went wrong */
  tone?: 'info';
}

/** The failures that another screen or a dialog answers. */
const OPENS_SOMETHING: LoginFailure['kind'][] = ['verify', 'limit', 'deletionPending', 'deletionExecuting'];

const NO_NOTICE: LoginNotice = { text: '' };

/** Asks whether the sign-in shall call off the deletion of the account. */
const askToKeepAccount = ({ phase, times }: DeletionPending) =>
  showConfirm({
    title: tMobile('uirAccountDeletionLoginTitle'),
    content:
      phase === 'coolOff'
        ? tMobile('uirAccountDeletionLoginBodyCoolOff', { date: formatUnbrokenDate(times.coolOffEndsAt) })
        : tMobile('uirAccountDeletionLoginBodyPending', { date: formatUnbrokenDate(times.deadlineAt) }),
    okText: tMobile('uirAccountDeletionLoginWithdraw'),
    cancelText: tMobile('uirAccountDeletionLoginNotNow'),
    dismissible: false,
  });

/**
 * The answer is not used; the caller only waits until the dialog is closed.
 */
const sayAccountIsGoing = () =>
  showConfirm({
    title: tMobile('uirAccountDeletionExecutingTitle'),
    content: tMobile('uirAccountDeletionExecutingBody'),
    okText: tMobile('uirAccountDeletionExecutingOk'),
    cancelText: '',
  });

/** Runs the task when the brand layer of the start no longer covers the page. */
function whenUncovered(task: () => void): void {
  const layer = document.getElementById('vq-boot');
  if (!layer) {
    task();
    return;
  }
  // Other nodes may come and go under the body as well, so each report is checked against the
  // layer itself. Disconnecting before the task keeps it to a single run.
  const observer = new MutationObserver(() => {
    if (layer.isConnected) return;
    observer.disconnect();
    task();
  });
  // Without the subtree option only direct children of the body are reported, so this counts on
  // the layer being taken out at that level.
  observer.observe(document.body, { childList: true });
}

/** What the login page does: its one request, and an answer to every way in which that can fail. */
export function useLogin({ account, password }: LoginFields, initialAccount: string) {
  const { busy, run } = useExclusive();
  const [typedAccount, setTypedAccount] = useState(initialAccount);
  const [notice, setNotice] = useState<LoginNotice>(() =>
    readRegistering() ? { text: tMobile('register.maybeOwn'), tone: 'info' } : NO_NOTICE,
  );
  const [fieldInError, setFieldInError] = useState<LoginField>();
  const arrivedNotice = useAuthFlowStore((state) => state.notice);
  const prefill = useAuthFlowStore((state) => state.prefill);

  const [limitedSeconds, setLimitedSeconds] = useState(0);

  // The remaining time is worked out from the clock on each tick, not counted down, so a late
  // timer cannot make it drift. The limit belongs to one account: typing another name starts the
  // effect again, and the direct call shows that name's value without waiting a second.
  useEffect(() => {
    const update = () => setLimitedSeconds(loginRateLimits.remainSecondsFor(typedAccount, Date.now()));
    update();
    const timer = setInterval(update, 1000);
    return () => clearInterval(timer);
  }, [typedAccount]);

  useEffect(() => {
    const left = readLoginNotice();
    if (left === 'deviceRemoved') setNotice({ text: tMobile('session.deviceRemoved') });
    if (left === 'passwordChanged') whenUncovered(() => showToast(tMobile('uirChangePasswordReloginHint')));
  }, []);

  // A prefilled account also empties the password and moves the focus there. With only
  // clearPassword set, the typed account stays and the focus still goes to the password; with
  // neither, the account field gets it.
  useEffect(() => {
    const taken = prefill && takeAuthPrefill();
    if (!taken) return;
    if (taken.account) account.current?.setValue(taken.account);
    if (taken.account || taken.clearPassword) {
      password.current?.setValue('');
      password.current?.focus();
    } else {
      account.current?.focus();
    }
  }, [prefill, account, password]);

  // After the form has been filled, which takes away an older notice.
  useEffect(() => {
    const taken = arrivedNotice && takeAuthNotice();
    if (taken) setNotice({ text: tMobile(taken.key, taken.values), tone: taken.tone });
  }, [arrivedNotice]);

  const clearFailure = () => {
    setNotice(NO_NOTICE);
    setFieldInError(undefined);
  };
  // Marks no field as wrong; a caller that wants that sets fieldInError itself.
  const complain = (text: string, field: LoginField = 'password') => {
    setNotice({ text });
    (field === 'account' ? account : password).current?.focus();
  };

  /** Gives the failure that the page has to answer; undefined when there is nothing left to do. */
  const attempt = (typed: string, secret: string, withdrawDeletion: boolean) =>
    run(async () => {
      const generation = beginFormSignIn();
      // No generation means no attempt may start now. Leaving before clearFailure keeps the
      // present notice on screen.
      if (generation === undefined) return undefined;
      clearFailure();
      setAuthAccount(normalizeAccount(typed));
      try {
        completeSignIn(generation, await loginRequest({ account: typed, password: secret, withdrawDeletion }));
        return undefined;
      } catch (error) {
        diagLog(`login refused: ${failureName(error)}`, 'warn');
        const failure = classifyLoginError(error, serverNow());
        const needsDevice = failure.kind === 'verify' || failure.kind === 'limit';
        // A falsy answer from settleFormSignIn drops the failure, so an attempt that no longer
        // counts opens no dialog and writes no notice. Only "verify" and "limit" leave the session
        // waiting for a device check.
        return settleFormSignIn(generation, needsDevice ? 'needDeviceVerify' : 'signedOut') ? failure : undefined;
      }
    });

  const submit = async (withdrawDeletion = false): Promise<void> => {
    const typed = account.current?.getValue() ?? '';
    const secret = password.current?.getValue() ?? '';
    // Asks the limiter again because limitedSeconds is refreshed once a second and follows
    // typedAccount, not the text just read from the field.
    if (busy || loginRateLimits.remainSecondsFor(typed, Date.now()) > 0) return;
    const missing = loginMissingField(typed, secret);
    if (missing) {
      setFieldInError(missing);
      complain(tMobile(missing === 'account' ? 'login.identifier.placeholder' : 'plsEnterPassword'), missing);
      return;
    }
    const failure = await attempt(typed, secret, withdrawDeletion);
    // Whoever has opened another screen meanwhile is not taken away from it; the next try asks again.
    if (failure && OPENS_SOMETHING.includes(failure.kind) && isLoginCovered()) return;
    // An undefined failure matches no case, which is how success and a dropped attempt end here.
    switch (failure?.kind) {
      case 'verify':
        return enterDeviceStep({ challenge: failure.data });
      case 'limit':
        return enterDeviceStep({ limit: failure.data });
      case 'deletionPending':
        // Agreeing starts a whole new submit, which reads the fields and checks the limit again
        // before it sends the request with withdrawDeletion set.
        if (await askToKeepAccount(failure)) await submit(true);
        return;
      case 'deletionExecuting':
        await sayAccountIsGoing();
        return;
      case 'rateLimited':
        // With 30 the account is blocked for 30 seconds and the countdown appears at once, not at
        // the next tick. A zero or absent value gives nothing to count, so a plain message is
        // shown.
        if (failure.retryAfterSec) {
          loginRateLimits.markLimited(typed, failure.retryAfterSec, Date.now());
          setLimitedSeconds(loginRateLimits.remainSecondsFor(typedAccount, Date.now()));
        } else {
          complain(tMobile('errCodeLoginRateLimited'));
        }
        return;
      case 'badCredentials':
        // Emptied before complaining, because a change of the password clears the notice.
        password.current?.setValue('');
        return complain(tMobile('errCodeWrongPassword'));
      case 'network':
        return complain(tMobile('networkNotStable'));
      case 'error':
        return complain(tMobile(failure.key));
    }
  };

  return {
    notice,
    fieldInError,
    limitedSeconds,
    submit,
    onAccountChange: (text: string) => {
      setTypedAccount(text);
      clearFailure();
    },
    onPasswordChange: clearFailure,
  };
}
