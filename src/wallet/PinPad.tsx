import { Delete } from 'lucide-react';
import { type KeyboardEvent, type Ref, type Touch, type TouchEvent, useRef } from 'react';
import { Spinner } from '@/ui/Spinner';
import { useAnnounced } from '@/ui/useAnnounced';
import { useTexts } from '@/ui/useTexts';
import { PIN_LENGTH } from './pinRules';
import './pinPad.css';

const CELLS = Array.from({ length: PIN_LENGTH }, (_, index) => index);
const KEYS = ['1', '2', '3', '4', '5', '6', '7', '8', '9', '', '0', 'delete'] as const;

interface PinKeys {
  onDigit: (digit: string) => void;
  onDelete: () => void;
}

interface PinDotsProps extends PinKeys {
  ref?: Ref<HTMLDivElement>;
  filled: number;
  hasError: boolean;
}

/** What was typed, never as digits. A keyboard types into it, too. */
export function PinDots({ ref, filled, hasError, onDigit, onDelete }: PinDotsProps) {
  const type = (event: KeyboardEvent) => {
    const isDigit = /^\d$/.test(event.key);
    if (!isDigit && event.key !== 'Backspace') return;
    event.preventDefault();
    if (isDigit) onDigit(event.key);
    else onDelete();
  };
  return (
    <div
      ref={ref}
      className="vq-pin__cells"
      role="img"
      aria-label={`${filled}/${PIN_LENGTH}`}
      // biome-ignore lint/a11y/noNoninteractiveTabindex: a keyboard types into it
      tabIndex={0}
      data-error={hasError ? 'true' : undefined}
      data-filled={filled}
      data-testid="paypwd-dots"
      onKeyDown={type}
    >
      {CELLS.map((cell) => (
        <span
          key={cell}
          data-full={cell < filled ? 'true' : undefined}
          data-active={cell === filled ? 'true' : undefined}
        />
      ))}
    </div>
  );
}

interface PinMessageProps {
  text: string;
  /** the text changes every second */
  isCountdown?: boolean;
  busy: boolean;
}

/** Under the dots: what runs, or what went wrong. */
export function PinMessage({ text, isCountdown, busy }: PinMessageProps) {
  const t = useTexts();
  const live = useAnnounced('polite', isCountdown && !busy);
  return (
    <p className="vq-pin__msg" aria-live={live} data-busy={busy ? 'true' : undefined} data-testid="paypwd-error">
      {busy && <Spinner size="sm" tone="current" />}
      <span>{busy ? t('payPwdVerifying') : text}</span>
    </p>
  );
}

/** Fingers that overlap get no click from the browser: a key counts when the next one comes, or else when its own lifts. */
function useTwoThumbs() {
  const isOverlapping = useRef(false);
  /** the finger that came last, until its key has counted */
  const newest = useRef<Touch | null>(null);
  const press = () => {
    const target = newest.current?.target;
    newest.current = null;
    if (target instanceof Element) target.closest('button')?.click();
  };
  return {
    onTouchStart: ({ touches, changedTouches, target }: TouchEvent) => {
      if (touches.length > 1) {
        isOverlapping.current = true;
        press();
      }
      // each key is told of all fingers that land in the same moment
      newest.current = Array.from(changedTouches).find((touch) => touch.target === target) ?? null;
    },
    onTouchEnd: (event: TouchEvent) => {
      const areOthersDown = event.touches.length > 0;
      const isNewest = Array.from(event.changedTouches).some(
        (touch) => touch.identifier === newest.current?.identifier,
      );
      if (isOverlapping.current || areOthersDown) {
        // should the browser click after all
        if (event.cancelable) event.preventDefault();
        if (isNewest) press();
      } else {
        newest.current = null;
      }
      // of fingers that lift together each has an event of its own
      isOverlapping.current = areOthersDown || newest.current !== null;
    },
    onTouchCancel: () => {
      isOverlapping.current = false;
      newest.current = null;
    },
  };
}

interface PinPadProps extends PinKeys {
  enabled?: boolean;
  /** at the foot of a page instead of a sheet */
  page?: boolean;
}

export function PinPad({ onDigit, onDelete, enabled = true, page }: PinPadProps) {
  const t = useTexts();
  const twoThumbs = useTwoThumbs();
  const keys = KEYS.map((key) => {
    if (!key) return <span key="blank" />;
    const isDelete = key === 'delete';
    return (
      <button
        key={key}
        type="button"
        className="vq-pad__key"
        disabled={!enabled}
        aria-label={isDelete ? t('payPwdKeyDelete') : undefined}
        // the dots keep the focus for whoever types
        onMouseDown={(event) => event.preventDefault()}
        onClick={() => (isDelete ? onDelete() : onDigit(key))}
        data-testid={isDelete ? 'paypwd-key-del' : `paypwd-key-${key}`}
      >
        {isDelete ? <Delete className="vq-icon" /> : key}
      </button>
    );
  });
  return (
    <div
      {...twoThumbs}
      className={page ? 'vq-pad vq-pad--page' : 'vq-pad'}
      data-disabled={enabled ? undefined : 'true'}
      data-testid="paypwd-keypad"
    >
      {keys}
    </div>
  );
}
