import { useState } from 'react';
import { PIN_LENGTH } from './pinRules';

interface PinDigitsOptions {
  enabled: boolean;
  onChange: () => void;
  onComplete: (pin: string) => void;
}

/** Six digits, typed one by one; the last one hands them over. */
export function usePinDigits({ enabled, onChange, onComplete }: PinDigitsOptions) {
  const [digits, setDigits] = useState('');
  return {
    filled: digits.length,
    clear: () => setDigits(''),
    onDigit: (digit: string) => {
      if (!enabled || digits.length >= PIN_LENGTH) return;
      const next = digits + digit;
      setDigits(next);
      onChange();
      if (next.length === PIN_LENGTH) onComplete(next);
    },
    onDelete: () => {
      if (!enabled || !digits) return;
      setDigits(digits.slice(0, -1));
      onChange();
    },
  };
}
