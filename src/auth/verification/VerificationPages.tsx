import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { MOBILE_NS } from '@/i18n/i18n';
import { TopBar } from '@/ui/TopBar';
import { VerificationForm } from './VerificationForm';
import { VerificationStatusView } from './VerificationStatusView';
import { useVerificationStatus } from './verificationStatus';

/** The first application, or what has become of the latest one. */
export function VerificationPage() {
  const { t } = useTranslation(MOBILE_NS);
  const { state } = useVerificationStatus();
  const isNew = state === 'none';
  return (
    <>
      <TopBar back title={t(isNew ? 'uirVerificationCtaApply' : 'uirVerificationTitle')} />
      {isNew ? <VerificationForm /> : <VerificationStatusView />}
    </>
  );
}

/** Another application: what was typed before is there, both pictures are taken anew. */
export function VerificationApplyPage() {
  const { t } = useTranslation(MOBILE_NS);
  const { application } = useVerificationStatus();
  const [prefill] = useState(() => {
    if (!application) return undefined;
    const { orgType, orgName, creditCode, legalName, contactName, contactPhone, note } = application;
    return { orgType, orgName, creditCode, legalName, contactName, contactPhone, note };
  });
  return (
    <>
      <TopBar back title={t('uirVerificationCtaApply')} />
      <VerificationForm prefill={prefill} pushed />
    </>
  );
}
