import { X } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { secondsUntil, useTickingNow } from '@/auth/rateLimits';
import { serverNow } from '@/base/serverClock';
import { useLatest } from '@/base/useLatest';
import { tMobile } from '@/i18n/i18n';
import { useReloadHold } from '@/store/reloadHold';
import { Button } from '@/ui/Button';
import { IconButton } from '@/ui/IconButton';
import { useExclusive } from '@/ui/useExclusive';
import { useTexts } from '@/ui/useTexts';
import { PinDots, PinMessage, PinPad } from './PinPad';
import { classifyPayError, type PayPwdStatus, verifyPayPin } from './payPassword';
import { incorrectText, lockedText } from './pinTexts';
import './pinSheet.css';
import { useSecureScreen } from './secureScreen';
import { usePinDigits } from './usePinDigits';
import type { PayBinding } from './walletApi';
import { walletErrorKey } from './walletErrors';
import { wholeNumber } from './wholeNumber';

/** What the PIN is asked for, and what the person reads about it. */
export interface PaySpec {
  binding: PayBinding;
  title: string;
  amountText: string;
  /** such as who gets the money */
  summary?: string;
}

export type PinOutcome = { outcome: 'ticket'; ticket: string } | { outcome: 'notSet' | 'forgot' };

export interface PinSheetProps {
  spec: PaySpec;
  /** absent while it loads */
  status: PayPwdStatus | undefined;
  loading: Promise<PayPwdStatus>;
  onSettle: (outcome: PinOutcome | null) => void;
}

const lockEndOf = (status?: PayPwdStatus) =>
  status?.locked ? serverNow() + Math.max(1, status.retryAfterSec) * 1000 : 0;

export function PinSheet({ spec, status, loading, onSettle }: PinSheetProps) {
  const t = useTexts();
  const dots = useRef<HTMLDivElement>(null);
  const [lockedUntil, setLockedUntil] = useState(() => lockEndOf(status));
  const lockedFor = secondsUntil(lockedUntil, useTickingNow(lockedUntil > serverNow()));
  const isLocked = lockedFor > 0;
  const [failure, setFailure] = useState('');
  const message = isLocked ? lockedText(lockedFor) : failure;
  const { busy: isVerifying, run } = useExclusive();
  const [isPaying, setIsPaying] = useState(false);
  const busy = isVerifying || isPaying;
  useSecureScreen();
  useReloadHold(true);
  useEffect(() => dots.current?.focus({ preventScroll: true }), []);

  const settle = useLatest(onSettle);
  useEffect(() => {
    if (status) return;
    const take = (late: PayPwdStatus) => {
      if (!late.isSet) return settle.current({ outcome: 'notSet' });
      setLockedUntil(lockEndOf(late));
    };
    // whoever enters the PIN hears the same
    loading.then(take, () => {});
  }, [status, loading]);

  const submit = (pin: string) =>
    run(async () => {
      try {
        const ticket = await verifyPayPin(pin, spec.binding);
        setIsPaying(true);
        onSettle({ outcome: 'ticket', ticket });
      } catch (error) {
        const refusal = classifyPayError(error);
        if (refusal.kind === 'notSet') return onSettle({ outcome: 'notSet' });
        digits.clear();
        if (refusal.kind === 'locked' && refusal.retryAfterSec) {
          setLockedUntil(serverNow() + refusal.retryAfterSec * 1000);
        } else {
          setFailure(refusal.kind === 'incorrect' ? incorrectText(refusal) : tMobile(walletErrorKey(error)));
        }
      }
    });
  const enabled = !busy && !isLocked;
  const digits = usePinDigits({ enabled, onChange: () => setFailure(''), onComplete: (pin) => void submit(pin) });

  return (
    <div className="vq-pinsheet" data-testid="paypwd-sheet">
      <div className="vq-panel__head">
        <IconButton label={t('uirClose')} disabled={busy} onClick={() => onSettle(null)} testId="paypwd-close">
          <X className="vq-icon" />
        </IconButton>
        <h2 className="vq-panel__title">{t('payPwdEnterTitle')}</h2>
      </div>
      <div className="vq-pinsheet__what">
        <p>{spec.title}</p>
        <p className="vq-pinsheet__amount vq-num" style={wholeNumber(spec.amountText)} data-testid="paypwd-amount">
          {spec.amountText}
        </p>
        {spec.summary && <p>{spec.summary}</p>}
      </div>
      <PinDots
        ref={dots}
        filled={digits.filled}
        hasError={Boolean(message)}
        onDigit={digits.onDigit}
        onDelete={digits.onDelete}
      />
      <PinMessage text={message} isCountdown={isLocked} busy={busy} />
      <div className="vq-pinsheet__forgot">
        <Button
          variant="text"
          size="sm"
          disabled={busy}
          onClick={() => onSettle({ outcome: 'forgot' })}
          testId="paypwd-forgot"
        >
          {t('payPwdForgotLink')}
        </Button>
      </div>
      <PinPad enabled={enabled} onDigit={digits.onDigit} onDelete={digits.onDelete} />
    </div>
  );
}
