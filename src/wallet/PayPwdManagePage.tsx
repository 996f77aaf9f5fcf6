/*
 * Shows whether a payment PIN is set and offers the ways to set, change or reset it. The status is
 * queried when the page opens; StatusView turns it into a hint and entries, and each entry opens
 * the PIN flow in its mode. While there is no status, a spinner or a failure with a retry button
 * takes its place.
 */
import { queryOptions } from '@tanstack/react-query';
import { KeyRound, LockKeyhole } from 'lucide-react';
import { useAnswer } from '@/components/useAnswer';
import { formatDuration } from '@/format/duration';
import { useBarColors } from '@/mobile/shell/frame/barColors';
import { Button } from '@/ui/Button';
import { EntryRow } from '@/ui/EntryRow';
import { ListSection } from '@/ui/ListSection';
import { Spinner } from '@/ui/Spinner';
import { TopBar } from '@/ui/TopBar';
import { useTexts } from '@/ui/useTexts';
import './wallet.css';
import { openPayPwdFlow, type PayPwdFlowMode, type PayPwdStatus, readPayPwdStatus } from './payPassword';
import './payPwdPages.css';
import { WALLET_BARS } from './walletPaths';

/**
 * With staleTime 0 a result is out of date at once, and with gcTime 0 it is dropped as soon as no
 * component uses it, so a return to the page does not start from an old status.
 */
const payPwdStatus = queryOptions({
  queryKey: ['payPwd', 'status'],
  queryFn: readPayPwdStatus,
  // the way to a new PIN leads back here, and a locked one is free after a while
  staleTime: 0,
  gcTime: 0,
});

/**
 * Without a PIN there is one entry, which opens 'setup'. With a PIN it opens 'change' instead, and
 * a second one for a forgotten PIN opens 'reset'. A lock alters only the hint; the entries stay
 * usable.
 */
function StatusView({ status, open }: { status: PayPwdStatus; open: (mode: PayPwdFlowMode) => void }) {
  const t = useTexts();
  // Both are needed: a lock with 0 seconds left counts as over and gets the ordinary hint. The
  // time is the one from the last read and does not count down here.
  const isLocked = status.locked && status.retryAfterSec > 0;
  // Worked out in any case, but shown only when a PIN is set; otherwise the hint for a missing PIN
  // wins.
  const setHint = isLocked
    ? t('payPwdManageLockedHint', { v1: formatDuration(status.retryAfterSec) })
    : t('payPwdManageSetHint');
  return (
    <>
      <p className="vq-pinhint" data-testid="paypwd-manage-hint">
        {status.isSet ? setHint : t('payPwdManageNotSetHint')}
      </p>
      <ListSection note={status.isSet && t('payPwdManageForgotHint')} testId="paypwd-entries">
        <EntryRow
          icon={<LockKeyhole className="vq-icon" />}
          label={t(status.isSet ? 'payPwdManageChangeEntry' : 'payPwdManageSetEntry')}
          onClick={() => open(status.isSet ? 'change' : 'setup')}
        />
        {status.isSet && (
          <EntryRow
            icon={<KeyRound className="vq-icon" />}
            label={t('payPwdManageForgotEntry')}
            onClick={() => open('reset')}
          />
        )}
      </ListSection>
    </>
  );
}

export default function PayPwdManagePage() {
  const t = useTexts();
  // The status is looked at before the error, so a failed refetch does not replace entries that
  // are already on screen.
  const { data: status, isError, refetch } = useAnswer(payPwdStatus);
  useBarColors(WALLET_BARS);
  return (
    <>
      <TopBar back title={t('payPwdTitle')} />
      <main className="vq-scroll vq-warm">
        <div className="vq-page__pad" data-testid="paypwd-manage">
          {status ? (
            <StatusView status={status} open={(mode) => void openPayPwdFlow(mode)} />
          ) : isError ? (
            <div className="vq-pinmanage__wait" data-testid="paypwd-manage-failed">
              <p>{t('payPwdStatusFailed')}</p>
              <Button variant="text" onClick={() => void refetch()}>
                {t('retry')}
              </Button>
            </div>
          ) : (
            <div className="vq-pinmanage__wait" role="status" data-testid="paypwd-manage-loading">
              <Spinner />
              <span className="vq-sr-only">{t('payPwdVerifying')}</span>
            </div>
          )}
        </div>
      </main>
    </>
  );
}
