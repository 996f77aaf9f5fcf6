import { type Ref, useEffect, useImperativeHandle, useLayoutEffect, useRef, useState } from 'react';
import { useLatest } from '@/base/useLatest';
import { codePointCount } from '@/format/graphemes';
import { type CompositionEvent, createCompositionState, reduceComposition } from '@/ui/composition';
import { placeCaret } from '@/ui/useTextControl';
import { COUNTER_SHOW_RATIO, deleteBackward, type EditedText, insertAtSelection } from './textEdit';

export interface ComposerInputHandle {
  focus: () => void;
  blur: () => void;
  getText: () => string;
  /** replaces the whole text; the caret goes to its end when absent */
  setText: (text: string, caret?: number) => void;
  insertText: (text: string) => void;
  deleteBackward: () => void;
}

export interface ComposerTextOptions {
  ref: Ref<ComposerInputHandle>;
  /** the text at the start */
  initialDraft: string;
  /** in code points */
  maxChars: number;
  /** receives every text but those that an input method is still composing */
  onDraftChange: (text: string) => void;
  /** the user writes something */
  onType: () => void;
  /** the user, and nobody else, has changed the text; not called while an input method is composing */
  onEdit?: (before: string, text: string, caret: number) => void;
  onSend: (text: string) => void;
}

const isFocused = (element: Element) => document.activeElement === element;
const isBlank = (text: string) => text.trim() === '';

/** The length of a text that comes near the limit; nothing for shorter ones. */
function countNearLimit(text: string, maxChars: number): number | undefined {
  const threshold = maxChars * COUNTER_SHOW_RATIO;
  if (text.length < threshold) return undefined;
  const count = codePointCount(text);
  return count < threshold ? undefined : count;
}

/**
 * The text area keeps its text itself, so that no key press waits for anything to be drawn, and is written
 * to only while no input method is composing in it.
 */
export function useComposerText(options: ComposerTextOptions) {
  const { initialDraft, maxChars } = options;
  const area = useRef<HTMLTextAreaElement>(null);
  const composition = useRef(createCompositionState());
  const isTouched = useRef(false);
  const committed = useRef(initialDraft);
  const [hasText, setHasText] = useState(!isBlank(initialDraft));
  const [count, setCount] = useState(() => countNearLimit(initialDraft, maxChars));
  const latest = useLatest(options);

  const compose = (event: CompositionEvent): string | null => {
    const { state, write } = reduceComposition(composition.current, event);
    composition.current = state;
    return write;
  };

  /** The box copies the text below the area and grows with the copy. */
  const showText = (text: string) => {
    area.current?.parentElement?.setAttribute('data-text', text);
    setHasText(!isBlank(text));
  };
  const commit = (text: string) => {
    isTouched.current = true;
    committed.current = text;
    showText(text);
    setCount(countNearLimit(text, maxChars));
    latest.current.onDraftChange(text);
  };
  const place = (text: string, caret = text.length) => {
    const element = area.current;
    if (!element) return;
    element.value = text;
    if (caret < text.length) placeCaret(element, caret);
    commit(text);
  };
  const write = ({ text, caret }: Partial<EditedText> & Pick<EditedText, 'text'>) => {
    const allowed = area.current && compose({ type: 'write', value: text });
    if (allowed !== null) place(allowed, caret);
  };
  const edit = (change: (text: string, start: number, end: number) => EditedText) => {
    const element = area.current;
    if (element) write(change(element.value, element.selectionStart, element.selectionEnd));
  };

  useImperativeHandle(options.ref, () => ({
    focus: () => area.current?.focus({ preventScroll: true }),
    blur: () => area.current?.blur(),
    getText: () => area.current?.value ?? '',
    setText: (text, caret) => write({ text, caret }),
    insertText: (insert) => {
      edit((text, start, end) => insertAtSelection(text, start, end, insert));
      latest.current.onType();
    },
    deleteBackward: () => edit(deleteBackward),
  }));

  useLayoutEffect(() => {
    if (area.current) placeCaret(area.current);
  }, []);
  // As a layout effect: the text is reported before the page that goes away stores its drafts.
  useLayoutEffect(() => {
    const report = () => {
      if (isTouched.current && area.current) latest.current.onDraftChange(area.current.value);
    };
    const reportWhenHidden = () => document.hidden && report();
    document.addEventListener('visibilitychange', reportWhenHidden);
    window.addEventListener('pagehide', report);
    return () => {
      document.removeEventListener('visibilitychange', reportWhenHidden);
      window.removeEventListener('pagehide', report);
      report();
    };
  }, []);
  useEffect(
    () => () => {
      composition.current = createCompositionState();
    },
    [],
  );

  const takeInput = () => {
    const text = area.current?.value ?? '';
    const before = committed.current;
    isTouched.current = true;
    if (composition.current.composing) showText(text);
    else commit(text);
    if (!isBlank(text)) latest.current.onType();
    if (!composition.current.composing) latest.current.onEdit?.(before, text, area.current?.selectionStart ?? 0);
  };

  const send = () => {
    const element = area.current;
    if (!element) return;
    // The send button goes with the text; only the keyboard can have come to it.
    const hadFocus = document.activeElement?.matches('[data-vq-role="composer-send"]') || isFocused(element);
    // Ends the composition: phone keyboards compose every word, and the last one is to be sent too.
    if (composition.current.composing) element.blur();
    const text = element.value;
    const isSendable = !isBlank(text) && codePointCount(text) <= maxChars;
    if (isSendable) write({ text: '' });
    if (hadFocus) element.focus({ preventScroll: true });
    if (isSendable) latest.current.onSend(text.trim());
  };

  return {
    area,
    hasText,
    /** only near the limit */
    count,
    send,
    /** for the text area */
    handlers: {
      onInput: takeInput,
      onCompositionStart: () => void compose({ type: 'start' }),
      onCompositionEnd: () => {
        const held = compose({ type: 'end', at: performance.now() });
        if (held === null) takeInput();
        else place(held);
      },
    },
  };
}
