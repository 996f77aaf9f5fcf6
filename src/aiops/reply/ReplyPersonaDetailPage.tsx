/*
 * Shows one persona card with all its fields and ends in a single button. The card lives in the
 * store: rows open field pages or pickers, sliders and checks write through updateCardForm, and
 * each change redraws the sections. In 'use' mode the button copies the form straight into the
 * draft; in the template modes it first saves the card and then applies what the save returned.
 * Either way the card is closed at the end, and the draft itself is still to be saved elsewhere.
 */
import { Fragment, useState } from 'react';
import { purposeLabelKey } from '@/aiops/aiOverview';
import { useUnsaved } from '@/components/useUnsaved';
import { tMobile } from '@/i18n/i18n';
import { useBarColors } from '@/mobile/shell/frame/barColors';
import { useClosePage, useCloseWithout } from '@/mobile/shell/frame/useClosePage';
import { pushPage } from '@/mobile/shell/frame/useNavStore';
import { groupErrorKey } from '@/store/groupErrors';
import { BottomBar } from '@/ui/BottomBar';
import { Button } from '@/ui/Button';
import { CheckRow } from '@/ui/CheckRow';
import { EntryRow } from '@/ui/EntryRow';
import { showToast } from '@/ui/feedback';
import { ListSection } from '@/ui/ListSection';
import { showPicker } from '@/ui/showPicker';
import { TopBar } from '@/ui/TopBar';
import { useTexts } from '@/ui/useTexts';
import { closePersonaCard, savePersonaCard, updateCardForm, updateDraft, useAiReplyStore } from './aiReplyStore';
import {
  addExamplePair,
  applyCardToDraft,
  cardValidationError,
  removeExamplePair,
  togglePersonaTopic,
} from './personaCard';
import {
  AI_REPLY_LIMITS,
  PERSONA_TOPICS,
  PERSONA_TRAIT_SLIDERS,
  REPLY_CARD_LANGUAGE_PATH,
  REPLY_PERSONA_PATH,
  type ReplyPersona,
  replyFieldPath,
} from './replyConfig';
import { characterLabelKey, genderLabelKey, languageSummaryText, relationStageLabelKey } from './replyLabels';
import './replyPages.css';
import './replyPersonaPage.css';
import { TraitSlider } from './TraitSlider';

const BARS = { top: '--vrel-surface-bar', bottom: '--vrel-surface-composer' } as const;

interface FormProps {
  form: ReplyPersona;
}

/**
 * Returns a handler, so edit('name') can stand in the markup without opening a page during the
 * render.
 */
const edit = (field: string) => () => pushPage(replyFieldPath(field));

type ChoiceField = 'gender' | 'character' | 'relationshipStage';

/**
 * Works in two steps: the first call, made once when the module loads, fixes field and options;
 * the second opens the picker with the current value. The texts are looked up in the second step,
 * so they are those of the language in use at that time.
 */
function pick(field: ChoiceField, title: string, values: readonly string[], labelKeyOf: (value: string) => string) {
  return (chosen: string) =>
    showPicker({
      title: tMobile(title),
      options: values.map((value) => ({ value, label: tMobile(labelKeyOf(value)) })),
      chosen,
      // Writes under the name of the field given above, so the values listed for a picker must be
      // ones that this field of ReplyPersona accepts.
      onPick: (value) => updateCardForm((form) => ({ ...form, [field]: value })),
    });
}

const pickGender = pick('gender', 'uirAdminAiGender', ['female', 'male'], genderLabelKey);
const pickCharacter = pick('character', 'uirAdminAiCharacter', ['gentle', 'lively', 'cool', 'cute'], characterLabelKey);
const pickStage = pick(
  'relationshipStage',
  'uirAiReplyPersonaStage',
  ['stranger', 'acquaintance', 'close'],
  relationStageLabelKey,
);

