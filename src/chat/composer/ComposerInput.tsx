import { ArrowUp } from 'lucide-react';
import type { ClipboardEvent, ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { MOBILE_NS } from '@/i18n/i18n';
import './composerInput.css';
import { type ComposerTextOptions, useComposerText } from './useComposerText';

interface ComposerInputProps extends ComposerTextOptions {
  /** also the accessible name */
  placeholder?: string;
  /** one line above everything else */
  notice?: string;
  /** the reply or edit bar */
  above?: ReactNode;
  /** controls before the text, at the end of its field and after it */
  left?: ReactNode;
  inside?: ReactNode;
  right?: ReactNode;
  /** takes the place of the field, which keeps its text */
  instead?: ReactNode;
  onFocus?: () => void;
  onPasteFiles?: (files: File[]) => void;
}

/** The text of the composer, which grows by lines, with the controls beside it. Enter makes a new line. */
export function ComposerInput(props: ComposerInputProps) {
  const { initialDraft, maxChars, notice, above, onFocus, onPasteFiles } = props;
  const { left, inside, right, instead } = props;
  const { t } = useTranslation(MOBILE_NS);
  const { area, hasText, count = 0, send, handlers } = useComposerText(props);
  const placeholder = props.placeholder ?? t('uirChatComposerHint');
  const isOver = count > maxChars;
  const paste = (event: ClipboardEvent) => {
    const files = [...event.clipboardData.files];
    const text = event.clipboardData.getData('text/plain');
    // Text programs add a picture of what was copied, file managers the names of the files.
    const isText = text !== '' && !files.every(({ name }) => text.includes(name));
    if (files.length === 0 || isText) return;
    event.preventDefault();
    onPasteFiles?.(files);
  };
  return (
    <>
      {notice && (
        <p className="vq-cmp__notice" role="status">
          <span className="vq-cut2">{notice}</span>
        </p>
      )}
      {above}
      <div className="vq-cmp__row">
        {left}
        <div className="vq-cmp__box" hidden={Boolean(instead)}>
          <div className="vq-cmp__grow" data-text={initialDraft}>
            <textarea
              ref={area}
              rows={1}
              className="vq-cmp__text"
              data-vq-role="composer-input"
              aria-label={placeholder}
              placeholder={placeholder}
              enterKeyHint="enter"
              dir="auto"
              defaultValue={initialDraft}
              onFocus={onFocus}
              onPaste={paste}
              {...handlers}
            />
          </div>
          {!instead && inside}
        </div>
        {instead}
        {instead && inside}
        {right}
        {hasText && !instead && (
          <button
            type="button"
            className="vq-cmp__send"
            data-vq-role="composer-send"
            aria-label={t('send')}
            disabled={isOver}
            onMouseDown={(event) => event.preventDefault()}
            onClick={send}
          >
            <ArrowUp className="vq-icon" />
          </button>
        )}
      </div>
      {count > 0 && !instead && (
        <p
          className="vq-cmp__counter"
          data-vq-role="composer-counter"
          data-over={isOver || undefined}
          aria-live="polite"
        >
          {t('input.counter', { n: count, max: maxChars })}
        </p>
      )}
    </>
  );
}
