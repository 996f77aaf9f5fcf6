import { useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { MOBILE_NS } from '@/i18n/i18n';
import { useClosePage } from '@/mobile/shell/frame/useClosePage';
import { NAME_ERROR_KEYS } from '@/store/groupErrors';
import { useReloadHold } from '@/store/reloadHold';
import { Spinner } from '@/ui/Spinner';
import { TextField, type TextFieldHandle } from '@/ui/TextField';
import { TopBar } from '@/ui/TopBar';
import { useExclusive } from '@/ui/useExclusive';
import { showRelationFailure } from './relationFailure';
import './singleFieldEditPage.css';

interface SingleFieldEditPageProps {
  title: string;
  initial: string;
  /** in graphemes */
  maxLength: number;
  /** receives the trimmed text; the page closes when it is saved */
  onSave: (text: string) => Promise<void>;
}

/** The body of a page that changes one short text. */
export function SingleFieldEditPage({ title, initial, maxLength, onSave }: SingleFieldEditPageProps) {
  const { t } = useTranslation(MOBILE_NS);
  const field = useRef<TextFieldHandle>(null);
  const { busy, run } = useExclusive();
  const [isChanged, setIsChanged] = useState(false);
  const closePage = useClosePage();
  useReloadHold(isChanged);

  const save = () =>
    void run(async () => {
      try {
        await onSave((field.current?.getValue() ?? initial).trim());
        closePage();
      } catch (error) {
        showRelationFailure('saving a name', error, { fallback: 'saveFailed', overrides: NAME_ERROR_KEYS });
      }
    });

  return (
    <>
      <TopBar back title={title} action={{ label: t('save'), onClick: save, loading: busy }} />
      <main className="vq-scroll">
        <div className="vq-page__pad">
          <TextField
            ref={field}
            ariaLabel={title}
            defaultValue={initial}
            maxLength={maxLength}
            unit="grapheme"
            counter={false}
            clearable
            autoFocus
            enterKeyHint="done"
            onChange={(text) => setIsChanged(text !== initial)}
            onSubmit={save}
          />
        </div>
      </main>
      {busy && (
        <div
          className="vq-savemask"
          role="status"
          aria-busy="true"
          aria-label={t('ui.loading')}
          data-testid="saving-mask"
        >
          <Spinner />
        </div>
      )}
    </>
  );
}
