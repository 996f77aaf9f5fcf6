/*
 * Leads through setting, resetting or changing the payment PIN, one step at a time. The page looks
 * up the request that opened it; PayPwdFlow then collects the login password or the old PIN, takes
 * the new PIN twice and sends everything together at the end. All entries live in the state of
 * PayPwdFlow, so later steps can use what earlier ones gathered. A failure is translated by
 * stepAfterFailure into the step to return to, at times with another mode. Leaving the page
 * disposes of the request.
 */
import { useEffect, useRef, useState } from 'react';
import { isNetworkError } from '@/api/errorText';
import { setDeviceProtection, useProtectionCountdown } from '@/auth/deviceProtection';
import { useKnownProtection } from '@/auth/deviceTrust';
import { raceWithDefault } from '@/base/timers';
import { useBarColors } from '@/mobile/shell/frame/barColors';
import { useRouteParams } from '@/mobile/shell/frame/pageContext';
import { useReloadHold } from '@/store/reloadHold';
import { Button } from '@/ui/Button';
import { FieldFeedback, FieldFrame } from '@/ui/FieldFrame';
import { showToast } from '@/ui/feedback';
import { InlineNotice } from '@/ui/InlineNotice';
import { TextField, type TextFieldHandle } from '@/ui/TextField';
import { TopBar } from '@/ui/TopBar';
import { useExclusive } from '@/ui/useExclusive';
import { useTexts } from '@/ui/useTexts';
import './wallet.css';
import { PinDots, PinMessage, PinPad } from './PinPad';
import {
  changePayPin,
  checkLoginPassword,
  classifyPayError,
  completePayPwdFlow,
  disposePayPwdFlow,
  getPayPwdFlowRequest,
  resetPayPin,
  setupPayPin,
} from './payPassword';
import './payPwdPages.css';
import { firstStep, type PayPwdStep, stepAfterFailure } from './payPwdSteps';
import { isWeakPin } from './pinRules';
import { useSecureScreen } from './secureScreen';
import { usePinDigits } from './usePinDigits';
import { WALLET_BARS } from './walletPaths';

/**
 * The keys of this table also serve as the type of the modes, so a new mode has to be added here
 * and in SUCCESS_KEYS.
 */
const TITLE_KEYS = { setup: 'payPwdSetupTitle', reset: 'payPwdResetTitle', change: 'payPwdChangeTitle' };
const SUCCESS_KEYS = { setup: 'payPwdSetOk', reset: 'payPwdResetOk', change: 'payPwdChangeOk' };
/**
 * The login step is missing on purpose, as LoginStep brings its own title; the page reads this
 * table only for the PIN steps.
 */
const STEP_KEYS = { old: 'payPwdOldStepTitle', newPin: 'payPwdNewStepTitle', confirm: 'payPwdConfirmStepTitle' };

/**
 * How long, in milliseconds, the early check of the password may hold up the flow before it goes
 * on without an answer.
 */
const LOGIN_CHECK_MS = 3000;

interface LoginStepProps {
  password: string;
  onPassword: (password: string) => void;
  error: string;
  busy: boolean;
  onNext: () => void;
}

function LoginStep({ password, onPassword, error, busy, onNext }: LoginStepProps) {
  const t = useTexts();
  const field = useRef<TextFieldHandle>(null);
  useKnownProtection();
  const { protectedNow, text } = useProtectionCountdown();
  // The one gate for the keyboard, the form and the button: undefined while the device is under
  // protection or the password is empty, so that none of them moves on.
  const next = protectedNow || !password ? undefined : onNext;

  // Brings the cursor back to the field when an error appears. Typing clears the error in the
  // parent, so the same text counts as a change when it comes again.
  useEffect(() => {
    if (error) field.current?.focus();
  }, [error]);

  return (
    <div className="vq-scroll">
      <form
        className="vq-page__pad vq-pinlogin"
        onSubmit={(event) => {
          // Without this the browser would submit the form itself and load the page anew.
          event.preventDefault();
          next?.();
        }}
      >
        {protectedNow && (
          <InlineNotice tone="info" text={t('payPwdFreshDevice', { v1: text })} testId="paypwd-fresh-banner" />
        )}
        <div className="vq-pinlogin__head">
          <h2 data-testid="paypwd-step-title">{t('payPwdLoginStepTitle')}</h2>
          <p>{t('payPwdLoginStepDesc')}</p>
        </div>
        <FieldFrame band={<FieldFeedback id="paypwd-login-error" text={error} tone="error" />}>
          <TextField
            ref={field}
            kind="password"
            label={t('payPwdLoginLabel')}
            defaultValue={password}
            autoComplete="current-password"
            enterKeyHint="go"
            error={Boolean(error)}
            errorId="paypwd-login-error"
            onChange={onPassword}
            onSubmit={next}
          />
        </FieldFrame>
        <Button size="lg" block loading={busy} onClick={next}>
          {t('payPwdNext')}
        </Button>
      </form>
    </div>
  );
}

