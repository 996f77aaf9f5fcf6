import { useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useUnsaved } from '@/components/useUnsaved';
import { DEFAULT_COUNTRY_CODE } from '@/format/phone';
import { MOBILE_NS } from '@/i18n/i18n';
import { useClosePage } from '@/mobile/shell/frame/useClosePage';
import { popPage } from '@/mobile/shell/frame/useNavStore';
import { Button } from '@/ui/Button';
import { showToast } from '@/ui/feedback';
import { InlineNotice } from '@/ui/InlineNotice';
import { PhoneField } from '@/ui/PhoneField';
import { SelectField } from '@/ui/SelectField';
import { TextField, type TextFieldHandle } from '@/ui/TextField';
import { useExclusive } from '@/ui/useExclusive';
import { AuthField } from './AuthField';
import { AuthForm, AuthPage } from './AuthPage';
import { submitSecuritySetup } from './accountApi';
import { accountErrorKey, errorField } from './accountErrors';
import { SECURITY_ANSWER_MAX, type SecurityForm, securitySetupIssue } from './accountRules';
import { useProtectionCountdown } from './deviceProtection';
import { useKnownProtection } from './deviceTrust';
import { setupBodyKey, useHasBoundPhone, useSecurityQuestionOptions } from './securityQuestions';
import { useSecurityIssue } from './useSecurityIssue';

const EMPTY_FORM: SecurityForm = {
  areaCode: DEFAULT_COUNTRY_CODE,
  phoneNumber: '',
  questionID: undefined,
  answer: '',
};

/** What somebody needs who forgets their password: a phone number, and a question that only they can answer. */
export default function SecuritySetupPage() {
  const { t } = useTranslation(MOBILE_NS);
  const { busy, run } = useExclusive();
  const closePage = useClosePage();
  const hasPhone = useHasBoundPhone();
  const needPhone = hasPhone === false;
  const questions = useSecurityQuestionOptions();
  const [form, setForm] = useState(EMPTY_FORM);
  const [phoneRefusal, setPhoneRefusal] = useState('');
  const answerField = useRef<TextFieldHandle>(null);
  const { issue, isPhoneWrong, phoneField, edit, showIssue } = useSecurityIssue({
    form,
    needPhone,
    answerField,
    questionBandId: 'setup-question-band',
    onChange: (fields) => setForm((current) => ({ ...current, ...fields })),
  });

  useUnsaved(form.phoneNumber !== '' || form.questionID !== undefined || form.answer !== '');
  // with phone number and answer anybody could reset the password
  useKnownProtection();
  const { protectedNow, text: timeLeft } = useProtectionCountdown();
  const canSubmit = !protectedNow && hasPhone !== undefined && securitySetupIssue(form, needPhone) === undefined;
  const phoneError = phoneRefusal || (isPhoneWrong ? t('register.phone.invalid') : '');

  const send = async () => {
    setPhoneRefusal('');
    try {
      await submitSecuritySetup(needPhone ? form : { ...form, areaCode: '', phoneNumber: '' });
    } catch (error) {
      const text = t(accountErrorKey(error));
      if (errorField(error) !== 'phone') return showToast(text, 'error');
      setPhoneRefusal(text);
      phoneField.current?.focus();
      return;
    }
    showToast(t('securitySetup.success'), 'success');
    closePage();
  };

  const submit = () => {
    if (busy || protectedNow) return;
    if (canSubmit) void run(send);
    else showIssue();
  };

  return (
    <AuthPage variant="sub" title={t('securitySetup.title')} subtitle={t(setupBodyKey(hasPhone))} onBack={popPage}>
      <AuthForm vqRole="security-setup" onSubmit={submit}>
        {protectedNow && <InlineNotice tone="info" text={t('securitySetup.freshDevice', { v1: timeLeft })} />}
        {needPhone && (
          <AuthField bandId="setup-phone-band" error={phoneError} hint={t('register.phone.hint')}>
            <PhoneField
              ref={phoneField}
              label={t('register.phone.label')}
              placeholder={t('register.phone.placeholder')}
              areaCode={form.areaCode}
              onAreaCodeChange={(code) => edit('phone', { areaCode: code })}
              clearable
              autoFocus
              error={phoneError !== ''}
              errorId="setup-phone-band"
              enterKeyHint="next"
              onChange={(digits) => {
                edit('phone', { phoneNumber: digits });
                setPhoneRefusal('');
              }}
              onSubmit={() => answerField.current?.focus()}
              testId="setup-phone"
            />
          </AuthField>
        )}
        <AuthField
          bandId="setup-question-band"
          error={issue === 'question' ? t('register.securityQuestion.placeholder') : ''}
        >
          <SelectField
            label={t('register.securityQuestion.label')}
            placeholder={t('register.securityQuestion.placeholder')}
            options={questions}
            value={form.questionID}
            onChange={(chosen) => edit('question', { questionID: chosen })}
            error={issue === 'question'}
            errorId="setup-question-band"
            testId="setup-question"
          />
        </AuthField>
        <AuthField
          bandId="setup-answer-band"
          error={issue === 'answer' ? t('register.securityAnswer.placeholder') : ''}
          hint={t('register.securityAnswer.hint')}
        >
          <TextField
            ref={answerField}
            label={t('register.securityAnswer.label')}
            placeholder={t('register.securityAnswer.placeholder')}
            maxLength={SECURITY_ANSWER_MAX}
            counter={false}
            clearable
            error={issue === 'answer'}
            errorId="setup-answer-band"
            enterKeyHint="go"
            onChange={(text) => edit('answer', { answer: text })}
            onSubmit={submit}
            testId="setup-answer"
          />
        </AuthField>
        <Button
          size="lg"
          block
          loading={busy}
          disabled={!canSubmit}
          onClick={submit}
          onDisabledTap={submit}
          testId="setup-submit"
        >
          {t('securitySetup.submit')}
        </Button>
      </AuthForm>
    </AuthPage>
  );
}
