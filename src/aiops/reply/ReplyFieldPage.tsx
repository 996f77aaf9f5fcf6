/*
 * Turns the field name in the route into a specification for the shared text editor: title,
 * starting text, limits, check and what to do on confirm. Name and age have rules of their own,
 * the longer texts come from a table, and the remaining names are tried as one side of an example
 * dialogue. Confirming writes to the open persona card in the store, not to the draft. A name that
 * fits nothing, or a missing card, gives no specification, and the page then shows just a bar.
 */
import { useState } from 'react';
import { AiTextEditPage, type AiTextEditSpec } from '@/aiops/AiTextEditPage';
import { useRouteParams } from '@/mobile/shell/frame/pageContext';
import { useCloseWithout } from '@/mobile/shell/frame/useClosePage';
import { TopBar } from '@/ui/TopBar';
import { useTexts } from '@/ui/useTexts';
import { getAiReplyState, updateCardForm } from './aiReplyStore';
import { isValidAgeText, setExampleText } from './personaCard';
import { AI_REPLY_LIMITS, type ReplyPersona } from './replyConfig';

const { name, long, story, catchphrase, businessNotes, example } = AI_REPLY_LIMITS;

/**
 * The keys are both route names and properties of ReplyPersona: useSpec reads form[field] and
 * writes back under the same key, so a new entry needs a matching text property in the form.
 */
const TEXT_FIELDS = {
  core: { title: 'uirAiReplyPersonaCore', maxLength: long, multiline: true, counter: 'uirAiReplyPersonaCount300' },
  motivations: {
    title: 'uirAiReplyPersonaMotivations',
    maxLength: long,
    multiline: true,
    counter: 'uirAiReplyPersonaCount300',
  },
  flaws: { title: 'uirAiReplyPersonaFlaws', maxLength: long, multiline: true, counter: 'uirAiReplyPersonaCount300' },
  dialogueStyle: {
    title: 'uirAiReplyPersonaDialogueStyle',
    maxLength: long,
    multiline: true,
    counter: 'uirAiReplyPersonaCount300',
  },
  knowledgeBoundary: {
    title: 'uirAiReplyPersonaKnowledgeBoundary',
    maxLength: long,
    multiline: true,
    counter: 'uirAiReplyPersonaCount300',
  },
  backstory: { title: 'uirAdminAiStory', maxLength: story, multiline: true, counter: 'uirAdminAiStoryCount300' },
  businessNotes: {
    title: 'uirAiReplyBusinessNotes',
    maxLength: businessNotes,
    multiline: true,
    counter: 'uirAiReplyBusinessNotesCount',
  },
  catchphrase: {
    title: 'uirAiReplyPersonaCatchphrase',
    maxLength: catchphrase,
    multiline: false,
    counter: 'uirAiReplyPersonaCatchphraseCount',
  },
} as const;

/**
 * Checks own keys only, so a route name such as "toString" is not mistaken for a field.
 */
const isTextField = (field: string): field is keyof typeof TEXT_FIELDS => Object.hasOwn(TEXT_FIELDS, field);

/** "exu.0" is what the other person says in the first example, "exa.0" the answer. */
function exampleOf(field: string, form: ReplyPersona) {
  // "exa.1" gives the letter "a" and the digits "1", hence index 1 and side 'ai'. Without a match
  // the empty array leaves sideLetter undefined, so no pair is looked up; an index past the end
  // finds none either. Both cases return undefined.
  const [, sideLetter, digits = ''] = /^ex([ua])\.(\d+)$/.exec(field) ?? [];
  const index = Number(digits);
  const pair = sideLetter ? form.exampleDialogue[index] : undefined;
  const side = sideLetter === 'u' ? ('user' as const) : ('ai' as const);
  return pair && { index, side, text: pair[side] };
}

function useSpec(field: string, form: ReplyPersona | undefined): AiTextEditSpec | null {
  const t = useTexts();
  if (!form) return null;
  if (field === 'name') {
    return {
      title: t('uirAdminAiName'),
      initial: form.name,
      maxLength: name,
      // null accepts the text, while an empty string refuses it without a message to show.
      validate: (text) => (text ? null : ''),
      onConfirm: (text) => updateCardForm((current) => ({ ...current, name: text })),
    };
  }
  if (field === 'age') {
    // Three answers: '' for an empty field, null for a valid age, and the range message for digits
    // outside it.
    const validate = (text: string) => (text ? (isValidAgeText(text) ? null : t('uirAdminAiAgeRange')) : '');
    return {
      title: t('uirAdminAiAge'),
      initial: String(form.age),
      maxLength: 2,
      digitsOnly: true,
      validate,
      // The form keeps the age as a number, so the text is converted here; the editor was limited
      // to two digits.
      onConfirm: (text) => updateCardForm((current) => ({ ...current, age: Number(text) })),
    };
  }
  if (isTextField(field)) {
    const { title, counter, ...input } = TEXT_FIELDS[field];
    return {
      ...input,
      title: t(title),
      initial: form[field],
      // The counter entry of the table is only a text key, so it is taken out of the spread above
      // and replaced by a function that fills in the length.
      counter: (n) => t(counter, { n }),
      onConfirm: (text) => updateCardForm((current) => ({ ...current, [field]: text })),
    };
  }
  const said = exampleOf(field, form);
  if (!said) return null;
  return {
    title: t(said.side === 'user' ? 'uirAiReplyPersonaExampleUser' : 'uirAiReplyPersonaExampleAi'),
    initial: said.text,
    maxLength: example,
    multiline: true,
    // Index and side were fixed when the specification was built; the text goes into the card as
    // it is on confirm.
    onConfirm: (text) => updateCardForm((current) => setExampleText(current, said.index, said.side, text)),
  };
}

/** One text of the persona card that is open. */
export default function ReplyFieldPage() {
  const { field } = useRouteParams();
  // Read once on opening, so later changes to the card do not alter the starting text under the
  // user's hands.
  const [form] = useState(() => getAiReplyState().card?.form);
  const spec = useSpec(field, form);
  useCloseWithout(spec);
  return spec ? <AiTextEditPage spec={spec} /> : <TopBar back />;
}
