/*
 * Draws the steps that prove a new device: a code, a security question, a recovery request or the
 * list shown at the device limit. useDeviceVerify holds the state and the actions in one flow
 * object; the page picks title, subtitle and notice from it and hands it to the view that is due.
 * The views call back into the flow, and flow.show switches between them. previousView tells where
 * back leads; when there is none, back leaves the whole step.
 */
import { type ReactNode, type Ref, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { DeviceChallenge, DeviceLimit } from '@/api/deviceApi';
import { formatDuration } from '@/format/duration';
import { formatDateTime } from '@/format/time';
import { MOBILE_NS } from '@/i18n/i18n';
import { BACK_PRIORITY, useBackHandler } from '@/mobile/shell/frame/backHandlers';
import { usePageContext } from '@/mobile/shell/frame/pageContext';
import { Button } from '@/ui/Button';
import { CodeField, type CodeFieldHandle } from '@/ui/CodeField';
import { InlineNotice } from '@/ui/InlineNotice';
import { ListSection } from '@/ui/ListSection';
import { SelectField } from '@/ui/SelectField';
import { TextField, type TextFieldHandle } from '@/ui/TextField';
import { AuthForm, AuthPage } from './AuthPage';
import { SECURITY_ANSWER_MAX } from './accountRules';
import { popAuthStep } from './authFlow';
import { deviceIdleTime } from './deviceTexts';
import {
  DEVICE_VERIFY_TITLE_KEYS,
  deviceVerifySubtitleKey,
  hasCodeTargets,
  isSecurityQuestionFallback,
} from './deviceVerifyMode';
import { useSecurityQuestionOptions } from './securityQuestions';
import { useSignInBusy } from './session';
import { type DeviceVerifyFlow, useDeviceVerify } from './useDeviceVerify';
import './deviceVerifyPage.css';

/**
 * Used for the places a code was sent to and for the devices at the limit. The position is enough
 * as a key because the lines hold no state.
 */
function DeviceCard({ lines }: { lines: string[] }) {
  return (
    <ListSection inset="text">
      {lines.map((line, position) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: two devices may have the same name
        <p key={position} className="vq-verify__device">
          {line}
        </p>
      ))}
    </ListSection>
  );
}

/**
 * Shared by the code and question views. A request that is already pending or ready keeps the
 * link, because RecoveryView is also where its progress is shown.
 */
function RecoveryLink({ flow }: { flow: DeviceVerifyFlow }) {
  const { t } = useTranslation(MOBILE_NS);
  if (flow.recovery === 'none') return null;
  return (
    <Button variant="text" block onClick={flow.openRecovery} testId="verify-recovery">
      {t('login.deviceVerify.recovery.link')}
    </Button>
  );
}

interface CodeViewProps {
  flow: DeviceVerifyFlow;
  challenge: DeviceChallenge;
  /**
   * Comes from the page, so that useDeviceVerify, which is called there, can reach the field drawn
   * here.
   */
  field: Ref<CodeFieldHandle>;
  /** under the code, which stays where it is */
  notice: ReactNode;
}

/**
 * A complete code is submitted by the field itself through onComplete. The button below it is for
 * sending the same code again when an attempt has ended and the code is still there.
 */
