import { clamp } from '@/base/numbers';
import { fieldsOf } from '@/base/records';
import { normalizeLanguageAbility, sameLanguageAbility } from './languageAbility';
import {
  AI_REPLY_LIMITS,
  type AiReplyDraft,
  type ExamplePair,
  type PersonaTraits,
  type ReplyPersona,
  type ReplyPersonaTemplate,
} from './replyConfig';

/** Whole numbers from 1 to 5. */
export function normalizeTraits(value: unknown): PersonaTraits {
  const given = fieldsOf(value);
  const traitOf = (trait: keyof PersonaTraits) => {
    const number = given[trait];
    const isNumber = typeof number === 'number' && Number.isFinite(number);
    return isNumber ? clamp(Math.round(number), 1, 5) : 3;
  };
  return {
    warmth: traitOf('warmth'),
    humor: traitOf('humor'),
    directness: traitOf('directness'),
    energy: traitOf('energy'),
  };
}

export const emptyCardForm = (businessNotes = ''): ReplyPersona => ({
  templateID: '',
  name: '',
  age: 25,
  gender: 'female',
  character: 'gentle',
  core: '',
  motivations: '',
  flaws: '',
  traits: normalizeTraits(undefined),
  dialogueStyle: '',
  catchphrase: '',
  backstory: '',
  exampleDialogue: [],
  knowledgeBoundary: '',
  relationshipStage: 'stranger',
  businessNotes,
  languageAbility: { native: 'zh', others: [], multilingual: false },
  topics: [],
});

/** The notes belong to the operator, not to the template. */
export const cardFormFromTemplate = (
  template: Partial<ReplyPersonaTemplate> & { templateID: string },
  businessNotes: string,
): ReplyPersona => ({
  templateID: template.templateID,
  name: template.name ?? '',
  age: template.age || 25,
  gender: template.gender || 'female',
  character: template.character || 'gentle',
  core: template.core ?? '',
  motivations: template.motivations ?? '',
  flaws: template.flaws ?? '',
  traits: normalizeTraits(template.personality),
  dialogueStyle: template.dialogueStyle ?? '',
  catchphrase: template.catchphrase ?? '',
  backstory: template.backstory ?? '',
  exampleDialogue: (template.exampleDialogue ?? []).map(({ user = '', ai = '' }) => ({ user, ai })),
  knowledgeBoundary: template.knowledgeBoundary ?? '',
  relationshipStage: template.relationshipStage || 'stranger',
  businessNotes,
  languageAbility: normalizeLanguageAbility(template.languageAbility),
  topics: [...(template.topics ?? [])],
});

/** The body that adds or changes a template. */
export const personaTemplatePayload = (form: ReplyPersona, lang: 'zh' | 'en') => ({
  lang,
  name: form.name.trim(),
  age: form.age,
  gender: form.gender,
  character: form.character,
  core: form.core.trim(),
  motivations: form.motivations.trim(),
  flaws: form.flaws.trim(),
  personality: { ...form.traits },
  dialogueStyle: form.dialogueStyle.trim(),
  catchphrase: form.catchphrase.trim(),
  backstory: form.backstory.trim(),
  exampleDialogue: form.exampleDialogue
    .map(({ user, ai }) => ({ user: user.trim(), ai: ai.trim() }))
    .filter(({ user, ai }) => user && ai),
  knowledgeBoundary: form.knowledgeBoundary.trim(),
  topics: [...form.topics],
  relationshipStage: form.relationshipStage,
  languageAbility: form.languageAbility,
});

/** Key of the text that says what is missing. */
export function cardValidationError({ name, core, topics }: ReplyPersona): string | null {
  if (!name.trim()) return 'uirAdminAiNameEmpty';
  if (!core.trim()) return 'uirAiReplyPersonaCoreRequired';
  return topics.length === 0 ? 'uirAiReplyPersonaTopicsRequired' : null;
}

export const addExamplePair = (form: ReplyPersona): ReplyPersona =>
  form.exampleDialogue.length >= AI_REPLY_LIMITS.maxExamples
    ? form
    : { ...form, exampleDialogue: [...form.exampleDialogue, { user: '', ai: '' }] };

export const removeExamplePair = (form: ReplyPersona, index: number): ReplyPersona => ({
  ...form,
  exampleDialogue: form.exampleDialogue.filter((_, place) => place !== index),
});

export const setExampleText = (
  form: ReplyPersona,
  index: number,
  side: keyof ExamplePair,
  text: string,
): ReplyPersona => ({
  ...form,
  exampleDialogue: form.exampleDialogue.map((pair, place) => (place === index ? { ...pair, [side]: text } : pair)),
});

export const togglePersonaTopic = (form: ReplyPersona, topic: string): ReplyPersona => ({
  ...form,
  topics: form.topics.includes(topic) ? form.topics.filter((other) => other !== topic) : [...form.topics, topic],
});

export function isValidAgeText(text: string): boolean {
  const { min, max } = AI_REPLY_LIMITS.age;
  return /^\d+$/.test(text) && Number(text) >= min && Number(text) <= max;
}

/** The card becomes the persona of the configuration. */
export const applyCardToDraft = (draft: AiReplyDraft, form: ReplyPersona) => ({
  next: { ...draft, persona: { ...form, topics: [] } },
  languageChanged: !sameLanguageAbility(draft.persona.languageAbility, form.languageAbility),
});

export const splitTemplates = (templates: readonly ReplyPersonaTemplate[]) => ({
  builtin: templates.filter(({ owner }) => owner !== 'self'),
  mine: templates.filter(({ owner }) => owner === 'self'),
});

/** Those that suit the purpose come first. */
export function sortTemplatesForPurpose(
  templates: readonly ReplyPersonaTemplate[],
  purpose: string,
): ReplyPersonaTemplate[] {
  const suits = ({ topics }: ReplyPersonaTemplate) => purpose !== 'auto' && (topics ?? []).includes(purpose);
  return [...templates.filter(suits), ...templates.filter((template) => !suits(template))];
}

export const hasPersona = ({ persona }: AiReplyDraft): boolean =>
  persona.templateID !== '' || persona.core.trim() !== '';

/** Written by hand, or from a template that is gone. */
export const hasLegacyPersona = ({ persona }: AiReplyDraft): boolean =>
  persona.templateID === '' && (persona.name.trim() !== '' || persona.core.trim() !== '');
