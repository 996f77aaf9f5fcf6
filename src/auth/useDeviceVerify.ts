/*
 * Runs the page on which a new device is verified, by code, by security question or by a recovery
 * request. Those three go through one attempt function, which takes a generation from the session,
 * sends the request and settles the generation again when it fails; a reply that signs in is
 * handed to completeSignIn. Failures common to all are dealt with there, the others by the
 * function each request brings along. Sending the code again is no attempt to sign in and keeps
 * its own state. Deadlines are kept in server time and shown as seconds left.
 */
import { type RefObject, useEffect, useRef, useState } from 'react';
import type { ApiEnvelope } from '@/api/client';
import {
  type DeviceLimit,
  requestDeviceRecovery,
  requestDeviceVerification,
  requestSecurityVerification,
  resendDeviceChallenge,
} from '@/api/deviceApi';
import { serverNow } from '@/base/serverClock';
import { diagLog } from '@/diagnostics/diagLog';
import { tMobile } from '@/i18n/i18n';
import { useReloadHold } from '@/store/reloadHold';
import type { CodeFieldHandle } from '@/ui/CodeField';
import type { TextFieldHandle } from '@/ui/TextField';
import { useExclusive } from '@/ui/useExclusive';
import type { LoginReply } from './accountApi';
import { accountErrorKey, classifyVerifyError, failureName, type VerifyFailure } from './accountErrors';
import { isValidSecurityAnswer } from './accountRules';
import { renewChallenge, resetAuthFlow, useAuthFlowStore } from './authFlow';
import {
  type DeviceVerifyMode,
  deviceVerifyMode,
  hasCodeTargets,
  isSecurityQuestionFallback,
  recoveryState,
} from './deviceVerifyMode';
import { secondsUntil, useTickingNow } from './rateLimits';
import { beginFormSignIn, completeSignIn, settleFormSignIn } from './session';

const CODE_EXPIRED_KEY = 'login.deviceVerify.codeExpired';
const RECOVERY_EXPIRED_KEY = 'login.deviceVerify.recovery.expired';

interface VerifyNotice {
  text: string;
  tone: 'info' | 'danger';
}

/**
 * The page owns the fields; they are reached through handles so that a refused entry can be
 * emptied or focused from here.
 */
interface VerifyFields {
  code: RefObject<CodeFieldHandle | null>;
  answer: RefObject<TextFieldHandle | null>;
}

/**
 * Without a number of seconds the deadline is the present moment, which means no wait; 30 gives a
 * moment 30000 ms ahead.
 */
const deadlineIn = (seconds = 0) => serverNow() + seconds * 1000;

