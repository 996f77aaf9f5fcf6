import { useRef, useState } from 'react';
import { isSessionExpiredError } from '@/api/sessionPolicy';
import { useLatest } from '@/base/useLatest';
import { tMobile } from '@/i18n/i18n';
import { showToast } from './feedback';
import { SwitchRefused, type SwitchWriteMode } from './switchRefused';

interface SwitchWrite {
  value: boolean;
  onChange: (value: boolean) => unknown;
  mode: SwitchWriteMode;
  disabled: boolean;
}

/** Writes one wish after another until the last one is written; then the switch shows `value` again. */
export function useSwitchWrite({ value, onChange, mode, disabled }: SwitchWrite) {
  /** absent while nothing is being written */
  const [wish, setWish] = useState<boolean>();
  const latestWish = useRef(wish);
  const latestChange = useLatest(onChange);
  const want = (next?: boolean) => {
    latestWish.current = next;
    setWish(next);
  };

  /** Goes on to what was wished meanwhile, after a failure too: its answer may have got lost after the deed. */
  const write = async (wished: boolean): Promise<void> => {
    try {
      await latestChange.current(wished);
    } catch (error) {
      if (latestWish.current === wished) throw error;
    }
    const next = latestWish.current ?? wished;
    if (next !== wished) await write(next);
  };

  const toggle = async () => {
    const before = latestWish.current;
    const isWriting = before !== undefined;
    // a confirmed switch has not moved yet: whoever taps it again wants the same
    if (disabled || (isWriting && mode === 'confirmed')) return;
    want(!(before ?? value));
    if (isWriting) return;

    try {
      await write(!value);
    } catch (error) {
      if (!(error instanceof SwitchRefused) && !isSessionExpiredError(error)) {
        showToast(tMobile('operationFailed'), 'error');
      }
    } finally {
      want(undefined);
    }
  };

  const busy = wish !== undefined;
  return { shown: busy && mode === 'optimistic' ? wish : value, busy, toggle };
}