function CodeView({ flow, challenge, field, notice }: CodeViewProps) {
  const { t } = useTranslation(MOBILE_NS);
  const { active } = usePageContext();
  // A copy of what the field holds, kept only to decide about that button. With a codeLength of 6,
  // "12345" shows none, while "123456" shows it as soon as the flow is not busy.
  const [typed, setTyped] = useState('');
  // limit may be missing even in a valid challenge. The note about a device that has to make room
  // appears only if limit names one in evict.
  const { limit, codeLength } = challenge;
  return (
    <>
      <DeviceCard lines={challenge.sentTo} />
      {limit?.evict && (
        <p className="vq-verify__note">
          {t('login.deviceVerify.limit.evictNotice', { v1: limit.limit, v2: limit.evict.deviceName })}
        </p>
      )}
      <CodeField
        ref={field}
        length={codeLength}
        ariaLabel={t('login.deviceVerify.codeHint', { v1: codeLength })}
        busy={flow.busy}
        error={flow.notice?.tone === 'danger'}
        autoFocus={active}
        onChange={setTyped}
        onComplete={flow.submitCode}
        testId="verify-code"
      />
      {notice}
      {/* A complete code that still stands here has not reached the server; the field reports it only once. */}
      {typed.length === codeLength && !flow.busy && (
        <Button size="lg" block onClick={() => flow.submitCode(typed)} testId="verify-code-submit">
          {t('login.deviceVerify.sq.submit')}
        </Button>
      )}
      <div className="vq-verify__resend">
        {flow.resendSeconds > 0 ? (
          <span className="vq-num">{t('login.deviceVerify.resendIn', { v1: flow.resendSeconds })}</span>
        ) : (
          <Button
            variant="text"
            size="sm"
            disabled={flow.isResending || flow.busy}
            onClick={() => void flow.resend()}
            testId="verify-resend"
          >
            {t('login.deviceVerify.resend')}
          </Button>
        )}
        {isSecurityQuestionFallback(challenge) && (
          <Button variant="text" size="sm" onClick={() => flow.show('sq')} testId="verify-use-question">
            {t('login.deviceVerify.cannotReceive')}
          </Button>
        )}
      </div>
      <RecoveryLink flow={flow} />
    </>
  );
}

/**
 * The chosen question and the answer live in the flow, not here, so they survive a switch to the
 * code view and back, which unmounts this form.
 */
function QuestionView({ flow, field }: { flow: DeviceVerifyFlow; field: Ref<TextFieldHandle> }) {
  const { t } = useTranslation(MOBILE_NS);
  const options = useSecurityQuestionOptions();
  // The busy state of the sign-in as a whole, where CodeView uses the flow's own.
  const isBusy = useSignInBusy();
  // Also runs on a tap on the disabled button, so submitAnswer can be called while canSubmitAnswer
  // is false and has to cope with an incomplete answer.
  const submit = () => {
    if (!isBusy) flow.submitAnswer();
  };

  return (
    <AuthForm vqRole="verify-question" onSubmit={submit}>
      <SelectField
        label={t('forgot.securityQuestion.label')}
        placeholder={t('forgot.securityQuestion.placeholder')}
        options={options}
        value={flow.questionID}
        onChange={flow.chooseQuestion}
        testId="verify-question"
      />
      <TextField
        ref={field}
        label={t('forgot.securityAnswer.label')}
        placeholder={t('forgot.securityAnswer.placeholder')}
        defaultValue={flow.answerText}
        maxLength={SECURITY_ANSWER_MAX}
        counter={false}
        enterKeyHint="go"
        onChange={flow.setAnswerText}
        onSubmit={submit}
        testId="verify-answer"
      />
      <Button
        size="lg"
        block
        loading={isBusy}
        disabled={!flow.canSubmitAnswer}
        onClick={submit}
        onDisabledTap={submit}
        testId="verify-answer-submit"
      >
        {t('login.deviceVerify.sq.submit')}
      </Button>
      {hasCodeTargets(flow.challenge) && (
        <Button variant="text" block onClick={() => flow.show('code')}>
          {t('login.deviceVerify.sq.backToCode')}
        </Button>
      )}
      <RecoveryLink flow={flow} />
    </AuthForm>
  );
}

/**
 * Shows one of three stages: the request can be made, it is pending until eligibleAt, or it is
 * ready.
 */
function RecoveryView({ flow }: { flow: DeviceVerifyFlow }) {
  const { t } = useTranslation(MOBILE_NS);
  const isBusy = useSignInBusy();
  const { challenge, recovery, previousView } = flow;
  // Handled first and on its own: once ready, the only way on is back to the login, so no link to
  // the previous view is offered.
  if (recovery === 'ready') {
    return (
      <>
        <p>{t('login.deviceVerify.recovery.ready')}</p>
        <Button size="lg" block onClick={flow.returnWhenReady}>
          {t('login.deviceVerify.backToLogin')}
        </Button>
      </>
    );
  }
  // Both the challenge and its recovery may be absent. The empty object keeps the destructuring
  // from throwing, and then waitHours is 0 and eligibleAt undefined.
  const { waitHours = 0, eligibleAt } = challenge?.recovery ?? {};
  return (
    <>
      {recovery === 'pending' ? (
        <p>{t('login.deviceVerify.recovery.pending', { v1: formatDateTime(eligibleAt) })}</p>
      ) : (
        <>
          <p>{t('login.deviceVerify.recovery.body', { v1: waitHours })}</p>
          <Button size="lg" block loading={isBusy} onClick={flow.requestRecovery} testId="verify-recovery-submit">
            {t('login.deviceVerify.recovery.submit')}
          </Button>
        </>
      )}
      {previousView && (
        <Button variant="text" block onClick={() => flow.show(previousView)}>
          {t('login.deviceVerify.recovery.back')}
        </Button>
      )}
    </>
  );
}

