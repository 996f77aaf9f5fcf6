/*
 * Shows the persona templates as cards in two groups, with the one the draft uses marked as
 * chosen. Using, editing or creating a persona follows the same path: a form is handed to the
 * store through openPersonaCard, and then the detail page is pushed. The page loads the templates
 * once a draft exists and passes that draft down, because the cards compare their ID and topics
 * with it and new forms take its business notes. Deleting goes through a confirmation and then the
 * store, and a toast tells how it ended.
 */
import { Check, Plus } from 'lucide-react';
import { useEffect } from 'react';
import { purposeLabelKey } from '@/aiops/aiOverview';
import { tMobile } from '@/i18n/i18n';
import { useCloseWithout } from '@/mobile/shell/frame/useClosePage';
import { pushPage } from '@/mobile/shell/frame/useNavStore';
import { AsyncView } from '@/ui/AsyncView';
import { showConfirm, showToast } from '@/ui/feedback';
import { SkeletonList } from '@/ui/Skeleton';
import { StatusTag } from '@/ui/StatusTag';
import { TopBar } from '@/ui/TopBar';
import { useTexts } from '@/ui/useTexts';
import { deletePersonaTemplate, loadPersonaTemplates, openPersonaCard, useAiReplyStore } from './aiReplyStore';
import {
  cardFormFromTemplate,
  emptyCardForm,
  hasLegacyPersona,
  sortTemplatesForPurpose,
  splitTemplates,
} from './personaCard';
import { type AiReplyDraft, REPLY_DETAIL_PATH, type ReplyPersonaTemplate } from './replyConfig';
import { characterLabelKey, genderLabelKey } from './replyLabels';
import './replyPersonaPage.css';

/**
 * A failed deletion is caught here and turned into a toast, so the card's button can start this
 * with `void` and need not handle the error itself.
 */
async function confirmDelete(templateID: string, isInUse: boolean): Promise<void> {
  // The question is built from one or two sentences joined by a space. The second appears only for
  // the template that the draft uses at that moment.
  const texts = ['uirAiReplyPersonaDeleteBody', ...(isInUse ? ['uirAiReplyPersonaDeleteInUse'] : [])];
  const isConfirmed = await showConfirm({
    title: tMobile('uirAiReplyPersonaDeleteTitle'),
    content: texts.map((key) => tMobile(key)).join(' '),
    okText: tMobile('uirAiReplyPersonaDelete'),
    danger: true,
  });
  if (!isConfirmed) return;
  try {
    await deletePersonaTemplate(templateID);
    showToast(tMobile('uirAiReplyPersonaDeleted'), 'success');
  } catch (error) {
    console.warn('[ai-reply] delete card failed', error);
    showToast(tMobile('uirAiReplyPersonaDeleteFailed'), 'error');
  }
}

function PersonaCard({ template, draft }: { template: ReplyPersonaTemplate; draft: AiReplyDraft }) {
  const t = useTexts();
  // A template may come without topics. The default keeps `topics.length` and `topics.map` below
  // from failing on undefined; it would not cover null.
  const { templateID, owner, name, gender, age, character, core, topics = [] } = template;
  const isChosen = templateID === draft.persona.templateID;
  // Both modes fill the form from the template but take the business notes from the draft, so
  // picking another persona keeps them. Only an edit passes the template's ID along as the one to
  // update; using a template passes an empty string. The form is handed over before the page that
  // works on it is pushed.
  const open = (mode: 'use' | 'edit') => {
    openPersonaCard(
      mode,
      cardFormFromTemplate(template, draft.persona.businessNotes),
      mode === 'edit' ? templateID : '',
    );
    pushPage(REPLY_DETAIL_PATH);
  };
  return (
    <article className="vq-persona" data-selected={isChosen ? 'true' : undefined} data-testid="persona">
      <div className="vq-persona__head">
        <button type="button" className="vq-persona__name vq-cut" aria-pressed={isChosen} onClick={() => open('use')}>
          {name}
        </button>
        {isChosen && <Check className="vq-icon vq-icon--sm" />}
      </div>
      <p className="vq-persona__facts">
        {[t(genderLabelKey(gender)), age, t(characterLabelKey(character))].join(' · ')}
      </p>
      <p className="vq-persona__core vq-cut2">{core}</p>
      {topics.length > 0 && (
        <div className="vq-persona__tags">
          {topics.map((topic) => (
            <StatusTag
              key={topic}
              tone={topic === draft.purpose ? 'brand' : 'neutral'}
              label={t(purposeLabelKey(topic))}
            />
          ))}
        </div>
      )}
      {owner === 'self' && (
        <div className="vq-persona__acts">
          <button type="button" onClick={() => open('edit')}>
            {t('uirAiReplyPersonaEdit')}
          </button>
          <button type="button" data-danger="true" onClick={() => void confirmDelete(templateID, isChosen)}>
            {t('uirAiReplyPersonaDelete')}
          </button>
        </div>
      )}
    </article>
  );
}

