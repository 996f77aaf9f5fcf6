import { useUnsaved } from '@/components/useUnsaved';
import { countGraphemes } from '@/format/graphemes';
import { useClosePage } from '@/mobile/shell/frame/useClosePage';
import { TextField } from '@/ui/TextField';
import { TopBar } from '@/ui/TopBar';
import { useTextEdit } from '@/ui/useTextEdit';
import { useTexts } from '@/ui/useTexts';
import './aiTextEditPage.css';

import { onlyDigits } from './onlyDigits';

const ROWS_MAX = 8;

export interface AiTextEditSpec {
  title: string;
  /** as it is now */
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
  /** receives the trimmed text when it was changed; the page closes at once */
  onConfirm: (text: string) => void;
}

/** Changes one text. */
export function AiTextEditPage({ spec }: { spec: AiTextEditSpec }) {
  const { title, initial, placeholder, maxLength, multiline, digitsOnly, validate, counter, hint, onConfirm } = spec;
  const t = useTexts();
  const closePage = useClosePage();
  const edit = useTextEdit(initial);
  const { ref, defaultValue, onChange } = edit.field;
  useUnsaved(edit.isChanged && multiline === true);
  const error = validate?.(edit.text.trim()) ?? null;
  const confirm = async () => {
    if (error !== null || !(await edit.mayReplace())) return;
    if (edit.isChanged) onConfirm(edit.text.trim());
    closePage();
  };
  return (
    <>
      <TopBar
        back
        title={title}
        action={{ label: t('determine'), disabled: error !== null, onClick: () => void confirm() }}
      />
      <main className="vq-scroll">
        <div className="vq-page__pad vq-aitext" data-testid="ai-text-edit">
          <TextField
            ref={ref}
            ariaLabel={title}
            kind={digitsOnly ? 'number' : 'text'}
            defaultValue={defaultValue}
            placeholder={placeholder}
            maxLength={maxLength}
            unit="grapheme"
            counter={false}
            multiline={multiline}
            maxRows={ROWS_MAX}
            autoFocus
            error={Boolean(error)}
            enterKeyHint={multiline ? undefined : 'done'}
            onChange={digitsOnly ? onlyDigits(ref, onChange) : onChange}
            onSubmit={multiline ? undefined : () => void confirm()}
          />
          <div className="vq-aitext__foot">
            {error ? (
              <p role="alert" data-tone="danger">
                {error}
              </p>
            ) : (
              <p>{hint}</p>
            )}
            {counter && <p className="vq-num">{counter(countGraphemes(edit.text))}</p>}
          </div>
        </div>
      </main>
    </>
  );
}
