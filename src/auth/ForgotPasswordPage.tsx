import { useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { readErrCode } from '@/api/errorText';
import { fieldsOf, finiteOf } from '@/base/records';
import { serverNow } from '@/base/serverClock';
import { formatDuration } from '@/format/duration';
import { DEFAULT_COUNTRY_CODE, splitInternational } from '@/format/phone';
import { formatDateTime } from '@/format/time';
import { MOBILE_NS } from '@/i18n/i18n';
import { BACK_PRIORITY, useBackHandler } from '@/mobile/shell/frame/backHandlers';
import { useClosePage } from '@/mobile/shell/frame/useClosePage';
import { popPage } from '@/mobile/shell/frame/useNavStore';
import { useReloadHold } from '@/store/reloadHold';
import { useUserStore } from '@/store/useUserStore';
import { showConfirm, showToast } from '@/ui/feedback';
import { InlineNotice } from '@/ui/InlineNotice';
import type { TextFieldHandle } from '@/ui/TextField';
import { useExclusive } from '@/ui/useExclusive';
import { AuthPage } from './AuthPage';
import { submitNewPassword, verifyResetIdentity } from './accountApi';
import { accountErrorKey, retryAfterOf } from './accountErrors';
import type { SecurityForm } from './accountRules';
import { popAuthStep, resetAuthFlow, useAuthFlowStore } from './authFlow';
import { IdentityForm, NewPasswordForm } from './ForgotPasswordForms';
import { loginRateLimits, secondsUntil, useTickingNow } from './rateLimits';
import { useSignInBusy } from './session';

const ANSWER_WRONG_CODE = 20018;
const ANSWER_LOCKED_CODE = 20019;
const TOKEN_INVALID_CODE = 20020;
/** The answer has let in a new device and sets no password for a while. */
const ANSWER_USED_CODE = 21508;

/** What the first step has proved. */
interface Identity {
  resetToken: string;
  phoneNumber: string;
}

/** A new password for somebody who can answer their security question. */
export function ForgotPasswordPage({ fromSettings = false }: { fromSettings?: boolean }) {
  const { t } = useTranslation(MOBILE_NS);
  const { busy, run } = useExclusive();
  const isSignInBusy = useSignInBusy();
  const closeSettings = useClosePage('/settings/password');
  const [form, setForm] = useState<SecurityForm>(() => {
    const typed = fromSettings ? '' : useAuthFlowStore.getState().forgotPhone;
    const { areaCode, number = typed } = splitInternational(typed) ?? {};
    const ownArea = fromSettings && useUserStore.getState().selfInfo.areaCode;
    return {
      areaCode: areaCode || ownArea || DEFAULT_COUNTRY_CODE,
      phoneNumber: number,
      questionID: undefined,
      answer: '',
    };
  });
  const [identity, setIdentity] = useState<Identity>();
  const [failure, setFailure] = useState('');
  const [lockedUntil, setLockedUntil] = useState(0);
  const answer = useRef<TextFieldHandle>(null);
  const lockSeconds = secondsUntil(lockedUntil, useTickingNow(lockedUntil > serverNow()));
  const isBusy = busy || isSignInBusy;
  useReloadHold(identity !== undefined || form.questionID !== undefined || form.answer !== '');

  const backToIdentity = () => {
    setIdentity(undefined);
    setFailure('');
  };
  const goBack = () => {
    if (identity) backToIdentity();
    else if (fromSettings) popPage();
    else popAuthStep();
  };
  // before the page itself closes
  useBackHandler(BACK_PRIORITY.route + 1, backToIdentity, identity !== undefined);

  const explain = (error: unknown) => {
    const allowedAt = finiteOf(fieldsOf(fieldsOf(error).data).allowedAt);
    const isAnswerUsed = readErrCode(error) === ANSWER_USED_CODE && allowedAt;
    setFailure(isAnswerUsed ? t('forgot.answerUsed', { v1: formatDateTime(allowedAt) }) : t(accountErrorKey(error)));
  };

  const takeVerifyError = (error: unknown) => {
    const code = readErrCode(error);
    const retryAfterSec = retryAfterOf(error);
    if (code === ANSWER_LOCKED_CODE && retryAfterSec) {
      setLockedUntil(serverNow() + retryAfterSec * 1000);
    } else if (code === ANSWER_WRONG_CODE) {
      setFailure(t('forgot.verifyFailed'));
      answer.current?.setValue('');
      answer.current?.focus();
    } else {
      explain(error);
    }
  };

  const verify = () =>
    run(async () => {
      setFailure('');
      try {
        const { resetToken } = await verifyResetIdentity(form);
        setIdentity({ resetToken, phoneNumber: form.phoneNumber });
      } catch (error) {
        takeVerifyError(error);
      }
    });

  const finish = async (account: string) => {
    if (fromSettings) {
      showToast(t('settingsPwd.resetDone'), 'success');
      closeSettings();
      return;
    }
    loginRateLimits.forget();
    await showConfirm({
      title: t('forgot.successTitle'),
      okText: t('forgot.successGoLogin'),
      cancelText: '',
      dismissible: false,
      forced: true,
    });
    resetAuthFlow({ account, clearPassword: true });
  };

  const setPassword = (newPassword: string) =>
    run(async () => {
      if (!identity) return;
      setFailure('');
      try {
        await submitNewPassword({ resetToken: identity.resetToken, newPassword });
      } catch (error) {
        if (readErrCode(error) === TOKEN_INVALID_CODE) {
          showToast(t('forgot.tokenExpired'), 'error');
          setForm({ ...form, answer: '' });
          backToIdentity();
        } else {
          explain(error);
        }
        return;
      }
      await finish(identity.phoneNumber);
    });

  const step = identity ? 'step2' : 'step1';
  const notice = lockSeconds > 0 ? t('forgot.locked', { v1: formatDuration(lockSeconds) }) : failure;
  return (
    <AuthPage variant="sub" title={t(`forgot.${step}.title`)} subtitle={t(`forgot.${step}.subtitle`)} onBack={goBack}>
      <InlineNotice tone="danger" text={notice} isCountdown={lockSeconds > 0} testId="forgot-notice" />
      {identity ? (
        <NewPasswordForm busy={isBusy} onSubmit={(password) => void setPassword(password)} />
      ) : (
        <IdentityForm
          form={form}
          onChange={(fields) => setForm((current) => ({ ...current, ...fields }))}
          answerField={answer}
          busy={isBusy}
          lockSeconds={lockSeconds}
          onSubmit={() => void verify()}
        />
      )}
    </AuthPage>
  );
}