/** A long text: whether it is written. */
function LongTextRow({ label, field, text }: { label: string; field: string; text: string }) {
  // Shows only "filled" or "empty", never the text. Blanks are trimmed first, so a text of three
  // spaces counts as empty.
  const t = useTexts();
  return (
    <EntryRow
      label={t(label)}
      value={t(text.trim() ? 'uirAdminAiStoryFilled' : 'uirAdminAiStoryEmpty')}
      onClick={edit(field)}
      testId={`persona-${field}`}
    />
  );
}

function Basics({ form }: FormProps) {
  // A blank name falls back to the "unset" text. The languages open a page that edits this card,
  // not the one that edits the draft.
  const t = useTexts();
  return (
    <ListSection title={t('uirAiReplyPersonaBasicGroup')} inset="text">
      <EntryRow
        label={t('uirAdminAiName')}
        value={form.name.trim() || t('uirAdminAiUnset')}
        onClick={edit('name')}
        testId="persona-name"
      />
      <EntryRow label={t('uirAdminAiAge')} value={String(form.age)} onClick={edit('age')} />
      <EntryRow
        label={t('uirAdminAiGender')}
        value={t(genderLabelKey(form.gender))}
        onClick={() => pickGender(form.gender)}
      />
      <EntryRow
        label={t('uirAdminAiCharacter')}
        value={t(characterLabelKey(form.character))}
        onClick={() => pickCharacter(form.character)}
      />
      <EntryRow
        label={t('uirAiReplyLanguage')}
        value={languageSummaryText(t, form.languageAbility)}
        wholeValue
        onClick={() => pushPage(REPLY_CARD_LANGUAGE_PATH)}
      />
    </ListSection>
  );
}

function CharacterAndVoice({ form }: FormProps) {
  // The catchphrase is short enough to be shown itself, unlike the long texts around it, which
  // only say whether they are written.
  const t = useTexts();
  return (
    <>
      <ListSection title={t('uirAiReplyPersonaCoreGroup')} inset="text" note={t('uirAiReplyPersonaCoreHint')}>
        <LongTextRow label="uirAiReplyPersonaCore" field="core" text={form.core} />
        <LongTextRow label="uirAiReplyPersonaMotivations" field="motivations" text={form.motivations} />
        <LongTextRow label="uirAiReplyPersonaFlaws" field="flaws" text={form.flaws} />
      </ListSection>
      <ListSection title={t('uirAiReplyPersonaVoiceGroup')} inset="text">
        <LongTextRow label="uirAiReplyPersonaDialogueStyle" field="dialogueStyle" text={form.dialogueStyle} />
        <EntryRow
          label={t('uirAiReplyPersonaCatchphrase')}
          value={form.catchphrase.trim() || t('uirAdminAiStoryEmpty')}
          onClick={edit('catchphrase')}
        />
      </ListSection>
    </>
  );
}

function Traits({ form }: FormProps) {
  // The spread on two levels matters: without the inner one, moving a single slider would drop the
  // values of the other traits.
  const t = useTexts();
  return (
    <ListSection title={t('uirAiReplyPersonaSlidersGroup')} inset="none">
      <div className="vq-traits">
        {PERSONA_TRAIT_SLIDERS.map(({ trait, label, low, high }) => (
          <TraitSlider
            key={trait}
            label={t(label)}
            lowText={t(low)}
            highText={t(high)}
            value={form.traits[trait]}
            onChange={(value) =>
              updateCardForm((current) => ({ ...current, traits: { ...current.traits, [trait]: value } }))
            }
          />
        ))}
      </div>
    </ListSection>
  );
}

