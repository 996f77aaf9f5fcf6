/*
 * Lets the operator pick what the AI's replies are for. A tap writes the purpose into the shared
 * draft and closes the page, so there is no separate confirm step. A purpose that is not among the
 * options is shown as 'auto', yet it stays in the draft until something is picked.
 */
import { purposeLabelKey } from '@/aiops/aiOverview';
import { useClosePage, useCloseWithout } from '@/mobile/shell/frame/useClosePage';
import { ListSection } from '@/ui/ListSection';
import { RadioGroup } from '@/ui/RadioGroup';
import { TopBar } from '@/ui/TopBar';
import { useTexts } from '@/ui/useTexts';
import { updateDraft, useAiReplyStore } from './aiReplyStore';
import { AI_REPLY_PURPOSES } from './replyConfig';
import { descriptionKeyOf } from './replyLabels';

/** What the AI's answers are meant to do. */
export default function ReplyPurposePage() {
  const t = useTexts();
  // While the draft is null only the top bar is drawn, since the options need its current purpose.
  const draft = useAiReplyStore((state) => state.draft);
  const closePage = useClosePage();
  useCloseWithout(draft);
  return (
    <>
      <TopBar back title={t('uirAdminAiPurpose')} />
      {draft && (
        <main className="vq-scroll">
          <div className="vq-page__pad">
            <ListSection inset="text">
              <RadioGroup
                ariaLabel={t('uirAdminAiPurpose')}
                value={AI_REPLY_PURPOSES.find((purpose) => purpose === draft.purpose) ?? 'auto'}
                options={AI_REPLY_PURPOSES.map((purpose) => ({
                  value: purpose,
                  label: t(purposeLabelKey(purpose)),
                  subtitle: t(descriptionKeyOf(purposeLabelKey(purpose))),
                  tag: purpose === 'auto' ? t('uirAdminAiRecommended') : undefined,
                }))}
                onChange={(purpose) => {
                  // Spreads the draft as it is at that moment, so the other fields survive the
                  // change.
                  updateDraft((current) => ({ ...current, purpose }));
                  closePage();
                }}
              />
            </ListSection>
          </div>
        </main>
      )}
    </>
  );
}
