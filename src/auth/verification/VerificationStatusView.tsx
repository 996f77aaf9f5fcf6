import { useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { FALLBACK_TEXT_KEY, NETWORK_TEXT_KEY } from '@/api/errorText';
import { serverNow } from '@/base/serverClock';
import { formatDate } from '@/format/time';
import { MOBILE_NS } from '@/i18n/i18n';
import { useClosePage } from '@/mobile/shell/frame/useClosePage';
import { pushPage } from '@/mobile/shell/frame/useNavStore';
import { BottomBar } from '@/ui/BottomBar';
import { Button } from '@/ui/Button';
import { showConfirm, showToast } from '@/ui/feedback';
import { InlineNotice } from '@/ui/InlineNotice';
import { KeyValueRow } from '@/ui/KeyValueRow';
import { ResultPage } from '@/ui/ResultPage';
import { Skeleton } from '@/ui/Skeleton';
import { useRedrawAt } from '@/ui/useRedrawAt';
import './verification.css';
import { ORG_TYPE_LABEL_KEYS } from './verificationForm';
import {
  useVerificationStatus,
  type VerificationApplication,
  type VerificationState,
  withdrawVerificationApplication,
} from './verificationStatus';

const STATE_LOOKS = {
  none: { tone: 'pending', titleKey: 'uirVerificationStatePendingTitle', bodyKey: undefined },
  pending: {
    tone: 'pending',
    titleKey: 'uirVerificationStatePendingTitle',
    bodyKey: 'uirVerificationStatePendingBody',
  },
  rejected: { tone: 'danger', titleKey: 'uirVerificationStateRejectedTitle', bodyKey: undefined },
  approved: {
    tone: 'brand',
    titleKey: 'uirVerificationStateApprovedTitle',
    bodyKey: 'uirVerificationStateApprovedBody',
  },
  revoked: {
    tone: 'neutral',
    titleKey: 'uirVerificationStateRevokedTitle',
    bodyKey: 'uirVerificationStateRevokedBody',
  },
} as const;

function Summary({ state, application }: { state: VerificationState; application: VerificationApplication }) {
  const { t } = useTranslation(MOBILE_NS);
  const { orgName, orgType, submittedAt, reviewedAt } = application;
  const isApproved = state === 'approved';
  const [dateKey, date] =
    isApproved || (state === 'rejected' && reviewedAt)
      ? [isApproved ? 'uirVerificationInfoDate' : 'verif.reviewedAt', reviewedAt]
      : ['uirVerificationSummarySubmittedAt', submittedAt];
  return (
    <>
      <KeyValueRow label={t(isApproved ? 'uirVerificationInfoOrg' : 'uirVerificationFormOrgName')} value={orgName} />
      <KeyValueRow label={t('uirVerificationInfoType')} value={t(ORG_TYPE_LABEL_KEYS[orgType])} />
      {date && <KeyValueRow label={t(dateKey)} value={formatDate(date)} tabular />}
    </>
  );
}

function Unloaded({ isFailed, retry }: Pick<ReturnType<typeof useVerificationStatus>, 'isFailed' | 'retry'>) {
  const { t } = useTranslation(MOBILE_NS);
  return (
    <main className="vq-scroll">
      {isFailed ? (
        <div className="vq-page__pad">
          <InlineNotice
            tone="danger"
            text={t('verif.loadFailed')}
            action={{ label: t('retry'), onPress: () => void retry() }}
          />
        </div>
      ) : (
        <div className="vq-vstate__load" aria-busy="true">
          <Skeleton shape="circle" avatar="xl" />
          <Skeleton shape="text" width={0.4} />
          <Skeleton shape="text" width={0.7} />
        </div>
      )}
    </main>
  );
}

/** How far the latest application has come, with the one thing to do about it. */
export function VerificationStatusView() {
  const { t } = useTranslation(MOBILE_NS);
  const { state, application, canApplyAt, ...loading } = useVerificationStatus();
  const closePage = useClosePage();
  const isWithdrawing = useRef(false);
  useRedrawAt(state === 'revoked' ? canApplyAt : undefined);
  if (!state) return <Unloaded {...loading} />;

  const withdraw = async () => {
    const isConfirmed = await showConfirm({
      title: t('uirVerificationWithdrawConfirmTitle'),
      content: t('uirVerificationWithdrawConfirmBody'),
      okText: t('uirVerificationWithdrawConfirmOk'),
      danger: true,
      onConfirm: async () => {
        if (!application || isWithdrawing.current) throw new Error(t(FALLBACK_TEXT_KEY));
        isWithdrawing.current = true;
        const outcome = await withdrawVerificationApplication(application.applicationID);
        isWithdrawing.current = false;
        if (!outcome.ok) throw new Error(t(outcome.key));
      },
      errorText: (failure) => (failure instanceof Error ? failure.message : t(NETWORK_TEXT_KEY)),
    });
    if (isConfirmed) closePage();
  };

  const apply = () => pushPage('/verification/apply');
  const isWaiting = state === 'revoked' && canApplyAt > serverNow();
  const actions: Record<VerificationState, { labelKey: string; secondary?: boolean; onClick: () => void }> = {
    none: { labelKey: 'uirVerificationCtaApply', onClick: apply },
    pending: { labelKey: 'uirVerificationCtaWithdraw', secondary: true, onClick: () => void withdraw() },
    rejected: { labelKey: 'uirVerificationCtaResubmit', onClick: apply },
    approved: { labelKey: 'uirVerificationCtaChange', secondary: true, onClick: apply },
    revoked: { labelKey: 'uirVerificationCtaApply', onClick: apply },
  };
  const { labelKey, secondary, onClick } = actions[state];
  const { tone, titleKey, bodyKey } = STATE_LOOKS[state];
  const reason = state === 'rejected' && application?.rejectReason;
  return (
    <>
      <ResultPage
        tone={tone}
        title={t(titleKey)}
        notice={bodyKey && t(bodyKey, { date: formatDate(canApplyAt) })}
        reason={
          reason && (
            <dl className="vq-vstate__reason">
              <dt>{t('uirVerificationStateRejectedReason')}</dt>
              <dd>{reason}</dd>
            </dl>
          )
        }
      >
        {application && <Summary state={state} application={application} />}
      </ResultPage>
      <BottomBar>
        <Button
          size="lg"
          block
          variant={secondary ? 'secondary' : 'primary'}
          disabled={isWaiting}
          onDisabledTap={() => showToast(t('uirVerificationErrorRevokeCooldown'), 'info')}
          onClick={onClick}
          testId="verification-action"
        >
          {t(labelKey)}
        </Button>
      </BottomBar>
    </>
  );
}
