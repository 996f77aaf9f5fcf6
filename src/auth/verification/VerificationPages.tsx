import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { MOBILE_NS } from '@/i18n/i18n';
import { usePageContext } from '@/mobile/shell/frame/pageContext';
import { useRetryOnReconnect } from '@/store/contactViews';
import { TopBar } from '@/ui/TopBar';
import { VerificationForm } from './VerificationForm';
import { VerificationStatusView } from './VerificationStatusView';
import { refreshVerificationStatus, useVerificationStatus } from './verificationStore';

/** The first application, or what has become of the latest one. */
export function VerificationPage() {
  const { t } = useTranslation(MOBILE_NS);
  const { active } = usePageContext();
  const { state, failed } = useVerificationStatus();
  useEffect(() => {
    if (active) void refreshVerificationStatus();
  }, [active]);
  useRetryOnReconnect(failed, refreshVerificationStatus);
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