/**
 * The sign-in stops here because of the number of devices. The security question is offered only
 * if the limit carries a challengeID to answer for; otherwise the way back to the login is all
 * there is.
 */
function LimitView({ flow, limit }: { flow: DeviceVerifyFlow; limit: DeviceLimit }) {
  const { t } = useTranslation(MOBILE_NS);
  // Puts the name and the idle time on one line, such as "Tablet · " followed by the translated
  // text for last activity.
  const lineOf = (device: DeviceLimit['devices'][number]) =>
    `${device.deviceName} · ${t('settings_devices.last_active', { v1: deviceIdleTime(device) })}`;
  return (
    <>
      <p>{t('login.deviceVerify.limit.body', { v1: limit.limit })}</p>
      <DeviceCard lines={limit.devices.map(lineOf)} />
      {limit.challengeID && isSecurityQuestionFallback(limit) && (
        <Button variant="secondary" size="lg" block onClick={() => flow.show('sq')}>
          {t('login.deviceVerify.limit.useSq')}
        </Button>
      )}
      <Button variant="text" block onClick={() => void popAuthStep()}>
        {t('login.deviceVerify.backToLogin')}
      </Button>
    </>
  );
}

/** Proves a sign-in from a device that the account does not know. */
export function DeviceVerifyPage() {
  const { t } = useTranslation(MOBILE_NS);
  // Both refs are made here because the hook needs them, while the fields are mounted further down
  // and only in their own view; until then current is null.
  const code = useRef<CodeFieldHandle>(null);
  const answer = useRef<TextFieldHandle>(null);
  const flow = useDeviceVerify({ code, answer });
  const { view, previousView, challenge, limit, lockSeconds } = flow;
  // A challenge marked as known changes the title of the code view only; the other views keep
  // theirs from the table.
  const titleKey =
    view === 'code' && challenge?.known ? 'login.deviceVerify.knownTitle' : DEVICE_VERIFY_TITLE_KEYS[view];
  // The second argument is true if there is a limit or the challenge has somewhere to send a code;
  // with neither it is false.
  const subtitleKey = deviceVerifySubtitleKey(view, limit !== null || hasCodeTargets(challenge));
  // A running lock outranks the flow's own notice. At lockSeconds 90 the text is the lock message
  // with that duration; at 0 it is flow.notice, or an empty text if there is none.
  const { text, tone } =
    lockSeconds > 0
      ? { text: t('forgot.locked', { v1: formatDuration(lockSeconds) }), tone: 'danger' as const }
      : (flow.notice ?? { text: '', tone: 'danger' as const });
  // Used by the bar and by the system's back, so both take the same way: first to the earlier
  // view, then out of the step.
  const goBack = () => {
    if (previousView) flow.show(previousView);
    else popAuthStep();
  };
  // Registered only while there is an earlier view. Without one, back falls through to the route
  // handler of AuthFlowHost, which pops the step itself.
  useBackHandler(BACK_PRIORITY.route + 1, goBack, previousView !== undefined);
  // Built once because it has two places: under the code field inside CodeView, or at the top of
  // the page for the other views and while a challenge is missing.
  const notice = <InlineNotice text={text} isCountdown={lockSeconds > 0} tone={tone} testId="verify-notice" />;

  return (
    <AuthPage variant="sub" title={t(titleKey)} subtitle={subtitleKey && t(subtitleKey)} onBack={goBack}>
      {view === 'code' && challenge ? (
        <CodeView flow={flow} challenge={challenge} field={code} notice={notice} />
      ) : (
        notice
      )}
      {view === 'sq' && <QuestionView flow={flow} field={answer} />}
      {view === 'recovery' && <RecoveryView flow={flow} />}
      {view === 'limit' && limit && <LimitView flow={flow} limit={limit} />}
    </AuthPage>
  );
}
