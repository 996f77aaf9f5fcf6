import { KeyRound, LockKeyhole } from 'lucide-react';
import { useCallback, useEffect, useState } from 'react';
import { formatDuration } from '@/format/duration';
import { useBarColors } from '@/mobile/shell/frame/barColors';
import { useRetryOnReconnect } from '@/store/contactViews';
import { Button } from '@/ui/Button';
import { EntryRow } from '@/ui/EntryRow';
import { ListSection } from '@/ui/ListSection';
import { Spinner } from '@/ui/Spinner';
import { TopBar } from '@/ui/TopBar';
import { useTexts } from '@/ui/useTexts';
import './wallet.css';
import { openPayPwdFlow, type PayPwdFlowMode, readPayPwdStatus } from './payPassword';
import './payPwdPages.css';
import { WALLET_BARS } from './walletPaths';

type Status = Awaited<ReturnType<typeof readPayPwdStatus>>;

function StatusView({ status, open }: { status: Status; open: (mode: PayPwdFlowMode) => void }) {
  const t = useTexts();
  const isLocked = status.locked && status.retryAfterSec > 0;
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
  const [status, setStatus] = useState<Status>();
  const [hasFailed, setHasFailed] = useState(false);
  useBarColors(WALLET_BARS);

  const load = useCallback(async () => {
    setHasFailed(false);
    try {
      setStatus(await readPayPwdStatus());
    } catch (error) {
      console.warn('[paypwd] status failed', error);
      setHasFailed(true);
    }
  }, []);
  useEffect(() => void load(), [load]);
  useRetryOnReconnect(hasFailed, load);

  const open = async (mode: PayPwdFlowMode) => {
    await openPayPwdFlow(mode);
    await load();
  };

  return (
    <>
      <TopBar back title={t('payPwdTitle')} />
      <main className="vq-scroll vq-warm">
        <div className="vq-page__pad" data-testid="paypwd-manage">
          {hasFailed ? (
            <div className="vq-pinmanage__wait" data-testid="paypwd-manage-failed">
              <p>{t('payPwdStatusFailed')}</p>
              <Button variant="text" onClick={() => void load()}>
                {t('retry')}
              </Button>
            </div>
          ) : status ? (
            <StatusView status={status} open={(mode) => void open(mode)} />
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
