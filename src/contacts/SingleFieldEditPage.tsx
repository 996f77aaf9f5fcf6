/*
 * Gives pages that edit one short text their common form: a top bar with a save action, a single
 * field, and a mask while the save runs. The caller supplies the saved text and an onSave that
 * rejects on failure; useTextEdit holds the draft and knows whether it differs. The button and the
 * keyboard both lead to save(), which closes the page after onSave resolves and otherwise shows
 * the error with the draft kept.
 */
import { useTranslation } from 'react-i18next';
import { MOBILE_NS } from '@/i18n/i18n';
import { useClosePage } from '@/mobile/shell/frame/useClosePage';
import { NAME_ERROR_KEYS } from '@/store/groupErrors';
import { Spinner } from '@/ui/Spinner';
import { TextField } from '@/ui/TextField';
import { TopBar } from '@/ui/TopBar';
import { useExclusive } from '@/ui/useExclusive';
import { useTextEdit } from '@/ui/useTextEdit';
import { showRelationFailure } from './relationFailure';
import './singleFieldEditPage.css';

interface SingleFieldEditPageProps {
  title: string;
  /** as it is now: another device may change it */
  saved: string;
  /** in graphemes */
  maxLength: number;
  /** receives the trimmed text; the page closes when it is saved */
  onSave: (text: string) => Promise<void>;
}

/** The body of a page that changes one short text. */
export function SingleFieldEditPage({ title, saved, maxLength, onSave }: SingleFieldEditPageProps) {
  const { t } = useTranslation(MOBILE_NS);
  const edit = useTextEdit(saved);
  const { busy, run } = useExclusive();
  const closePage = useClosePage();

  const save = async () => {
    // The button is disabled without a change, but the field's onSubmit is not, so this case has
    // to be handled here.
    if (!edit.isChanged) {
      // by the keyboard's "done"
      closePage();
      return;
    }
    // When the answer is no, nothing is saved and the page stays open. The question is asked
    // before run, so the mask does not cover the page while it is pending.
    if (!(await edit.mayReplace())) return;
    await run(async () => {
      try {
        await onSave(edit.text.trim());
        closePage();
      } catch (error) {
        // Errors are caught inside run, so save() does not reject for them and its callers can
        // discard the promise.
        showRelationFailure('saving a name', error, { fallback: 'saveFailed', overrides: NAME_ERROR_KEYS });
      }
    });
  };

  return (
    <>
      <TopBar
        back
        title={title}
        action={{ label: t('save'), onClick: () => void save(), loading: busy, disabled: !edit.isChanged }}
      />
      <main className="vq-scroll">
        <div className="vq-page__pad">
          <TextField
            {...edit.field}
            ariaLabel={title}
            maxLength={maxLength}
            unit="grapheme"
            counter={false}
            clearable
            autoFocus
            enterKeyHint="done"
            onSubmit={() => void save()}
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
