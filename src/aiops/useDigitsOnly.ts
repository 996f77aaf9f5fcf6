import { useRef } from 'react';
import type { TextFieldHandle } from '@/ui/TextField';

/** Takes everything but digits out of a field while it is typed, where only they have a meaning. */
export function useDigitsOnly(isEnabled: boolean, onChange: (text: string) => void) {
  const ref = useRef<TextFieldHandle>(null);
  return {
    ref,
    onChange: (text: string) => {
      const kept = isEnabled ? text.replace(/\D/g, '') : text;
      if (kept !== text) ref.current?.setValue(kept);
      onChange(kept);
    },
  };
}