/** Sets, resets or changes the payment PIN, for whoever opened the page with a request. */
function PayPwdFlow({ requestID, initialMode }: { requestID: string; initialMode: keyof typeof TITLE_KEYS }) {
  const t = useTexts();
  // The prop only gives the start. The mode can change on the way, through the link for a
  // forgotten PIN or through a failure that asks for another one.
  const [mode, setMode] = useState(initialMode);
  const [step, setStep] = useState<PayPwdStep>(() => firstStep(initialMode));
  const [message, setMessage] = useState('');
  const [password, setPassword] = useState('');
  const [oldPin, setOldPin] = useState('');
  const [newPin, setNewPin] = useState('');
  /** a new PIN of which no answer came: it may hold by now */
  const unconfirmed = useRef('');
  const dots = useRef<HTMLDivElement>(null);
  const { busy, run } = useExclusive();
  // the old PIN or the password may have to be looked up in another app
  useReloadHold(true);

  // Moves to a step with an empty row of digits. The message is set last, so that it stands even
  // if clearing the digits touches it. The constant digits is declared further down, which works
  // because goTo only runs from handlers, after the render is done.
  const goTo = (next: PayPwdStep, text = '') => {
    digits.clear();
    setStep(next);
    setMessage(text);
  };

  // Sends the PIN in the way of the current mode and copes with an earlier attempt whose answer
  // was lost. Say setup sent PIN A and the connection broke, and then B is entered: 'alreadySet'
  // now means that A took hold, so B is stored by a reset with the password. When changing,
  // 'incorrect' means the old PIN has already given way to A, so the change is repeated from A to
  // B. With no such earlier attempt, both errors go on to submit.
  const store = async (pin: string) => {
    // Read before the call, because the catch below may put the current PIN in its place.
    const earlier = unconfirmed.current;
    try {
      if (mode === 'setup') await setupPayPin(password, pin);
      else if (mode === 'reset') await resetPayPin(password, pin);
      else await changePayPin(oldPin, pin);
    } catch (error) {
      // Only a network error leaves it open whether the server took the PIN; any other error is an
      // answer.
      if (isNetworkError(error)) unconfirmed.current = pin;
      const { kind } = classifyPayError(error);
      if (earlier && kind === 'alreadySet') await resetPayPin(password, pin);
      else if (earlier && kind === 'incorrect') await changePayPin(earlier, pin);
      else throw error;
    }
  };

  // Stores the PIN and completes the flow, or returns to the step the failure calls for. It runs
  // through run, whose busy flag switches off the pad meanwhile.
  const submit = (pin: string) =>
    run(async () => {
      try {
        await store(pin);
        if (getPayPwdFlowRequest(requestID)?.successToast) showToast(t(SUCCESS_KEYS[mode]), 'success');
        completePayPwdFlow(requestID);
      } catch (error) {
        // The confirmed PIN is dropped after any failure, so it has to be chosen and confirmed
        // again.
        setNewPin('');
        const next = stepAfterFailure(error);
        // A PIN exists already, so there is nothing left to set: whoever waits for the flow gets
        // it completed, with a toast that says why.
        if (next === 'done') {
          showToast(t('errCodeWalletPayPwdAlreadySet'));
          completePayPwdFlow(requestID);
          return;
        }
        // The failure showed that no PIN is set, so the flow carries on in the mode that fits, and
        // the title changes with it.
        if (next.mode) {
          showToast(t('errCodeWalletPayPwdNotSet'));
          setMode(next.mode);
        }
        if (next.freshUntil) setDeviceProtection(next.freshUntil);
        goTo(next.step, next.message);
      }
    });

  /** The password goes along with the new PIN and is checked again then: without an answer one goes on. */
  const checkPassword = () =>
    run(async () => {
      try {
        await raceWithDefault(checkLoginPassword(password), LOGIN_CHECK_MS, undefined);
      } catch (error) {
        // Only a failure that leads back to the login step stops here, with its message under the
        // field. Any other is passed over and the new PIN is asked for, since the password is sent
        // again with it.
        const next = stepAfterFailure(error);
        if (next !== 'done' && next.step === 'login') {
          if (next.freshUntil) setDeviceProtection(next.freshUntil);
          return setMessage(next.message);
        }
      }
      goTo('newPin');
    });

  // Receives a full row of digits and decides by step. The old PIN is only remembered here;
  // whether it is right shows when store sends it with the new one. A weak new PIN starts the same
  // step again with a message. On the confirm step an equal PIN is sent, and a different one
  // discards both entries and goes back to the new PIN.
  const complete = (pin: string) => {
    if (step === 'old') {
      setOldPin(pin);
      goTo('newPin');
    } else if (step === 'newPin') {
      if (isWeakPin(pin)) return goTo('newPin', t('errCodeWalletPayPwdTooWeak'));
      setNewPin(pin);
      goTo('confirm');
    } else if (pin === newPin) {
      void submit(pin);
    } else {
      setNewPin('');
      goTo('newPin', t('payPwdMismatch'));
    }
  };
  // No digits are taken while a request runs, and the first change to the row removes the message
  // of the last attempt.
  const digits = usePinDigits({ enabled: !busy, onChange: () => setMessage(''), onComplete: complete });

  // Each PIN step puts the focus on the dots, which accept digits and deletion as the pad does;
  // preventScroll keeps the page from jumping. The login step looks after its own focus.
  useEffect(() => {
    if (step !== 'login') dots.current?.focus({ preventScroll: true });
  }, [step]);

  return (
    <>
      <TopBar back title={t(TITLE_KEYS[mode])} />
      <main className="vq-warm vq-pinpage" data-testid="paypwd-flow" data-step={step}>
        {step === 'login' ? (
          <LoginStep
            password={password}
            onPassword={(text) => {
              setPassword(text);
              setMessage('');
            }}
            error={message}
            busy={busy}
            onNext={() => void checkPassword()}
          />
        ) : (
          <>
            <div className="vq-pinflow">
              <h2 className="vq-pinflow__title" data-testid="paypwd-step-title">
                {t(STEP_KEYS[step])}
              </h2>
              {step === 'newPin' && (
                <>
                  <p className="vq-pinflow__text">{t('payPwdNewStepDesc')}</p>
                  <p className="vq-pinflow__rule">{t('payPwdRuleHint')}</p>
                </>
              )}
              <PinDots
                ref={dots}
                filled={digits.filled}
                hasError={Boolean(message)}
                onDigit={digits.onDigit}
                onDelete={digits.onDelete}
              />
              <PinMessage text={message} busy={busy} />
              {step === 'old' && (
                <Button
                  variant="text"
                  size="sm"
                  disabled={busy}
                  onClick={() => {
                    // The forgotten PIN is of no use for a reset, which is authorised by the login
                    // password, so the flow changes its mode and asks for that first.
                    setOldPin('');
                    setMode('reset');
                    goTo('login');
                  }}
                  testId="paypwd-forgot"
                >
                  {t('payPwdForgotLink')}
                </Button>
              )}
            </div>
            <PinPad page enabled={!busy} onDigit={digits.onDigit} onDelete={digits.onDelete} />
          </>
        )}
      </main>
    </>
  );
}

export default function PayPwdFlowPage() {
  const t = useTexts();
  const { requestID } = useRouteParams();
  // Kept from the first render, so the page does not lose its content under the user if the
  // request is gone once the flow is completed.
  const [request] = useState(() => getPayPwdFlowRequest(requestID));
  useBarColors(WALLET_BARS);
  useSecureScreen();
  // Runs when the page is left, finished or not, so that no request outlives its page.
  useEffect(() => () => disposePayPwdFlow(requestID), [requestID]);
  // after a reload nobody waits for the PIN any more
  return request ? (
    <PayPwdFlow requestID={requestID} initialMode={request.mode} />
  ) : (
    <TopBar back title={t(TITLE_KEYS.setup)} />
  );
}
