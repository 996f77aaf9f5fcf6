import { useState } from 'react';
import { countGraphemes } from '@/format/graphemes';
import { useClosePage } from '@/mobile/shell/frame/useClosePage';
import { useReloadHold } from '@/store/reloadHold';
import { TextField } from '@/ui/TextField';
import { TopBar } from '@/ui/TopBar';
import { useTexts } from '@/ui/useTexts';
import './aiTextEditPage.css';
import { useDigitsOnly } from './useDigitsOnly';

const ROWS_MAX = 8;

export interface AiTextEditSpec {
  title: string;
  initial: string;
  placeholder?: string;
  /** in graphemes */
  maxLength: number;
  multiline?: boolean;
  digitsOnly?: boolean;
  /** of the trimmed text; null: fine, "": not fine without a message, else the message */
  validate?: (text: string) => string | null;
  /** the line that says how long the text is */
  counter?: (count: number) => string;
  hint?: string;
  /** receives the trimmed text; the page closes at once */
  onConfirm: (text: string) => void;
}

/** Changes one text. */
export function AiTextEditPage({ spec }: { spec: AiTextEditSpec }) {
  const { title, initial, placeholder, maxLength, multiline, digitsOnly, validate, counter, hint, onConfirm } = spec;
  const t = useTexts();
  const closePage = useClosePage();
  const [value, setValue] = useState(initial);
  const field = useDigitsOnly(digitsOnly === true, setValue);
  const error = validate?.(value.trim()) ?? null;
  useReloadHold(value !== initial);
  const confirm = () => {
    if (error !== null) return;
    onConfirm(value.trim());
    closePage();
  };
  return (
    <>
      <TopBar back title={title} action={{ label: t('determine'), disabled: error !== null, onClick: confirm }} />
      <main className="vq-scroll">
        <div className="vq-page__pad vq-aitext" data-testid="ai-text-edit">
          <TextField
            ref={field.ref}
            ariaLabel={title}
            kind={digitsOnly ? 'number' : 'text'}
            defaultValue={initial}
            placeholder={placeholder}
            maxLength={maxLength}
            unit="grapheme"
            counter={false}
            multiline={multiline}
            maxRows={ROWS_MAX}
            autoFocus
            error={Boolean(error)}
            enterKeyHint={multiline ? undefined : 'done'}
            onChange={field.onChange}
            onSubmit={multiline ? undefined : confirm}
          />
          <div className="vq-aitext__foot">
            {error ? (
              <p role="alert" data-tone="danger">
                {error}
              </p>
            ) : (
              <p>{hint}</p>
            )}
            {counter && <p className="vq-num">{counter(countGraphemes(value))}</p>}
          </div>
        </div>
      </main>
    </>
  );
}
