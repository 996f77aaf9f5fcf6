import { type KeyboardEvent, type Ref, useEffect, useImperativeHandle, useRef, useState } from 'react';
import { useLatest } from '@/base/useLatest';
import { type CompositionEvent, createCompositionState, enterSubmits, reduceComposition } from './composition';

type TextControl = HTMLInputElement | HTMLTextAreaElement;

export interface TextControlHandle {
  focus: () => void;
  getValue: () => string;
  setValue: (text: string) => void;
}

interface TextControlOptions {
  ref?: Ref<TextControlHandle>;
  defaultValue: string;
  /** what the control may hold of a text; never asked while an input method is composing */
  fit: (text: string) => string;
  /** what the text in the control stands for, if not for itself */
  read?: (text: string) => string;
  autoFocus?: boolean;
  onChange?: (text: string) => void;
  onSubmit?: (text: string) => void;
}

/** Puts a text into a control and leaves the caret where the user had it. */
export function writeControl(control: TextControl, text: string, caret = control.selectionStart) {
  if (control.value === text) return;
  control.value = text;
  if (caret !== null && document.activeElement === control) control.setSelectionRange(caret, caret);
}

/**
 * Says where the user goes on. On iPhones before 2025 a field that can be seen would take the focus with the caret, and
 * open the keyboard.
 */
export function placeCaret(control: TextControl, caret = control.value.length): void {
  if (document.activeElement !== control) control.style.visibility = 'hidden';
  control.setSelectionRange(caret, caret);
  control.style.visibility = '';
}

/** The input discipline of the text fields: the control keeps its text, and nothing disturbs an input method. */
export function useTextControl<T extends TextControl>(options: TextControlOptions) {
  const control = useRef<T>(null);
  const composition = useRef(createCompositionState());
  const [text, setText] = useState(options.defaultValue);
  const latest = useLatest(options);
  const read = (value: string) => latest.current.read?.(value) ?? value;

  const takeInput = () => {
    const element = control.current;
    if (!element) return;
    if (!composition.current.composing) writeControl(element, latest.current.fit(element.value));
    setText(element.value);
    latest.current.onChange?.(read(element.value));
  };

  /** True when the event released a text for the control. */
  const compose = (event: CompositionEvent) => {
    const { state, write } = reduceComposition(composition.current, event);
    composition.current = state;
    if (write === null || !control.current) return false;
    writeControl(control.current, write, write.length);
    return true;
  };

  const setValue = (value: string) => {
    if (compose({ type: 'write', value })) takeInput();
  };

  useImperativeHandle(options.ref, () => ({
    focus: () => control.current?.focus(),
    getValue: () => read(control.current?.value ?? ''),
    setValue,
  }));

  const focusAtMount = useRef(options.autoFocus);
  useEffect(() => {
    const element = control.current;
    // browsers put the caret in front of the text that a text area opens with
    if (element instanceof HTMLTextAreaElement) placeCaret(element);
    if (focusAtMount.current) element?.focus({ preventScroll: true });
    return () => {
      composition.current = createCompositionState();
    };
  }, []);

  return {
    control,
    text,
    setValue,
    /** for the input or text area */
    handlers: {
      onInput: takeInput,
      onCompositionStart: () => void compose({ type: 'start' }),
      onCompositionEnd: () => {
        compose({ type: 'end', at: performance.now() });
        takeInput();
      },
    },
    /** for single lines */
    submitOnEnter: (event: KeyboardEvent<T>) => {
      const { onSubmit } = latest.current;
      if (!onSubmit || !enterSubmits(event.nativeEvent, composition.current, performance.now())) return;
      event.preventDefault();
      onSubmit(read(event.currentTarget.value));
    },
  };
}