function Background({ form }: FormProps) {
  // The two long texts open the field page, where the name passed as field must be one of its
  // known keys; the stage is a choice from a picker.
  const t = useTexts();
  return (
    <ListSection
      title={t('uirAiReplyPersonaBackgroundGroup')}
      inset="text"
      note={t('uirAiReplyPersonaKnowledgeBoundaryHint')}
    >
      <LongTextRow label="uirAdminAiStory" field="backstory" text={form.backstory} />
      <LongTextRow label="uirAiReplyPersonaKnowledgeBoundary" field="knowledgeBoundary" text={form.knowledgeBoundary} />
      <EntryRow
        label={t('uirAiReplyPersonaStage')}
        value={t(relationStageLabelKey(form.relationshipStage))}
        onClick={() => pickStage(form.relationshipStage)}
      />
    </ListSection>
  );
}

/** What only a template has. */
function TemplateSections({ form }: FormProps) {
  // The place of a pair is part of its route: the answer of the second pair is edited as "exa.1".
  // When the first pair is removed the second moves up, and the next render gives it "exa.0". The
  // row for adding a pair disappears as soon as the list has reached maxExamples.
  const t = useTexts();
  const { topics, exampleDialogue } = form;
  // Only for display: a blank side shows the "unset" text while the form keeps what was typed.
  const said = (text: string) => text.trim() || t('uirAdminAiUnset');
  return (
    <>
      <ListSection title={t('uirAiReplyPersonaTopicsGroup')} inset="text" note={t('uirAiReplyPersonaTopicsHint')}>
        {PERSONA_TOPICS.map((topic) => (
          <CheckRow
            key={topic}
            label={t(purposeLabelKey(topic))}
            checked={topics.includes(topic)}
            onChange={() => updateCardForm((current) => togglePersonaTopic(current, topic))}
          />
        ))}
      </ListSection>
      <ListSection title={t('uirAiReplyPersonaExampleGroup')} inset="text" note={t('uirAiReplyPersonaExampleEditHint')}>
        {exampleDialogue.map(({ user, ai }, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a pair is its place
          <Fragment key={index}>
            <EntryRow label={t('uirAiReplyPersonaExampleUser')} value={said(user)} onClick={edit(`exu.${index}`)} />
            <EntryRow label={t('uirAiReplyPersonaExampleAi')} value={said(ai)} onClick={edit(`exa.${index}`)} />
            <button
              type="button"
              className="vq-lang__off"
              onClick={() => updateCardForm((current) => removeExamplePair(current, index))}
            >
              {t('uirAiReplyPersonaExampleRemove')}
            </button>
          </Fragment>
        ))}
        {exampleDialogue.length < AI_REPLY_LIMITS.maxExamples && (
          <EntryRow
            label={t('uirAiReplyPersonaExampleAdd')}
            action
            chevron={false}
            onClick={() => updateCardForm(addExamplePair)}
          />
        )}
      </ListSection>
    </>
  );
}

/** What matters to whoever is about to use the persona. */
function UseSections({ form }: FormProps) {
  // The examples are a sample to read, not to edit, and stop at two: a card with five pairs shows
  // the first two, and one without pairs leaves the section out.
  const t = useTexts();
  return (
    <>
      <ListSection title={t('uirAiReplyBusinessNotes')} inset="text" note={t('uirAiReplyBusinessNotesHint')}>
        <LongTextRow label="uirAiReplyBusinessNotes" field="businessNotes" text={form.businessNotes} />
      </ListSection>
      {form.exampleDialogue.length > 0 && (
        <section className="vq-lsec">
          <h2 className="vq-lsec__title">{t('uirAiReplyPersonaExampleGroup')}</h2>
          <div className="vq-sample">
            {form.exampleDialogue.slice(0, 2).map(({ user, ai }) => (
              <Fragment key={user + ai}>
                <p className="vq-sample__said">{user}</p>
                <p className="vq-sample__said" data-self="true">
                  {ai}
                </p>
              </Fragment>
            ))}
          </div>
        </section>
      )}
    </>
  );
}

