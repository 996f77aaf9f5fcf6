import { type ReactNode, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { openLegalSheet } from '@/components/legal/LegalSheet';
import { MOBILE_NS } from '@/i18n/i18n';
import { Button } from '@/ui/Button';
import { CheckRow } from '@/ui/CheckRow';
import { FieldFeedback, FieldFrame } from '@/ui/FieldFrame';
import { InlineNotice } from '@/ui/InlineNotice';
import { PhoneField } from '@/ui/PhoneField';
import { SelectField } from '@/ui/SelectField';
import { TextField, type TextFieldHandle, type TextFieldProps } from '@/ui/TextField';
import { AuthForm, AuthPage } from './AuthPage';
import { normalizeInviteCode, SECURITY_ANSWER_MAX } from './accountRules';
import { popAuthStep } from './authFlow';
import { canSubmitRegister, type RegisterField } from './registerForm';
import { useSecurityQuestionOptions } from './securityQuestions';
import { useSignInBusy } from './session';
import { useRegister } from './useRegister';
import './registerPage.css';

const bandIdOf = (field: RegisterField) => `register-${field}-band`;

/** The order in which Enter goes through the fields. */
const NEXT_FIELD: Partial<Record<RegisterField, RegisterField>> = {
  account: 'nickname',
  nickname: 'phone',
  phone: 'password',
  password: 'password2',
  password2: 'answer',
  answer: 'invite',
};

/** By invitation only. */
export function RegisterPage() {
  const { t } = useTranslation(MOBILE_NS);
  const isBusy = useSignInBusy();
  const questions = useSecurityQuestionOptions();
  const fields = useRef<Partial<Record<RegisterField, TextFieldHandle | null>>>({});

  const showField = (field: RegisterField) => {
    const handle = fields.current[field];
    if (handle) handle.focus();
    else document.getElementById(bandIdOf(field))?.scrollIntoView({ block: 'nearest' });
  };
  const { form, bands, generalFailure, edit, editAccount, checkAccount, submit } = useRegister(showField);

  /** What every field shares: its place in the order, and the line under it. */
  const shared = (field: RegisterField) => ({
    ref: (handle: TextFieldHandle | null) => {
      fields.current[field] = handle;
    },
    error: bands[field].tone === 'error',
    errorId: bandIdOf(field),
    enterKeyHint: 'next' as const,
    onSubmit: () => {
      const next = NEXT_FIELD[field];
      if (next) showField(next);
    },
    testId: `register-${field}`,
  });
  const framed = (field: RegisterField, control: ReactNode) => {
    const { key, tone } = bands[field];
    const band = <FieldFeedback id={bandIdOf(field)} text={key && t(key, { v1: '' }).trim()} tone={tone} />;
    return <FieldFrame band={band}>{control}</FieldFrame>;
  };
  const text = (field: RegisterField, props: TextFieldProps) =>
    framed(field, <TextField {...shared(field)} clearable {...props} />);

  return (
    <AuthPage variant="sub" title={t('register.title')} onBack={() => void popAuthStep()}>
      <AuthForm className="vq-auth__form vq-reg" vqRole="register-form" onSubmit={submit}>
        {text('account', {
          label: t('account'),
          placeholder: t('register.account.placeholder'),
          kind: 'id',
          name: 'username',
          autoComplete: 'username',
          defaultValue: form.account,
          onChange: editAccount,
          onBlur: checkAccount,
        })}
        {text('nickname', {
          label: t('nickname'),
          placeholder: t('plsEnterYourNickname'),
          autoComplete: 'nickname',
          defaultValue: form.nickname,
          onChange: (nickname) => edit('nickname', { nickname }),
        })}
        {framed(
          'phone',
          <PhoneField
            {...shared('phone')}
            label={t('register.phone.label')}
            placeholder={t('register.phone.placeholder')}
            areaCode={form.areaCode}
            onAreaCodeChange={(areaCode) => edit('phone', { areaCode })}
            defaultValue={form.phoneNumber}
            onChange={(phoneNumber) => edit('phone', { phoneNumber })}
          />,
        )}
        {text('password', {
          label: t('password'),
          placeholder: t('register.password.placeholder'),
          kind: 'password',
          name: 'new-password',
          autoComplete: 'new-password',
          onChange: (password) => edit('password', { password }),
        })}
        {text('password2', {
          label: t('confirmPassword'),
          placeholder: t('plsEnterPasswordAgain'),
          kind: 'password',
          name: 'confirm-password',
          autoComplete: 'new-password',
          onChange: (password2) => edit('password2', { password2 }),
        })}
        {framed(
          'question',
          <SelectField
            label={t('register.securityQuestion.label')}
            placeholder={t('register.securityQuestion.placeholder')}
            options={questions}
            value={form.questionID}
            onChange={(questionID) => edit('question', { questionID })}
            error={bands.question.tone === 'error'}
            errorId={bandIdOf('question')}
            testId="register-question"
          />,
        )}
        {text('answer', {
          label: t('register.securityAnswer.label'),
          placeholder: t('register.securityAnswer.placeholder'),
          maxLength: SECURITY_ANSWER_MAX,
          counter: false,
          onChange: (answer) => edit('answer', { answer }),
        })}
        {text('invite', {
          label: t('invitationCode'),
          placeholder: t('plsEnterInvitationCode', { v1: '' }).trim(),
          kind: 'id',
          autoComplete: 'off',
          enterKeyHint: 'done',
          onChange: (typed) => {
            const inviteCode = normalizeInviteCode(typed);
            // The field reports the text that it is given.
            if (inviteCode === typed) edit('invite', { inviteCode });
            else fields.current.invite?.setValue(inviteCode);
          },
          onSubmit: submit,
        })}
        <div className="vq-reg__agree">
          <CheckRow
            checked={form.agreed}
            onChange={(agreed) => edit('agree', { agreed })}
            testId="register-agree"
            label={
              <>
                {t('protocolAgreePrefix')}
                <button type="button" onClick={() => openLegalSheet('terms', t)}>
                  {t('protocolTerms')}
                </button>
                {t('protocolAnd')}
                <button type="button" onClick={() => openLegalSheet('privacy', t)}>
                  {t('protocolPrivacy')}
                </button>
              </>
            }
          />
          <FieldFeedback id={bandIdOf('agree')} text={bands.agree.key && t(bands.agree.key)} tone={bands.agree.tone} />
        </div>
        <InlineNotice tone="danger" text={generalFailure} />
        <Button
          size="lg"
          block
          loading={isBusy}
          disabled={!canSubmitRegister(form)}
          onClick={submit}
          onDisabledTap={submit}
          testId="register-submit"
        >
          {t('register')}
        </Button>
      </AuthForm>
    </AuthPage>
  );
}
