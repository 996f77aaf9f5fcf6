import { X } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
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

const lockedMessage = (status?: PayPwdStatus) => (status?.locked ? lockedText(Math.max(1, status.retryAfterSec)) : '');

export function PinSheet({ spec, status, loading, onSettle }: PinSheetProps) {
  const t = useTexts();
  const dots = useRef<HTMLDivElement>(null);
  const [isLocked, setIsLocked] = useState(status?.locked === true);
  const [message, setMessage] = useState(() => lockedMessage(status));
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
      if (!late.locked) return;
      setIsLocked(true);
      setMessage(lockedMessage(late));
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
        const failure = classifyPayError(error);
        if (failure.kind === 'notSet') return onSettle({ outcome: 'notSet' });
        digits.clear();
        if (failure.kind === 'locked') setIsLocked(true);
        if (failure.kind === 'locked') setMessage(lockedText(failure.retryAfterSec));
        else if (failure.kind === 'incorrect') setMessage(incorrectText(failure));
        else setMessage(tMobile(walletErrorKey(error)));
      }
    });
  const enabled = !busy && !isLocked;
  const digits = usePinDigits({ enabled, onChange: () => setMessage(''), onComplete: (pin) => void submit(pin) });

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
      <PinMessage text={message} busy={busy} />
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
