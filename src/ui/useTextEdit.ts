import { useEffect, useRef, useState } from 'react';
import { tMobile } from '@/i18n/i18n';
import { showConfirm } from './feedback';
import type { TextFieldHandle } from './TextField';

/** Asks before a text goes that somebody else has saved meanwhile. */
export const confirmReplacing = (saved: string): Promise<boolean> =>
  showConfirm({
    title: tMobile('textEdit.changedTitle'),
    content: saved.trim() ? tMobile('textEdit.changedBody', { text: saved }) : tMobile('textEdit.emptiedBody'),
    okText: tMobile('textEdit.replace'),
    danger: true,
  });

/**
 * The field of a text that others, or another device, may change too. It follows the saved text until something is
 * typed; what was typed stays.
 */
export function useTextEdit(saved: string) {
  const ref = useRef<TextFieldHandle>(null);
  /** the saved text that the typed one was made of */
  const [base, setBase] = useState(saved);
  const [text, setText] = useState(saved);
  const isChanged = text !== base && text !== saved;

  useEffect(() => {
    if (isChanged || saved === base) return;
    ref.current?.setValue(saved);
    setBase(saved);
    setText(saved);
  }, [saved, base, isChanged]);

  return {
    text,
    /** something was typed that is not saved yet */
    isChanged,
    /** false: the saved text is another one by now, and the user does not want to replace it */
    mayReplace: async () => !isChanged || saved === base || confirmReplacing(saved),
    /** for the field */
    field: { ref, defaultValue: base, onChange: setText },
  };
}