/** The verification of a new device: its views, their requests, and what follows from each failure. */
export function useDeviceVerify({ code, answer }: VerifyFields) {
  const { busy, run } = useExclusive();
  // What is typed here lives with the page.
  useReloadHold(true);
  const challenge = useAuthFlowStore((state) => state.challenge);
  // Read from the store once. A limit that is reached later, during an attempt, is kept only in
  // this state.
  const [limit, setLimit] = useState<DeviceLimit | null>(() => useAuthFlowStore.getState().limit);
  const [view, setView] = useState<DeviceVerifyMode>(() => deviceVerifyMode(challenge, limit !== null, serverNow()));
  const [viewBefore, setViewBefore] = useState<DeviceVerifyMode>(hasCodeTargets(challenge) ? 'code' : 'sq');
  const [notice, setNotice] = useState<VerifyNotice>();
  const [questionID, setQuestionID] = useState<number>();
  const [answerText, setAnswerText] = useState('');
  const [isResending, setIsResending] = useState(false);
  // Worked out on the first render only; on every render the deadline would move ahead and the
  // countdown would never end.
  const [resendAt, setResendAt] = useState(() => (challenge ? deadlineIn(challenge.resendAfterSec) : 0));
  const [lockedUntil, setLockedUntil] = useState(0);

  /** A refusal that comes after the person has gone back must not take them away from where they are now. */
  const isLeft = useRef(false);
  useEffect(() => {
    // Set again because React's strict mode runs the cleanup once and then the effect anew;
    // otherwise the page would count as left while it is shown.
    isLeft.current = false;
    return () => {
      isLeft.current = true;
    };
  }, []);

  // The clock ticks only while a countdown runs or a recovery is pending. This asks serverNow()
  // directly because `now` is itself the result of this flag.
  const isWaiting =
    Math.max(resendAt, lockedUntil) > serverNow() ||
    (view === 'recovery' && recoveryState(challenge?.recovery, serverNow()) === 'pending');
  const now = useTickingNow(isWaiting);
  const resendSeconds = secondsUntil(resendAt, now);
  const lockSeconds = secondsUntil(lockedUntil, now);

  const recovery = recoveryState(challenge?.recovery, now);
  /** What lies before the present view, if that is not the login page. */
  const previousView = (): DeviceVerifyMode | undefined => {
    // The limit comes before the code: who reached the questions from the device limit goes back
    // there. Undefined means that only the login page lies behind.
    if (view === 'sq') return limit ? 'limit' : hasCodeTargets(challenge) ? 'code' : undefined;
    const canVerify = hasCodeTargets(challenge) || isSecurityQuestionFallback(challenge);
    return view === 'recovery' && recovery !== 'ready' && canVerify ? viewBefore : undefined;
  };

  const complain = (key: string, values?: Record<string, unknown>) =>
    setNotice({ text: tMobile(key, values), tone: 'danger' });
  const sayTooFrequent = (seconds = 0) => complain('login.deviceVerify.tooFrequent', { v1: seconds });
  const show = (next: DeviceVerifyMode) => {
    setNotice(undefined);
    setView(next);
  };
  const backToLogin = (key: string) => resetAuthFlow({ notice: { key }, clearPassword: true });

  /** One attempt to sign in; `explain` gets the failures that only this request knows. */
  const attempt = (
    request: (generation: number) => Promise<void>,
    expiredKey: string,
    explain: (failure: VerifyFailure, error: unknown) => void,
  ) =>
    run(async () => {
      // Undefined while another attempt runs, somebody is signed in or a sign-out is clearing the
      // device; then no request goes out.
      const generation = beginFormSignIn();
      if (generation === undefined) return;
      setNotice(undefined);
      try {
        await request(generation);
      } catch (error) {
        diagLog(`device verification refused: ${failureName(error)}`, 'warn');
        const failure = classifyVerifyError(error);
        const isOver = failure.kind === 'challengeGone';
        // Settling stands first so that it happens even when the page has been left; otherwise the
        // phase would stay at 'signingIn' and block the next attempt. It gives false when the
        // attempt is no longer the current one, and then nothing is shown.
        if (!settleFormSignIn(generation, isOver ? 'signedOut' : 'needDeviceVerify') || isLeft.current) return;
        if (isOver) {
          backToLogin(expiredKey);
        } else if (failure.kind === 'limitReached') {
          setLimit(failure.data);
          show('limit');
        } else if (failure.kind === 'network') {
          complain('networkNotStable');
        } else {
          explain(failure, error);
        }
      }
    });

  // A rejected reply is thrown into the catch of attempt. Whether completeSignIn took the reply is
  // not passed on: if the person has moved on, nothing is left to do here.
  const signInWith = async (generation: number, reply: Promise<ApiEnvelope<LoginReply>>) =>
    void completeSignIn(generation, await reply);

  const submitCode = (typed: string) => {
    if (!challenge) return;
    const { challengeID } = challenge;
    void attempt(
      (generation) => signInWith(generation, requestDeviceVerification({ challengeID, code: typed })),
      CODE_EXPIRED_KEY,
      (failure, error) => {
        // Emptied for each failure that gets here, not just a wrong code. After a network failure
        // the code stays, because attempt handles that itself.
        code.current?.clear();
        if (failure.kind === 'tooFrequent') return sayTooFrequent(failure.retryAfterSec);
        if (failure.kind !== 'codeWrong') return complain(accountErrorKey(error));
        const { attemptsLeft } = failure;
        // Compared with undefined rather than tested for truth, so that 0 attempts left is still
        // told as a number.
        if (attemptsLeft === undefined) return complain('errCodeDeviceCodeWrong');
        complain('login.deviceVerify.codeWrong', { v1: attemptsLeft, count: attemptsLeft });
      },
    );
  };

  const submitAnswer = () => {
    // At the device limit there may be no challenge in the store; the limit then brings the ID to
    // verify against.
    const challengeID = challenge?.challengeID ?? limit?.challengeID;
    if (!challengeID || lockSeconds > 0) return;
    if (!questionID) return complain('forgot.securityQuestion.placeholder');
    if (!isValidSecurityAnswer(answerText)) {
      complain('forgot.securityAnswer.placeholder');
      answer.current?.focus();
      return;
    }
    void attempt(
      (generation) =>
        signInWith(generation, requestSecurityVerification({ challengeID, questionID, answer: answerText.trim() })),
      CODE_EXPIRED_KEY,
      (failure, error) => {
        if (failure.kind === 'answerWrong') {
          answer.current?.setValue('');
          answer.current?.focus();
          complain('login.deviceVerify.sq.answerWrong');
        } else if (failure.kind === 'locked' && failure.retryAfterSec) {
          // No notice is set: the deadline makes lockSeconds count down, and until it reaches 0
          // submitAnswer returns early. A lock without a time, or with 0 seconds, falls through to
          // the general message.
          setLockedUntil(deadlineIn(failure.retryAfterSec));
        } else {
          complain(accountErrorKey(error));
        }
      },
    );
  };

  const requestRecovery = () => {
    if (!challenge) return;
    void attempt(
      async (generation) => {
        const recovery = await requestDeviceRecovery(challenge.challengeID);
        renewChallenge(challenge.challengeID, { recovery: { available: true, ...recovery } });
        // Asking for recovery signs nobody in, so completeSignIn never settles this attempt. It
        // has to be done here, or the phase would stay at 'signingIn' after a success.
        settleFormSignIn(generation, 'needDeviceVerify');
      },
      RECOVERY_EXPIRED_KEY,
      (failure, error) => {
        if (failure.kind === 'tooFrequent') sayTooFrequent(failure.retryAfterSec);
        else complain(accountErrorKey(error));
      },
    );
  };

  const resend = async () => {
    // This does not go through run, so it has to look at busy itself and keep a flag of its own
    // against a second tap.
    if (!challenge || resendSeconds > 0 || isResending || busy) return;
    setIsResending(true);
    try {
      const renewed = await resendDeviceChallenge(challenge.challengeID);
      setResendAt(deadlineIn(renewed?.resendAfterSec));
      renewChallenge(challenge.challengeID, renewed);
      code.current?.clear();
      setNotice({ text: tMobile('login.deviceVerify.resent'), tone: 'info' });
    } catch (error) {
      // Neither a message nor a return to the login page once the person has left; the finally
      // block still runs.
      if (isLeft.current) return;
      const failure = classifyVerifyError(error);
      if (failure.kind === 'challengeGone') return backToLogin(CODE_EXPIRED_KEY);
      if (failure.kind !== 'tooFrequent') return complain(accountErrorKey(error));
      // The server's wait replaces the old deadline: with 60 seconds the countdown starts again
      // from 60 and resend returns early until it is over.
      setResendAt(deadlineIn(failure.retryAfterSec));
      sayTooFrequent(failure.retryAfterSec);
    } finally {
      setIsResending(false);
    }
  };

  return {
    busy,
    challenge,
    limit,
    view,
    now,
    recovery,
    previousView: previousView(),
    resendSeconds,
    isResending,
    lockSeconds,
    notice,
    questionID,
    chooseQuestion: (chosen: number) => {
      // A notice about the former question or its answer would no longer fit the new choice.
      setQuestionID(chosen);
      setNotice(undefined);
    },
    answerText,
    setAnswerText,
    canSubmitAnswer: Boolean(questionID) && isValidSecurityAnswer(answerText) && lockSeconds === 0,
    show,
    openRecovery: () => {
      // Noted before show replaces the view, so that previousView can lead back from the recovery
      // while it is not ready.
      setViewBefore(view === 'sq' ? 'sq' : 'code');
      show('recovery');
    },
    // Unlike backToLogin this does not ask for the password to be cleared, and the notice is told
    // as information, not as a failure.
    returnWhenReady: () => resetAuthFlow({ notice: { key: 'login.deviceVerify.recovery.ready', tone: 'info' } }),
    submitCode,
    submitAnswer,
    requestRecovery,
    resend,
  };
}

export type DeviceVerifyFlow = ReturnType<typeof useDeviceVerify>;
