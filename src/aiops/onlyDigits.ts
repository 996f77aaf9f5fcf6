import type { RefObject } from 'react';
import type { TextFieldHandle } from '@/ui/TextField';

/** Takes everything but digits out of a field while it is typed, where only they have a meaning. */
export const onlyDigits =
  (field: RefObject<TextFieldHandle | null>, onChange: (text: string) => void) =>
  (text: string): void => {
    const kept = text.replace(/\D/g, '');
    if (kept !== text) field.current?.setValue(kept);
    onChange(kept);
  };
