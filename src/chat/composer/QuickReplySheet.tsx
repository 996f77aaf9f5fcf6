/*
 * Opens a sheet that lists the user's prepared texts and hands the tapped one to the caller.
 * Replies are added, rewritten and deleted in the same sheet: `useQuickReplies` holds the list,
 * while `draft` holds the one text being written and decides which button stands at the bottom. As
 * a reply is known by its index alone, a deletion must also correct the index in the draft.
 */
import { Pencil, Trash2 } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { MOBILE_NS, tMobile } from '@/i18n/i18n';
import { useSelfUserID } from '@/store/useUserStore';
import { Button } from '@/ui/Button';
import { showFormSheet } from '@/ui/feedback';
import { IconButton } from '@/ui/IconButton';
import { TextField } from '@/ui/TextField';
import './quickReplySheet.css';
import { useQuickReplies } from './quickReplies';

/** What is being written: a new reply, or the one at the index. */
interface Draft {
  /**
   * Missing for a new reply. 0 is a valid index, so compare with undefined and do not test for
   * truth.
   */
  index?: number;
  /**
   * Follows every change in the field. The count beside it goes by code points, so '😀' counts 1
   * where `length` gives 2.
   */
  text: string;
}

function QuickReplySheet({ onPick }: { onPick: (text: string) => void }) {
  const { t } = useTranslation(MOBILE_NS);
  const userID = useSelfUserID();
  const { replies, save, remove } = useQuickReplies(userID);
  // The field is uncontrolled and keyed by the draft's index, so editing another reply mounts a
  // new field with that reply's text.
  const [draft, setDraft] = useState<Draft>();
  const finish = () => {
    if (draft) save(draft.text, draft.index);
    setDraft(undefined);
  };
  /** The replies below it move up, the one that is being written among them. */
  const removeAt = (index: number) => {
    remove(index);
    // With the draft at 3, removing 1 moves it to 2, removing 3 drops it and removing 5 leaves it
    // alone. Otherwise `finish` would save to the place of another reply.
    if (draft?.index === undefined || draft.index < index) return;
    setDraft(draft.index === index ? undefined : { ...draft, index: draft.index - 1 });
  };
  return (
    <div className="vq-qr" data-vq-role="quick-reply-sheet">
      {replies.length === 0 && !draft && <p className="vq-qr__none">{t('noTemplates')}</p>}
      <div className="vq-qr__list">
        {replies.map((text, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a reply is its place, and two may be alike
          <div key={index} className="vq-qr__row" data-selected={draft?.index === index || undefined}>
            <button type="button" className="vq-qr__text" data-vq-role="quick-reply-item" onClick={() => onPick(text)}>
              <span className="vq-cut2">{text}</span>
            </button>
            <IconButton label={t('uirChatQuickReplyEdit')} onClick={() => setDraft({ index, text })}>
              <Pencil className="vq-icon" />
            </IconButton>
            <IconButton label={t('msgMenu.delete')} onClick={() => removeAt(index)}>
              <Trash2 className="vq-icon" />
            </IconButton>
          </div>
        ))}
      </div>
      {draft && (
        <div className="vq-qr__field">
          <TextField
            key={draft.index ?? 'new'}
            multiline
            maxRows={3}
            autoFocus
            ariaLabel={t(draft.index === undefined ? 'uirChatQuickReplyNew' : 'uirChatQuickReplyEdit')}
            placeholder={t(draft.index === undefined ? 'uirChatQuickReplyNew' : 'uirChatQuickReplyEdit')}
            defaultValue={draft.text}
            onChange={(text) => setDraft({ ...draft, text })}
          />
          <span className="vq-qr__count vq-num" aria-hidden="true">
            {[...draft.text].length}
          </span>
        </div>
      )}
      {draft ? (
        <Button size="lg" block onClick={finish}>
          {t('determine')}
        </Button>
      ) : (
        <Button size="lg" block variant="secondary" onClick={() => setDraft({ text: '' })}>
          {t('uirChatQuickReplyNew')}
        </Button>
      )}
    </div>
  );
}

/** Lets an operator choose a prepared text; `onPick` is not called when the sheet is closed without a choice. */
export function pickQuickReply(onPick: (text: string) => void): void {
  // `sheet` is read only on a later tap, when it has been assigned. It is closed before `onPick`
  // runs, so the caller may open something else.
  const sheet = showFormSheet({
    title: tMobile('quickReply'),
    content: (
      <QuickReplySheet
        onPick={(text) => {
          sheet.close();
          onPick(text);
        }}
      />
    ),
  });
}
