import { useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { DEFAULT_COUNTRY_CODE } from '@/format/phone';
import { MOBILE_NS } from '@/i18n/i18n';
import { useBarColors } from '@/mobile/shell/frame/barColors';
import { useClosePage } from '@/mobile/shell/frame/useClosePage';
import { popPage } from '@/mobile/shell/frame/useNavStore';
import { Button } from '@/ui/Button';
import { FieldFeedback, FieldFrame } from '@/ui/FieldFrame';
import { showToast } from '@/ui/feedback';
import { PhoneField } from '@/ui/PhoneField';
import { SelectField } from '@/ui/SelectField';
import { TextField, type TextFieldHandle } from '@/ui/TextField';
import { useExclusive } from '@/ui/useExclusive';
import { AuthForm, AuthPage } from './AuthPage';
import { submitSecuritySetup } from './accountApi';
import { accountErrorKey, errorField } from './accountErrors';
import {
  isValidPhone,
  SECURITY_ANSWER_MAX,
  type SecurityField,
  type SecurityForm,
  securitySetupIssue,
} from './accountRules';
import { useHasBoundPhone, useSecurityQuestionOptions } from './securityQuestions';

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
  const needPhone = !useHasBoundPhone();
  const questions = useSecurityQuestionOptions();
  const [form, setForm] = useState(EMPTY_FORM);
  const [issue, setIssue] = useState<SecurityField>();
  const [phoneRefusal, setPhoneRefusal] = useState('');
  const phone = useRef<TextFieldHandle>(null);
  const answer = useRef<TextFieldHandle>(null);
  useBarColors({ top: '--vrel-surface-bar', bottom: '--vrel-surface-canvas' });

  const { areaCode, phoneNumber, questionID } = form;
  const isPhoneWrong = issue === 'phone' || (phoneNumber !== '' && !isValidPhone(areaCode, phoneNumber));
  const canSubmit = securitySetupIssue(form, needPhone) === undefined;

  const edit = (field: SecurityField, fields: Partial<SecurityForm>) => {
    setForm((current) => ({ ...current, ...fields }));
    if (issue === field) setIssue(undefined);
  };

  const explain = () => {
    const found = securitySetupIssue(form, needPhone);
    setIssue(found);
    if (found === 'phone') phone.current?.focus();
    else if (found === 'answer') answer.current?.focus();
    else document.getElementById('setup-question-band')?.scrollIntoView({ block: 'nearest' });
  };

  const send = async () => {
    setPhoneRefusal('');
    try {
      await submitSecuritySetup(needPhone ? form : { ...form, areaCode: '', phoneNumber: '' });
    } catch (error) {
      const text = t(accountErrorKey(error));
      if (errorField(error) !== 'phone') return showToast(text, 'error');
      setPhoneRefusal(text);
      phone.current?.focus();
      return;
    }
    showToast(t('securitySetup.success'), 'success');
    closePage();
  };

  const submit = () => {
    if (busy) return;
    if (canSubmit) void run(send);
    else explain();
  };

  return (
    <AuthPage variant="sub" title={t('securitySetup.title')} subtitle={t('securitySetup.body')} onBack={popPage}>
      <AuthForm vqRole="security-setup" onSubmit={submit}>
        {needPhone && (
          <FieldFrame
            band={
              <FieldFeedback
                id="setup-phone-band"
                text={phoneRefusal || t(isPhoneWrong ? 'register.phone.invalid' : 'register.phone.hint')}
                tone={phoneRefusal || isPhoneWrong ? 'error' : 'hint'}
              />
            }
          >
            <PhoneField
              ref={phone}
              label={t('register.phone.label')}
              placeholder={t('register.phone.placeholder')}
              areaCode={areaCode}
              onAreaCodeChange={(code) => edit('phone', { areaCode: code })}
              clearable
              autoFocus
              error={phoneRefusal !== '' || isPhoneWrong}
              errorId="setup-phone-band"
              enterKeyHint="next"
              onChange={(digits) => {
                edit('phone', { phoneNumber: digits });
                setPhoneRefusal('');
              }}
              onSubmit={() => answer.current?.focus()}
              testId="setup-phone"
            />
          </FieldFrame>
        )}
        <FieldFrame
          band={
            <FieldFeedback
              id="setup-question-band"
              text={issue === 'question' ? t('register.securityQuestion.placeholder') : ''}
              tone="error"
            />
          }
        >
          <SelectField
            label={t('register.securityQuestion.label')}
            placeholder={t('register.securityQuestion.placeholder')}
            options={questions}
            value={questionID}
            onChange={(chosen) => edit('question', { questionID: chosen })}
            error={issue === 'question'}
            errorId="setup-question-band"
            testId="setup-question"
          />
        </FieldFrame>
        <FieldFrame
          band={
            <FieldFeedback
              id="setup-answer-band"
              text={t(issue === 'answer' ? 'register.securityAnswer.placeholder' : 'register.securityAnswer.hint')}
              tone={issue === 'answer' ? 'error' : 'hint'}
            />
          }
        >
          <TextField
            ref={answer}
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
        </FieldFrame>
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
