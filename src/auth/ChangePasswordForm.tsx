/*
 * Renders the form that changes the password of the signed-in account and ends the local session
 * once the change has gone through. The three typed values are state, while the issue, the
 * mismatch and canSubmit are worked out from them on each render, so they cannot fall out of step.
 * Only a wrong current password is stored, because it is learned from the reply. submit runs the
 * request through useExclusive and runLocalSessionEnd, passes a failure to takeError, and after a
 * success writes the login notice before it ends the session.
 */
import { useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { isNetworkError, readErrCode } from '@/api/errorText';
import { transformPassword } from '@/api/transformPassword';
import { MOBILE_NS } from '@/i18n/i18n';
import { pushPage } from '@/mobile/shell/frame/useNavStore';
import { useReloadHold } from '@/store/reloadHold';
import { selfUserID } from '@/store/useUserStore';
import { Button } from '@/ui/Button';
import { showToast } from '@/ui/feedback';
import { InlineNotice } from '@/ui/InlineNotice';
import { TextField, type TextFieldHandle } from '@/ui/TextField';
import { useExclusive } from '@/ui/useExclusive';
import { AuthField } from './AuthField';
import { AuthForm } from './AuthPage';
import { changePassword } from './accountApi';
import { classifyVerifyError } from './accountErrors';
import { writeLoginNotice } from './accountMemory';
import { isValidPassword } from './accountRules';
import { setDeviceProtection, useProtectionCountdown } from './deviceProtection';
import { useKnownProtection } from './deviceTrust';
import { tooManyTriesText } from './rateLimits';
import { endSessionLocally, forgetUnansweredEnd, runLocalSessionEnd } from './session';
import { isSessionTerminated } from './useSessionPhaseStore';

/**
 * Compared with readErrCode in takeError. This failure marks the field of the current password
 * instead of showing a toast.
 */
const WRONG_CURRENT_PASSWORD_CODE = 20001;

/** The key of the text that says what is wrong with a new password; undefined while nothing is. */
function newPasswordIssue(current: string, next: string): string | undefined {
  // An empty field counts as untouched and keeps its hint; canSubmit has to test for emptiness
  // itself.
  if (next === '') return undefined;
  // The rule is tested before the comparison, so a password that breaks it and also equals the
  // current one reports the rule.
  if (!isValidPassword(next)) return 'passwordRuleHint';
  return current !== '' && next === current ? 'uirNewPasswordSameAsCurrent' : undefined;
}

interface ChangePasswordFormProps {
  /** the account must change its first password before anything else */
  forced?: boolean;
  /** offers the way for those who forgot the current one */
  canForgot?: boolean;
}

/** A changed password ends the session: the person signs in with the new one. */
export function ChangePasswordForm({ forced = false, canForgot = false }: ChangePasswordFormProps) {
  const { t } = useTranslation(MOBILE_NS);
  // busy disables the three fields and puts the button in its loading state until the work given
  // to run is over.
  const { busy, run } = useExclusive();
  const [current, setCurrent] = useState('');
  const [next, setNext] = useState('');
  const [confirmation, setConfirmation] = useState('');
  // Set by takeError, and dropped by the next attempt or by an edit of the current password.
  const [isCurrentWrong, setIsCurrentWrong] = useState(false);
  const currentField = useRef<TextFieldHandle>(null);
  const nextField = useRef<TextFieldHandle>(null);
  const confirmationField = useRef<TextFieldHandle>(null);
  useKnownProtection();
  // While protectedNow holds, nothing can be submitted, and the notice above the fields tells the
  // time left.
  const { protectedNow, text: timeLeft } = useProtectionCountdown();
  // passwords are kept in other apps
  useReloadHold(true);

  // takeError sets the flag while the request is still being handled, so busy has to be a
  // dependency: the effect runs again when it drops, and the focus moves then.
  useEffect(() => {
    // While the request runs the field is disabled and takes no focus.
    if (isCurrentWrong && !busy) currentField.current?.focus();
  }, [isCurrentWrong, busy]);

  const issue = newPasswordIssue(current, next);
  // An empty confirmation is no mismatch yet, but it still blocks the button: with next "abc" and
  // confirmation "", isMismatch is false and canSubmit is false too.
  const isMismatch = confirmation !== '' && confirmation !== next;
  // The tests for emptiness are needed, because an empty new password has no issue and would equal
  // an empty confirmation.
  const canSubmit =
    !protectedNow && current !== '' && next !== '' && next !== current && !issue && confirmation === next;

  // The arrow returns forgetUnansweredEnd as the effect's cleanup, so it runs when the form goes
  // away, not when it appears.
  useEffect(() => forgetUnansweredEnd, []);

  const takeError = (error: unknown) => {
    const failure = classifyVerifyError(error);
    if (failure.kind === 'fresh') {
      // Passes on the time that came with the failure. Without one there is nothing to count down
      // to, and the toast alone tells the person.
      if (failure.allowedAt) setDeviceProtection(failure.allowedAt);
      showToast(t('errCodeFreshDevice'), 'error');
    } else if (readErrCode(error) === WRONG_CURRENT_PASSWORD_CODE) {
      // No toast here: the band under the field shows the text, and the effect above moves the
      // focus there.
      setIsCurrentWrong(true);
    } else if (!isSessionTerminated()) {
      // else it was changed, only the answer got lost, and a dialog says so
      const text = tooManyTriesText(error) ?? t(isNetworkError(error) ? 'networkNotStable' : 'operationFailed');
      // The text about too many tries goes first; only when there is none does the choice between
      // a network error and a general failure count.
      showToast(text, 'error');
    }
  };

  const submit = () => {
    // The Enter key reaches submit through the form and the last field even while the button is
    // disabled, so the check is repeated here.
    if (!canSubmit) return;
    void run(async () => {
      // Clears the old error first, so the band does not blame the password while the new request
      // is still running.
      setIsCurrentWrong(false);
      try {
        // The end of the session may be noticed before the reply is here.
        await runLocalSessionEnd('passwordChanged', () =>
          changePassword({
            userID: selfUserID(),
            currentPassword: transformPassword(current),
            newPassword: transformPassword(next),
          }),
        );
      } catch (error) {
        // Returning here skips the notice and the end of the session, so after a failure the form
        // stays usable with what was typed.
        return takeError(error);
      }
      // Written before the session ends, so that the notice is already stored by the time the
      // login page can appear.
      writeLoginNotice('passwordChanged');
      // The first call returns a function; the second one runs it, and its result is what is
      // awaited.
      await endSessionLocally()();
    });
  };

  return (
    <AuthForm vqRole="change-password" onSubmit={submit}>
      {forced && <InlineNotice tone="info" text={t('uirChangePasswordForcedBanner')} />}
      {protectedNow && <InlineNotice tone="info" text={t('password.freshDevice', { v1: timeLeft })} />}
      <AuthField bandId="password-current-band" error={isCurrentWrong ? t('uirChangePasswordWrongCurrent') : ''}>
        <TextField
          ref={currentField}
          label={t('uirCurrentPassword')}
          kind="password"
          name="current-password"
          autoComplete="current-password"
          disabled={busy}
          error={isCurrentWrong}
          errorId="password-current-band"
          enterKeyHint="next"
          onChange={(text) => {
            setCurrent(text);
            // The error was about the old text, so the first edit takes it back.
            setIsCurrentWrong(false);
          }}
          onSubmit={() => nextField.current?.focus()}
          testId="password-current"
        />
      </AuthField>
      <AuthField
        bandId="password-next-band"
        error={issue ? t(issue) : ''}
        hint={next === '' ? t('passwordRuleHint') : ''}
      >
        <TextField
          ref={nextField}
          label={t('uirNewPassword')}
          kind="password"
          name="new-password"
          autoComplete="new-password"
          disabled={busy}
          error={issue !== undefined}
          errorId="password-next-band"
          enterKeyHint="next"
          onChange={setNext}
          onSubmit={() => confirmationField.current?.focus()}
          testId="password-next"
        />
      </AuthField>
      <AuthField bandId="password-confirm-band" error={isMismatch ? t('twicePwdNoSame') : ''}>
        <TextField
          ref={confirmationField}
          label={t('uirConfirmNewPassword')}
          kind="password"
          name="confirm-password"
          autoComplete="new-password"
          disabled={busy}
          error={isMismatch}
          errorId="password-confirm-band"
          enterKeyHint="go"
          onChange={setConfirmation}
          onSubmit={submit}
          testId="password-confirm"
        />
      </AuthField>
      <Button size="lg" block loading={busy} disabled={!canSubmit} onClick={submit} testId="password-submit">
        {t('uirChangePasswordSubmit')}
      </Button>
      {canForgot && !forced && (
        <Button variant="text" block onClick={() => pushPage('/forgot-password')} testId="password-forgot">
          {t('settingsPwd.forgotLink')}
        </Button>
      )}
    </AuthForm>
  );
}