/**
 * The built-in group vanishes when it is empty, while the group of own templates stays, since it
 * also holds the card for creating one. That card's text depends on whether there are own
 * templates yet. A draft for which hasLegacyPersona holds gets one more card, marked as selected
 * but without a button, so it can be seen and not opened.
 */
function Personas({ draft }: { draft: AiReplyDraft }) {
  const t = useTexts();
  const items = useAiReplyStore((state) => state.templates.items);
  const { builtin, mine } = splitTemplates(sortTemplatesForPurpose(items, draft.purpose));
  // Only the business notes are carried over from the draft; everything else starts from the empty
  // form. No template ID is passed, as there is no template to update yet.
  const create = () => {
    openPersonaCard('create', emptyCardForm(draft.persona.businessNotes));
    pushPage(REPLY_DETAIL_PATH);
  };
  // The template's ID is the React key, so IDs have to be unique within a group.
  const cards = (templates: ReplyPersonaTemplate[]) =>
    templates.map((template) => <PersonaCard key={template.templateID} template={template} draft={draft} />);
  return (
    <div className="vq-page__pad" data-testid="personas">
      {builtin.length > 0 && (
        <section className="vq-lsec">
          <h2 className="vq-lsec__title">{t('uirAiReplyPersonaGroupBuiltin')}</h2>
          <div className="vq-personas">{cards(builtin)}</div>
        </section>
      )}
      <section className="vq-lsec">
        <h2 className="vq-lsec__title">{t('uirAiReplyPersonaGroupMine')}</h2>
        <div className="vq-personas">
          {cards(mine)}
          <article className="vq-persona vq-persona--new">
            <Plus className="vq-icon" />
            <button type="button" className="vq-persona__name" data-testid="persona-create" onClick={create}>
              {t('uirAiReplyPersonaCreate')}
            </button>
            <p className="vq-persona__facts">
              {t(mine.length === 0 ? 'uirAiReplyPersonaMineEmpty' : 'uirAiReplyPersonaCreateDesc')}
            </p>
          </article>
          {hasLegacyPersona(draft) && (
            <article className="vq-persona" data-selected="true">
              <div className="vq-persona__head">
                <span className="vq-persona__name">{t('uirAiReplyPersonaLegacy')}</span>
                <Check className="vq-icon vq-icon--sm" />
              </div>
              <p className="vq-persona__facts">{t('uirAiReplyPersonaLegacyDesc')}</p>
            </article>
          )}
        </div>
      </section>
    </div>
  );
}

/** Whose manner the AI takes on. */
export default function ReplyPersonaPage() {
  const t = useTexts();
  const { draft, templates } = useAiReplyStore();
  // Reduced to a boolean for the effect below: the draft is a new object after an edit, and
  // depending on it directly would load the templates again each time.
  const hasDraft = draft !== null;
  useCloseWithout(draft);
  useEffect(() => {
    if (hasDraft) void loadPersonaTemplates();
  }, [hasDraft]);
  // Keeps the cards on screen while they are loaded again. With 3 items and status 'loading' the
  // view gets 'data'; with none it gets 'loading' and shows the skeleton.
  const isReloading = templates.status === 'loading' && templates.items.length > 0;
  return (
    <>
      <TopBar back title={t('uirAiReplyPersonaPickTitle')} />
      {draft && (
        <AsyncView
          fill
          slot="personas"
          status={isReloading ? 'data' : templates.status}
          skeleton={<SkeletonList variant="contact" count={5} card />}
          errorTitleKey="uirAdminLoadFailed"
          onRetry={() => void loadPersonaTemplates()}
        >
          <main className="vq-scroll">
            <Personas draft={draft} />
          </main>
        </AsyncView>
      )}
    </>
  );
}
