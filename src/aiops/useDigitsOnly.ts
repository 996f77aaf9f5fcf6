import { useRef } from 'react';
import type { TextFieldHandle } from '@/ui/TextField';

/** Takes everything but digits out of a field while it is typed. */
export function useDigitsOnly(onChange: (text: string) => void, enabled = true) {
  const ref = useRef<TextFieldHandle>(null);
  return {
    ref,
    onChange: (text: string) => {
      const kept = enabled ? text.replace(/\D/g, '') : text;
      if (kept !== text) ref.current?.setValue(kept);
      onChange(kept);
    },
  };
}
