/*
 * Provides the two forms for a forgotten password: the first asks for phone number, question and
 * answer, the second for a new password typed twice. The values of the first belong to the caller
 * and go back through onChange, while the second keeps its own and hands over a password only when
 * the pair has no issue. In both, the button still reacts to a tap while it is disabled, so that
 * submit can point to what is wrong.
 */
import { type RefObject, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { MOBILE_NS } from '@/i18n/i18n';
import { usePageContext } from '@/mobile/shell/frame/pageContext';
import { Button } from '@/ui/Button';
import { PhoneField } from '@/ui/PhoneField';
import { SelectField } from '@/ui/SelectField';
import { TextField, type TextFieldHandle } from '@/ui/TextField';
import { AuthField } from './AuthField';
import { AuthForm } from './AuthPage';
import {
  canSubmitSecurityForm,
  isValidNewPasswordPair,
  isValidPassword,
  newPasswordPairIssue,
  SECURITY_ANSWER_MAX,
  type SecurityForm,
} from './accountRules';
import { useSecurityQuestionOptions } from './securityQuestions';
import { useSecurityIssue } from './useSecurityIssue';

interface IdentityFormProps {
  form: SecurityForm;
  /**
   * Receives only the fields that were edited, so the caller has to merge them into the form it
   * holds.
   */
  onChange: (fields: Partial<SecurityForm>) => void;
  /**
   * Made by the caller. The form uses it to go on from the phone number, and useSecurityIssue gets
   * it too.
   */
  answerField: RefObject<TextFieldHandle | null>;
  busy: boolean;
  /**
   * While this is above zero, submit does nothing at all and does not mark a field either.
   */
  lockSeconds: number;
  onSubmit: () => void;
}

/** Who are you? The phone number and the answer given at registration. */
export function IdentityForm({ form, onChange, answerField, busy, lockSeconds, onSubmit }: IdentityFormProps) {
  const { t } = useTranslation(MOBILE_NS);
  const questions = useSecurityQuestionOptions();
  // edit takes the name of the field beside the new values, so the hook knows which one was
  // touched. questionBandId must be the same id as the band of the question field below, or the
  // hook would refer to an element that does not exist.
  const { issue, isPhoneWrong, phoneField, edit, showIssue } = useSecurityIssue({
    form,
    answerField,
    questionBandId: 'forgot-question-band',
    onChange,
  });
  // Reached from Enter, the button and a tap on the disabled button.
  const submit = () => {
    if (busy || lockSeconds > 0) return;
    // A form that is incomplete or wrong is not sent; showIssue brings up the problem instead.
    if (canSubmitSecurityForm(form, lockSeconds)) onSubmit();
    else showIssue();
  };

  return (
    <AuthForm vqRole="forgot-step1" onSubmit={submit}>
      <AuthField bandId="forgot-phone-band" error={isPhoneWrong ? t('register.phone.invalid') : ''}>
        <PhoneField
          ref={phoneField}
          label={t('forgot.phone.label')}
          placeholder={t('forgot.phone.placeholder')}
          areaCode={form.areaCode}
          onAreaCodeChange={(code) => edit('phone', { areaCode: code })}
          defaultValue={form.phoneNumber}
          clearable
          error={isPhoneWrong}
          errorId="forgot-phone-band"
          enterKeyHint="next"
          onChange={(digits) => edit('phone', { phoneNumber: digits })}
          onSubmit={() => answerField.current?.focus()}
          testId="forgot-phone"
        />
      </AuthField>
      <AuthField
        bandId="forgot-question-band"
        error={issue === 'question' ? t('forgot.securityQuestion.placeholder') : ''}
      >
        <SelectField
          label={t('forgot.securityQuestion.label')}
          placeholder={t('forgot.securityQuestion.placeholder')}
          options={questions}
          value={form.questionID}
          onChange={(chosen) => edit('question', { questionID: chosen })}
          error={issue === 'question'}
          errorId="forgot-question-band"
          testId="forgot-question"
        />
      </AuthField>
      <AuthField bandId="forgot-answer-band" error={issue === 'answer' ? t('forgot.securityAnswer.placeholder') : ''}>
        <TextField
          ref={answerField}
          label={t('forgot.securityAnswer.label')}
          placeholder={t('forgot.securityAnswer.placeholder')}
          defaultValue={form.answer}
          clearable
          maxLength={SECURITY_ANSWER_MAX}
          counter={false}
          error={issue === 'answer'}
          errorId="forgot-answer-band"
          enterKeyHint="go"
          onChange={(answer) => edit('answer', { answer })}
          onSubmit={submit}
          testId="forgot-answer"
        />
      </AuthField>
      <Button
        size="lg"
        block
        loading={busy}
        disabled={!canSubmitSecurityForm(form, lockSeconds)}
        onClick={submit}
        onDisabledTap={submit}
        testId="forgot-next"
      >
        {t('forgot.next')}
      </Button>
    </AuthForm>
  );
}

interface NewPasswordFormProps {
  busy: boolean;
  /**
   * Called with the password alone; the confirmation has done its work by then.
   */
  onSubmit: (password: string) => void;
}

/**
 * Errors come from two sources: live checks of what has been typed, and the finding of the last
 * submit, which also covers fields that were left empty.
 */
export function NewPasswordForm({ busy, onSubmit }: NewPasswordFormProps) {
  const { t } = useTranslation(MOBILE_NS);
  // The password field takes the focus by itself only if its page is the active one.
  const { active } = usePageContext();
  const [password, setPassword] = useState('');
  const [confirmation, setConfirmation] = useState('');
  // The live checks pass over empty fields, so a submit with nothing typed can be shown only
  // through this.
  const [issue, setIssue] = useState<'password' | 'password2'>();
  const passwordField = useRef<TextFieldHandle>(null);
  const confirmationField = useRef<TextFieldHandle>(null);
  // With password "" this stays false until a submit sets the issue; once there is text,
  // isValidPassword decides on each keystroke.
  const isPasswordWrong = issue === 'password' || (password !== '' && !isValidPassword(password));
  // A half-typed confirmation already counts: password "abcd" with confirmation "ab" is a
  // mismatch, while "" is not.
  const isMismatch = issue === 'password2' || (confirmation !== '' && confirmation !== password);

  const submit = () => {
    if (busy) return;
    // Checked again here because Enter and a tap on the disabled button arrive without a valid
    // pair.
    const found = newPasswordPairIssue(password, confirmation);
    // Stored even when undefined, which clears the finding of an earlier attempt.
    setIssue(found);
    // One problem is handled at a time: the focus goes to the field it belongs to, and onSubmit is
    // not called.
    if (found) (found === 'password' ? passwordField : confirmationField).current?.focus();
    else onSubmit(password);
  };

  return (
    <AuthForm vqRole="forgot-step2" onSubmit={submit}>
      <AuthField
        bandId="forgot-password-band"
        error={isPasswordWrong ? t('passwordRuleHint') : ''}
        hint={password === '' ? t('passwordRuleHint') : ''}
      >
        <TextField
          ref={passwordField}
          label={t('forgot.newPassword.label')}
          placeholder={t('register.password.placeholder')}
          kind="password"
          name="new-password"
          autoComplete="new-password"
          clearable
          autoFocus={active}
          error={isPasswordWrong}
          errorId="forgot-password-band"
          enterKeyHint="next"
          onChange={(text) => {
            setPassword(text);
            // The finding was about the old text; from here on the live check decides. A finding
            // about the confirmation is left alone.
            if (issue === 'password') setIssue(undefined);
          }}
          onSubmit={() => confirmationField.current?.focus()}
          testId="forgot-password"
        />
      </AuthField>
      <AuthField bandId="forgot-confirm-band" error={isMismatch ? t('forgot.confirmPassword.mismatch') : ''}>
        <TextField
          ref={confirmationField}
          label={t('forgot.confirmPassword.label')}
          placeholder={t('plsEnterPasswordAgain')}
          kind="password"
          name="confirm-password"
          autoComplete="new-password"
          clearable
          error={isMismatch}
          errorId="forgot-confirm-band"
          enterKeyHint="go"
          onChange={(text) => {
            setConfirmation(text);
            // Clears only what was found about this field; an issue with the password stays until
            // that one is edited.
            if (issue === 'password2') setIssue(undefined);
          }}
          onSubmit={submit}
          testId="forgot-password2"
        />
      </AuthField>
      <Button
        size="lg"
        block
        loading={busy}
        disabled={!isValidNewPasswordPair(password, confirmation)}
        onClick={submit}
        onDisabledTap={submit}
        testId="forgot-submit"
      >
        {t('forgot.submit')}
      </Button>
    </AuthForm>
  );
}