/** The form becomes the persona of the configuration; says so when the languages change with it. */
function applyToDraft(form: ReplyPersona, saysLanguage: boolean): void {
  updateDraft((draft) => {
    // Whether the languages change can be told only against the current draft, so the comparison,
    // and the toast that follows from it, happen inside the update.
    const { next, languageChanged } = applyCardToDraft(draft, form);
    if (languageChanged && saysLanguage) {
      // tMobile stands in for the hook's t, because this runs outside a component; the cast fits
      // it to the parameter type.
      const summary = languageSummaryText(tMobile as Parameters<typeof languageSummaryText>[0], form.languageAbility);
      showToast(tMobile('uirAiReplyPersonaLanguageOverridden', { summary }));
    }
    return next;
  });
}

const TITLES = {
  create: 'uirAiReplyPersonaCreateTitle',
  edit: 'uirAiReplyPersonaEditTitle',
  use: 'uirAiReplyPersonaDetailTitle',
};

/** One persona in full: to use it, or to change a template. */
export default function ReplyPersonaDetailPage() {
  const t = useTexts();
  const card = useAiReplyStore((state) => state.card);
  const closeWithPicker = useClosePage(REPLY_PERSONA_PATH);
  useBarColors(BARS);
  // Keeps the form as it was on the first render, as the mark to compare with.
  const [before] = useState(card?.form);
  // Compares by identity, not by content. Changing the age from 25 to 26 and back to 25 still
  // counts as unsaved, because each edit builds a new form object. Without a card there is nothing
  // to hold on to.
  useUnsaved(card !== null && card.form !== before);
  useCloseWithout(card);
  // Stands below the hooks so that their order is the same with and without a card. It also covers
  // the moments after the card has been closed while this page is still mounted.
  if (!card) return <TopBar back title={t('uirAiReplyPersonaDetailTitle')} />;

  const { form, mode, saving } = card;
  const isTemplate = mode !== 'use';
  // Only a template is checked; a persona that is merely used never blocks the button. For a
  // template the problem is a text key, shown as a toast when the disabled button is tapped.
  const problem = isTemplate ? cardValidationError(form) : null;
  const finish = () => {
    // The pages are closed before the card is cleared. The other way round, useCloseWithout would
    // meet a null card while this page is still open and would act on it as well.
    closeWithPicker();
    closePersonaCard();
  };
  const submit = async () => {
    // Using a persona needs no request: the form goes into the draft at once, with a notice if
    // this replaces its languages.
    if (!isTemplate) {
      applyToDraft(form, true);
      finish();
      return;
    }
    try {
      // The draft takes the persona that the save returns, not the local form, and only once the
      // save has succeeded. If it throws, the draft is unchanged and the card stays open with its
      // edits for another try. The language notice is off here, so the toast about the saved card
      // stands alone.
      applyToDraft(await savePersonaCard(), false);
      showToast(t('uirAiReplyPersonaSaved'), 'success');
      finish();
    } catch (error) {
      console.warn('[ai-reply] save card failed', error);
      showToast(t(groupErrorKey(error, 'uirAiReplyPersonaSaveFailed')), 'error');
    }
  };
  // In 'use' mode the title is the persona's name. A blank name, or one of the template modes,
  // falls back to the title for the mode.
  return (
    <>
      <TopBar back title={(mode === 'use' && form.name.trim()) || t(TITLES[mode])} />
      <main className="vq-scroll">
        <div className="vq-page__pad" data-testid="persona-card">
          <Basics form={form} />
          <CharacterAndVoice form={form} />
          <Traits form={form} />
          <Background form={form} />
          {isTemplate ? <TemplateSections form={form} /> : <UseSections form={form} />}
        </div>
      </main>
      <BottomBar variant="actions">
        <Button
          size="lg"
          block
          loading={saving}
          disabled={problem !== null}
          onDisabledTap={() => problem && showToast(t(problem), 'error')}
          onClick={() => void submit()}
          testId="persona-submit"
        >
          {t(isTemplate ? 'uirAiReplyPersonaSaveCard' : 'uirAiReplyPersonaUseCard')}
        </Button>
      </BottomBar>
    </>
  );
}
