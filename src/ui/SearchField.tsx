/*
 * A search input that keeps its own text and reports it trimmed by pauses, by Enter or by
 * clearing. The DOM element holds the text, and React state knows only whether there is any, which
 * decides about the clear button. Writes from code go through `compose`, so they can wait while an
 * input method is composing. Typed text goes to the debounced query, which is made after mount and
 * calls the newest props through `latest`.
 */
import { CircleX, Search } from 'lucide-react';
import { type Ref, useEffect, useImperativeHandle, useRef, useState } from 'react';
import { useLatest } from '@/base/useLatest';
import './field.css';
import { type CompositionEvent, createCompositionState, isPlainEnter, reduceComposition } from './composition';
import { createDebouncedQuery, type DebouncedQuery } from './debouncedQuery';
import { IconButton } from './IconButton';
import { type Markers, markersOf } from './markers';
import { Spinner } from './Spinner';
import type { TextFieldHandle } from './TextField';
import { useTexts } from './useTexts';

interface SearchFieldProps extends Markers {
  ref?: Ref<TextFieldHandle>;
  /** read at mount only */
  value?: string;
  placeholder?: string;
  autoFocus?: boolean;
  /** a spinner in place of the search icon */
  busy?: boolean;
  disabled?: boolean;
  debounceMs?: number;
  /** the trimmed text after a pause in typing, at once when it becomes empty */
  onQuery?: (text: string) => void;
  /** Enter, with the trimmed text */
  onSubmit?: (text: string) => void;
  onClear?: () => void;
  onFocus?: () => void;
  onBlur?: () => void;
  ariaLabel?: string;
}

/**
 * Pause in milliseconds when the caller sets no `debounceMs`.
 */
const SEARCH_DEBOUNCE_MS = 300;

/** A field that takes the focus by itself leaves it with somebody who is typing, unless in a sheet that goes away. */
function mayTakeFocus(input: HTMLInputElement): boolean {
  const { activeElement } = document;
  if (activeElement === input) return false;
  // True when nothing or a non-text element has the focus. An input in use elsewhere blocks it,
  // except one inside a sheet.
  return !activeElement?.matches('input, textarea') || activeElement.closest('[data-vq-role="sheet"]') !== null;
}

export function SearchField(props: SearchFieldProps) {
  const { ref, value = '', placeholder, busy, disabled, ariaLabel, onFocus, onBlur } = props;
  const t = useTexts();
  const input = useRef<HTMLInputElement>(null);
  const composition = useRef(createCompositionState());
  const [hasText, setHasText] = useState(value !== '');
  const latest = useLatest(props);
  const query = useRef<DebouncedQuery | null>(null);
  // Made once per mount. Starting from the element's own value takes in text entered before the
  // effect ran, and reading `latest` in the callbacks means new props need no new query.
  useEffect(() => {
    query.current = createDebouncedQuery({
      initial: input.current?.value ?? '',
      getDelay: () => latest.current.debounceMs ?? SEARCH_DEBOUNCE_MS,
      onQuery: (text) => latest.current.onQuery?.(text),
      getSubmit: () => latest.current.onSubmit,
    });
    return () => query.current?.dispose();
  }, []);

  // Holds the value of the first render; a later change of `autoFocus` does nothing.
  const focusAtMount = useRef(props.autoFocus);
  useEffect(() => {
    if (!focusAtMount.current) return;
    // By the next frame other focus changes of this update have happened, so `mayTakeFocus` judges
    // the settled state. Unmounting before that cancels it.
    const frame = requestAnimationFrame(() => {
      if (input.current && mayTakeFocus(input.current)) input.current.focus({ preventScroll: true });
    });
    return () => cancelAnimationFrame(frame);
  }, []);

  /** The text that the event released for the field, if any. */
  const compose = (event: CompositionEvent) => {
    const { state, write } = reduceComposition(composition.current, event);
    composition.current = state;
    // Null means there is nothing to write now, while '' is a real write that empties the field,
    // so the test must not be for a falsy value.
    if (write !== null && input.current) {
      // Setting the value from code fires no input event, so `hasText` has to be updated here too.
      input.current.value = write;
      setHasText(write !== '');
    }
    return write;
  };
  // Clears the query before telling the caller.
  const reportClear = () => {
    query.current?.clear();
    latest.current.onClear?.();
  };

  useImperativeHandle(ref, () => ({
    focus: () => input.current?.focus(),
    getValue: () => input.current?.value ?? '',
    setValue: (text) => {
      // A write that is held back does not reach the query yet. Writing '' this way counts as
      // input and does not call `onClear`.
      const written = compose({ type: 'write', value: text });
      if (written !== null) query.current?.input(written);
    },
  }));

  return (
    <label className="vq-sfield" data-focus-ring="container">
      {busy ? <Spinner size="sm" /> : <Search className="vq-icon" />}
      <input
        ref={input}
        className="vq-sfield__input"
        type="search"
        defaultValue={value}
        placeholder={placeholder}
        disabled={disabled}
        aria-label={ariaLabel ?? placeholder}
        aria-busy={busy}
        enterKeyHint="search"
        inputMode="search"
        autoComplete="off"
        autoCorrect="off"
        autoCapitalize="none"
        spellCheck={false}
        onInput={(event) => {
          setHasText(event.currentTarget.value !== '');
          query.current?.input(event.currentTarget.value);
        }}
        onCompositionStart={() => {
          compose({ type: 'start' });
          query.current?.compositionStart();
        }}
        onCompositionEnd={(event) => {
          // `compose` must run first, as it may put a waiting text into the input, and the lines
          // below read the value after that. A released '' is a clear that had to wait, so it is
          // reported only now.
          if (compose({ type: 'end', at: performance.now() }) === '') reportClear();
          setHasText(event.currentTarget.value !== '');
          query.current?.compositionEnd(event.currentTarget.value);
        }}
        onKeyDown={(event) => {
          if (!isPlainEnter(event.nativeEvent, composition.current)) return;
          event.preventDefault();
          // Hands over the text as it is at this moment, without waiting for the pause.
          query.current?.submit(event.currentTarget.value);
        }}
        onFocus={onFocus}
        onBlur={onBlur}
        {...markersOf(props)}
      />
      {hasText && !disabled && (
        <IconButton
          label={t('input.clear')}
          keepsFocus
          onClick={() => {
            // Null means the clear could not be written yet; nothing is reported here, and the end
            // of the composition does it.
            if (compose({ type: 'write', value: '' }) !== null) reportClear();
          }}
        >
          <CircleX className="vq-icon" />
        </IconButton>
      )}
    </label>
  );
}
