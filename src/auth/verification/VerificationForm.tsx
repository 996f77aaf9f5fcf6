/*
 * Collects an organisation's details and two uploaded pictures and sends them as one application.
 * A single form object holds all values; the text fields take theirs only as defaults and report
 * each edit back, so the state follows the inputs. Four of the texts are also copied to a shared
 * draft, from which the letter page fills its template. Submitting goes through an exclusive run,
 * and a successful one locks the button and closes the page if it was pushed.
 */
import { useEffect, useId, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { AuthField } from '@/auth/AuthField';
import { useUnsaved } from '@/components/useUnsaved';
import { MOBILE_NS } from '@/i18n/i18n';
import { useClosePage } from '@/mobile/shell/frame/useClosePage';
import { pushPage } from '@/mobile/shell/frame/useNavStore';
import { BottomBar } from '@/ui/BottomBar';
import { Button } from '@/ui/Button';
import { ChoiceChips } from '@/ui/ChoiceChips';
import { showToast } from '@/ui/feedback';
import { TextField, type TextFieldProps } from '@/ui/TextField';
import { useExclusive } from '@/ui/useExclusive';
import { UploadTile } from './UploadTile';
import './verification.css';
import { setVerificationDraft } from './verificationDraft';
import {
  contactPhoneError,
  creditCodeError,
  EMPTY_VERIFICATION_FORM,
  type VerificationForm as Form,
  isVerificationFormComplete,
  VERIFICATION_FIELD_LIMITS as LIMITS,
  ORG_TYPES,
  type OrgType,
  usesCreditCode,
} from './verificationForm';
import { submitVerificationApplication } from './verificationStatus';

/**
 * Typed by OrgType, so a new type without a label key fails to compile.
 */
const TYPE_KEYS: Record<OrgType, string> = {
  company: 'uirVerificationFormOrgTypeCompany',
  individual_business: 'uirVerificationFormOrgTypeIndividual',
  overseas: 'uirVerificationFormOrgTypeOverseas',
};

/**
 * The issue is what is wrong with the text at this moment; FormField decides when it may be seen.
 * The other props go on to TextField.
 */
interface FormFieldProps extends TextFieldProps {
  issue?: string;
  hint?: string;
}

/** A wrong text is told of only once the person has left the field. */
function FormField({ issue, hint, ...field }: FormFieldProps) {
  // Shared by the band and the input, so that the input can name the band as the place of its
  // error.
  const bandId = useId();
  // Never set back while the field is mounted: after the first blur, an error comes and goes with
  // each keystroke.
  const [isTouched, setIsTouched] = useState(false);
  const error = isTouched && issue ? issue : '';
  return (
    <AuthField bandId={bandId} error={error} hint={hint}>
      <TextField
        clearable
        counter={false}
        enterKeyHint="next"
        {...field}
        error={error !== ''}
        errorId={bandId}
        onBlur={() => setIsTouched(true)}
      />
    </AuthField>
  );
}

interface VerificationFormProps {
  prefill?: Partial<Form>;
  /** a page of its own, which closes when the application has gone out */
  pushed?: boolean;
}

export function VerificationForm({ prefill, pushed = false }: VerificationFormProps) {
  const { t } = useTranslation(MOBILE_NS);
  const typeLabelId = useId();
  // The prefill is read on the first render only and laid over the empty form; a later change of
  // the prop does not reach the fields.
  const [form, setForm] = useState<Form>(() => ({ ...EMPTY_VERIFICATION_FORM, ...prefill }));
  // Keeps the very first form object, to be compared by identity. Each change makes a new object,
  // so typing a letter and deleting it again still counts as unsaved.
  const [before] = useState(form);
  const [isSent, setIsSent] = useState(false);
  const { busy, run } = useExclusive();
  const closePage = useClosePage();
  const { orgType, orgName, creditCode, contactName, contactPhone } = form;
  // Decides the label, the length limit and the upper-casing of the code field, where "91ab" is
  // stored as "91AB" for a credit code and left alone otherwise. It also picks the field's key:
  // when the answer flips, the field is mounted anew with the stored code as its default and no
  // error shown yet. Switching between types with the same answer keeps the field as it is.
  const hasCreditCode = usesCreditCode(orgType);
  // Merges into the current state, not the form of this render, because an upload may report its
  // file ID long after other fields were edited.
  const change = (fields: Partial<Form>) => setForm((current) => ({ ...current, ...fields }));
  // Passes undefined through, so a field without an error key has no issue.
  const textOf = (key: string | undefined) => key && t(key);
  // The guard is dropped once the application is sent, since nothing is left to lose.
  useUnsaved(!isSent && form !== before);

  // Runs on mount as well, so prefilled values reach the letter before anything is typed. The
  // dependencies are the four texts, and edits elsewhere in the form do not write the draft.
  useEffect(() => {
    setVerificationDraft({ orgName, creditCode, contactName, contactPhone });
  }, [orgName, creditCode, contactName, contactPhone]);

  const submit = () =>
    void run(async () => {
      const outcome = await submitVerificationApplication(form);
      // A refusal only shows a message. The form stays as typed, and the button can be pressed
      // again once the run is over.
      if (!outcome.ok) {
        showToast(t(outcome.key), 'error');
        return;
      }
      // Not set back here: a form that is not pushed stays on screen after sending, and this keeps
      // it from going out a second time.
      setIsSent(true);
      if (pushed) closePage();
    });

  // Covers both the running request and the time after success, so the button does not flicker
  // back to its idle text before the page goes away.
  const isBusy = busy || isSent;
  return (
    <>
      <main className="vq-scroll vq-vform">
        <div className="vq-vform__types">
          <span className="vq-field__label" id={typeLabelId}>
            {t('uirVerificationFormOrgType')}
          </span>
          <ChoiceChips
            ariaLabelledBy={typeLabelId}
            value={orgType}
            onChange={(type) => change({ orgType: type })}
            items={ORG_TYPES.map((type) => ({ value: type, label: t(TYPE_KEYS[type]) }))}
          />
        </div>
        <FormField
          label={t('uirVerificationFormOrgName')}
          placeholder={t('uirVerificationFormOrgNamePlaceholder')}
          defaultValue={orgName}
          maxLength={LIMITS.orgName}
          onChange={(text) => change({ orgName: text })}
          testId="verification-org"
        />
        <div className={hasCreditCode ? 'vq-vform__code' : undefined}>
          <FormField
            key={hasCreditCode ? 'code' : 'number'}
            kind="id"
            label={t(hasCreditCode ? 'uirVerificationFormCreditCode' : 'uirVerificationFormRegNumber')}
            placeholder={t(
              hasCreditCode ? 'uirVerificationFormCreditCodePlaceholder' : 'uirVerificationFormRegNumberPlaceholder',
            )}
            defaultValue={creditCode}
            maxLength={hasCreditCode ? LIMITS.creditCode : LIMITS.regNumber}
            issue={textOf(creditCodeError(creditCode, orgType))}
            onChange={(text) => change({ creditCode: hasCreditCode ? text.toUpperCase() : text })}
            testId="verification-code"
          />
        </div>
        <FormField
          label={t('uirVerificationFormLegalName')}
          placeholder={t('uirVerificationFormLegalNamePlaceholder')}
          defaultValue={form.legalName}
          maxLength={LIMITS.legalName}
          onChange={(text) => change({ legalName: text })}
          testId="verification-legal"
        />
        <FormField
          label={t('uirVerificationFormContactName')}
          placeholder={t('uirVerificationFormContactNamePlaceholder')}
          defaultValue={contactName}
          maxLength={LIMITS.contactName}
          onChange={(text) => change({ contactName: text })}
          testId="verification-contact"
        />
        <FormField
          kind="phone"
          label={t('uirVerificationFormContactPhone')}
          defaultValue={contactPhone}
          maxLength={LIMITS.contactPhone}
          issue={textOf(contactPhoneError(contactPhone))}
          hint={t('uirVerificationFormContactPhoneHint')}
          onChange={(text) => change({ contactPhone: text })}
          testId="verification-phone"
        />
        <div className="vq-vform__files">
          <UploadTile
            kind="license"
            label={t('uirVerificationFormLicense')}
            hint={t('uirVerificationFormLicenseHint')}
            fileID={form.licenseFileID}
            onChange={(licenseFileID) => change({ licenseFileID })}
          />
          <UploadTile
            kind="letter"
            label={t('uirVerificationFormLetter')}
            hint={t('uirVerificationFormLetterHint')}
            fileID={form.letterFileID}
            onChange={(letterFileID) => change({ letterFileID })}
          />
          <Button variant="text" size="sm" onClick={() => pushPage('/verification/letter')}>
            {t('uirVerificationFormLetterTemplate')}
          </Button>
        </div>
        <TextField
          multiline
          label={t('uirVerificationFormNote')}
          placeholder={t('uirVerificationFormNotePlaceholder')}
          defaultValue={form.note}
          maxLength={LIMITS.note}
          onChange={(note) => change({ note })}
        />
        <p className="vq-vform__note">{t('uirVerificationFormPrivacy')}</p>
      </main>
      <BottomBar>
        <Button
          size="lg"
          block
          loading={isBusy}
          disabled={!isVerificationFormComplete(form)}
          onClick={submit}
          testId="verification-submit"
        >
          {t(isBusy ? 'uirVerificationCtaSubmitting' : 'uirVerificationCtaSubmit')}
        </Button>
      </BottomBar>
    </>
  );
}
