/*
 * Edits which languages a persona speaks, with the same rows for two owners: the persona in the
 * draft and the persona card that is open. Each exported page selects its ability from the store
 * and supplies a change function that puts the edited ability back where it came from. The rows
 * hold no state: a picker or switch passes an edit to change, the store updates, and the new
 * ability is drawn.
 */
import { Fragment } from 'react';
import { useCloseWithout } from '@/mobile/shell/frame/useClosePage';
import { EntryRow } from '@/ui/EntryRow';
import { ListSection } from '@/ui/ListSection';
import { SwitchRow } from '@/ui/SwitchRow';
import { showPicker } from '@/ui/showPicker';
import { TopBar } from '@/ui/TopBar';
import { useTexts } from '@/ui/useTexts';
import { updateCardForm, updateDraft, useAiReplyStore } from './aiReplyStore';
import {
  addableLanguages,
  addOtherLanguage,
  removeOtherLanguage,
  setNativeLanguage,
  setOtherLanguageLevel,
} from './languageAbility';
import { LANGUAGE_LEVELS, type LanguageAbility, REPLY_LANGUAGES, type ReplyLanguage } from './replyConfig';
import './replyPages.css';
import { languageLevelHintKey, languageLevelLabelKey, replyLanguageLabelKey } from './replyLabels';

/**
 * Takes an edit function instead of a finished ability, so each edit is applied to the value in
 * the store at that moment and not to the one seen when a picker was opened.
 */
type Change = (change: (ability: LanguageAbility) => LanguageAbility) => void;

function AbilityRows({ ability, change }: { ability: LanguageAbility; change: Change }) {
  const t = useTexts();
  const { native, others, multilingual } = ability;
  const labelled = (languages: readonly ReplyLanguage[]) =>
    languages.map((value) => ({ value, label: t(replyLanguageLabelKey(value)) }));
  const title = t('uirAiReplyLanguagePickTitle');
  const pickNative = () =>
    showPicker({
      title,
      options: labelled(REPLY_LANGUAGES),
      chosen: native,
      // Picking the language already in use does nothing, which spares the store a needless
      // update.
      onPick: (lang) => lang !== native && change((current) => setNativeLanguage(current, lang)),
    });
  // Offers what addableLanguages returns for the ability as drawn. The row that opens this picker
  // is hidden when that list is empty, so there is something to choose from. No option is marked
  // as chosen, because the pick adds an entry.
  const pickOther = () =>
    showPicker({
      title,
      options: labelled(addableLanguages(ability)),
      onPick: (lang) => change((current) => addOtherLanguage(current, lang)),
    });
  // The place in others identifies the entry, both for the level marked as chosen and for the
  // change. The optional access gives undefined if there is no entry at that place.
  const pickLevel = (index: number) =>
    showPicker({
      title: t('uirAiReplyLanguageLevelPickTitle'),
      options: LANGUAGE_LEVELS.map((value) => ({
        value,
        label: `${t(languageLevelLabelKey(value))} · ${t(languageLevelHintKey(value))}`,
      })),
      chosen: others[index]?.level,
      onPick: (level) => change((current) => setOtherLanguageLevel(current, index, level)),
    });
  // Multilingual mode marks the upper lists as off but keeps their contents, since the switch
  // changes that one flag only; switching back shows the same languages and levels. The rows are
  // keyed by language, which relies on each language standing in others once.
  return (
    <div className="vq-page__pad" data-testid="ai-language">
      <div className="vq-aidim" data-off={multilingual ? 'true' : undefined}>
        <ListSection inset="text">
          <EntryRow
            label={t('uirAiReplyLanguageNativeLabel')}
            value={t(replyLanguageLabelKey(native))}
            onClick={pickNative}
          />
        </ListSection>
        <ListSection title={t('uirAiReplyLanguageOthersGroup')} inset="text">
          {others.map(({ lang, level }, index) => (
            <Fragment key={lang}>
              <EntryRow
                label={t(replyLanguageLabelKey(lang))}
                value={t(languageLevelLabelKey(level))}
                onClick={() => pickLevel(index)}
              />
              <button
                type="button"
                className="vq-lang__off"
                onClick={() => change((current) => removeOtherLanguage(current, index))}
              >
                {t('uirAiReplyLanguageRemove')}
              </button>
            </Fragment>
          ))}
          {addableLanguages(ability).length > 0 && (
            <EntryRow label={t('uirAiReplyLanguageAddOther')} action chevron={false} onClick={pickOther} />
          )}
        </ListSection>
      </div>
      <ListSection inset="text">
        <SwitchRow
          label={t('uirAiReplyLanguageMultilingualLabel')}
          subtitle={t('uirAiReplyLanguageMultilingualHint')}
          fullSubtitle
          value={multilingual}
          onChange={(value) => change((current) => ({ ...current, multilingual: value }))}
        />
      </ListSection>
    </div>
  );
}

function AbilityPage({ ability, change }: { ability: LanguageAbility | undefined; change: Change }) {
  const t = useTexts();
  // Called before anything is drawn, also when there is no ability, for example after the store
  // was reset or the card closed. Until the page is gone, only the bar is shown.
  useCloseWithout(ability);
  return (
    <>
      <TopBar back title={t('uirAiReplyLanguagePageTitle')} />
      {ability && (
        <main className="vq-scroll">
          <AbilityRows ability={ability} change={change} />
        </main>
      )}
    </>
  );
}

/** The languages of the persona in use. */
export function ReplyLanguagePage() {
  // Undefined while no draft is loaded, which AbilityPage takes as nothing to edit.
  const ability = useAiReplyStore(({ draft }) => draft?.persona.languageAbility);
  // Copies the draft and its persona on the way down, so the other fields are kept and the store
  // receives new objects instead of altered old ones.
  const change: Change = (edit) =>
    updateDraft((draft) => ({
      ...draft,
      persona: { ...draft.persona, languageAbility: edit(draft.persona.languageAbility) },
    }));
  return <AbilityPage ability={ability} change={change} />;
}

/** The languages of the persona card that is open. */
export function ReplyCardLanguagePage() {
  const ability = useAiReplyStore(({ card }) => card?.form.languageAbility);
  // The same edit one level less deep, since the form is itself the persona. The draft stays
  // untouched until the card is applied to it.
  const change: Change = (edit) => updateCardForm((form) => ({ ...form, languageAbility: edit(form.languageAbility) }));
  return <AbilityPage ability={ability} change={change} />;
}
