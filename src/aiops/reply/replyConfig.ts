/** What the AI does with the private chats of an operator: the values, their limits and where they are edited. */

export const PERSONA_TOPICS = ['casual', 'companion', 'comfort', 'confession', 'attract', 'motivate'] as const;
export type PersonaTopic = (typeof PERSONA_TOPICS)[number];

export const AI_REPLY_PURPOSES = ['auto', ...PERSONA_TOPICS] as const;

export const REPLY_LANGUAGES = ['zh', 'en', 'ja', 'ko'] as const;
export type ReplyLanguage = (typeof REPLY_LANGUAGES)[number];

export const LANGUAGE_LEVELS = ['fluent', 'basic', 'few'] as const;
export type LanguageLevel = (typeof LANGUAGE_LEVELS)[number];

export const DEFAULT_QUIET_WINDOW = { quietStartMinute: 1410, quietEndMinute: 450 };

/** Lengths in graphemes. */
export const AI_REPLY_LIMITS = {
  name: 24,
  age: { min: 18, max: 60 },
  story: 300,
  long: 300,
  catchphrase: 40,
  businessNotes: 500,
  example: 200,
  maxExamples: 5,
} as const;

export interface LanguageAbility {
  native: ReplyLanguage;
  others: { lang: ReplyLanguage; level: LanguageLevel }[];
  /** Answers in the language of whoever writes; the other two do not count then. */
  multilingual: boolean;
}

export interface PersonaTraits {
  warmth: number;
  humor: number;
  directness: number;
  energy: number;
}

export interface ExamplePair {
  user: string;
  ai: string;
}

interface PersonaTexts {
  templateID: string;
  name: string;
  age: number;
  gender: string;
  character: string;
  core: string;
  motivations: string;
  flaws: string;
  dialogueStyle: string;
  catchphrase: string;
  backstory: string;
  exampleDialogue: ExamplePair[];
  knowledgeBoundary: string;
  relationshipStage: string;
  languageAbility: LanguageAbility;
  /** the purposes that it suits */
  topics: string[];
}

/** In use, or being written: it has a `templateID` only when it comes from a template, and no topics in use. */
export interface ReplyPersona extends PersonaTexts {
  traits: PersonaTraits;
  businessNotes: string;
}

export interface ReplyPersonaTemplate extends PersonaTexts {
  /** "self" = the operator's own */
  owner: string;
  personality: PersonaTraits;
}

/** The configuration as it is edited. */
export interface AiReplyDraft {
  enabled: boolean;
  proactiveEnabled: boolean;
  purpose: string;
  /** "include": only the listed users; "exclude": everybody else */
  mode: string;
  userList: string[];
  persona: ReplyPersona;
}

/** The configuration as the server keeps it. */
export interface AiReplyConfig {
  enabled: boolean;
  proactiveEnabled: boolean;
  personaName: string;
  personaAge: number;
  personaGender: string;
  character: string;
  purpose: string;
  backgroundStory: string;
  mode: string;
  language: string;
  languageAbility: LanguageAbility;
  userList: string[];
  personaTemplateID: string;
  personaCore: string;
  personaMotivations: string;
  personaFlaws: string;
  personaTraits: PersonaTraits;
  personaDialogueStyle: string;
  personaCatchphrase: string;
  personaExampleDialogue: ExamplePair[];
  personaKnowledgeBoundary: string;
  personaRelationshipStage: string;
  businessNotes: string;
}

export const PERSONA_TRAIT_SLIDERS = [
  {
    trait: 'warmth',
    label: 'uirAiReplyPersonaTraitWarmth',
    low: 'uirAiReplyPersonaWarmthLow',
    high: 'uirAiReplyPersonaWarmthHigh',
  },
  {
    trait: 'humor',
    label: 'uirAiReplyPersonaTraitHumor',
    low: 'uirAiReplyPersonaHumorLow',
    high: 'uirAiReplyPersonaHumorHigh',
  },
  {
    trait: 'directness',
    label: 'uirAiReplyPersonaTraitDirectness',
    low: 'uirAiReplyPersonaDirectnessLow',
    high: 'uirAiReplyPersonaDirectnessHigh',
  },
  {
    trait: 'energy',
    label: 'uirAiReplyPersonaTraitEnergy',
    low: 'uirAiReplyPersonaEnergyLow',
    high: 'uirAiReplyPersonaEnergyHigh',
  },
] as const satisfies readonly { trait: keyof PersonaTraits; label: string; low: string; high: string }[];

export const REPLY_PURPOSE_PATH = '/ai-ops/reply/purpose';
export const REPLY_PERSONA_PATH = '/ai-ops/reply/persona';
export const REPLY_DETAIL_PATH = '/ai-ops/reply/persona/detail';
export const REPLY_LANGUAGE_PATH = '/ai-ops/reply/language';
export const REPLY_CARD_LANGUAGE_PATH = '/ai-ops/reply/persona/language';
export const replyFieldPath = (field: string) => `/ai-ops/reply/field/${field}` as const;
export const replyScopePath = (mode: 'include' | 'exclude') => `/ai-ops/reply/scope/${mode}` as const;
