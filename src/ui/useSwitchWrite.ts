import { useEffect, useRef, useState } from 'react';
import { isSessionExpiredError } from '@/api/sessionPolicy';
import { tMobile } from '@/i18n/i18n';
import { showToast } from './feedback';
import { SwitchRefused, type SwitchWriteMode } from './switchRefused';

interface SwitchWrite {
  value: boolean;
  onChange: (value: boolean) => unknown;
  mode: SwitchWriteMode;
  disabled: boolean;
}

/** Writes a switch once at a time; what it shows follows `value` again as soon as the write has settled. */
export function useSwitchWrite({ value, onChange, mode, disabled }: SwitchWrite) {
  const [override, setOverride] = useState<boolean | null>(null);
  const [busy, setBusy] = useState(false);
  const isBusy = useRef(false);
  const shown = override ?? value;

  // biome-ignore lint/correctness/useExhaustiveDependencies: a new value from outside also ends the override
  useEffect(() => {
    if (!busy || mode !== 'optimistic') setOverride(null);
  }, [value, busy, mode]);

  const toggle = async () => {
    if (isBusy.current || disabled) return;
    isBusy.current = true;
    const target = !shown;
    if (mode === 'optimistic') setOverride(target);
    setBusy(true);
    try {
      await onChange(target);
      if (mode === 'confirmed') setOverride(target);
    } catch (error) {
      setOverride(mode === 'optimistic' ? shown : null);
      if (!(error instanceof SwitchRefused) && !isSessionExpiredError(error)) {
        showToast(tMobile('operationFailed'), 'error');
      }
    } finally {
      isBusy.current = false;
      setBusy(false);
    }
  };

  return { shown, busy, toggle };
}
