/*
 * Brings two different sources into the one shape of a Voice: an operator's reply configuration,
 * and the profile of an AI account. Both ways fill the gaps with defaults and build the personal
 * facts through factsOf, so that whoever uses a Voice need not know where it came from. Nothing is
 * read from the database or stored here.
 */
import type { AiReplyConfig } from '@/aiops/reply/replyConfig';
import type { AiAccount } from './aiAccounts';
import type { Voice } from './voice';

/**
 * The middle values, for a configuration without traits or an account with an unknown style.
 */
const EVEN_TRAITS = { warmth: 3, humor: 3, directness: 3, energy: 3 };

/**
 * factsOf picks by position, so English must stay first and Chinese second.
 */
const GENDERS: Record<string, [en: string, zh: string]> = {
  female: ['I am a woman.', '我是女生。'],
  male: ['I am a man.', '我是男生。'],
};

/** What is told when somebody asks for it, in the language in which the rest is written. */
function factsOf(isChinese: boolean, name: string, age: number, gender: string) {
  // An empty or unknown gender gives undefined, and then nothing is told about it.
  const told = GENDERS[gender]?.[isChinese ? 1 : 0];
  // Spreading an empty string, false or undefined adds no key, so a missing fact is absent instead
  // of being an empty sentence. For Chinese with no name, age 30 and no gender, the result is just
  // { age: '我30岁。' }.
  return {
    ...(name && { name: isChinese ? `我叫${name}。` : `I am ${name}.` }),
    ...(age > 0 && { age: isChinese ? `我${age}岁。` : `I am ${age}.` }),
    ...(told && { gender: told }),
  };
}

/** The persona in which the AI answers for an operator. */
export function operatorVoice(operatorID: string, config: Partial<AiReplyConfig>): Voice {
  // The configuration is partial; until a language is chosen, the voice is Chinese and
  // multilingual.
  const language = config.languageAbility ?? { native: 'zh', others: [], multilingual: true };
  const { personaName = '', personaCore = '', personaMotivations = '', personaFlaws = '' } = config;
  const { backgroundStory = '', personaDialogueStyle = '', personaAge = 0, personaGender = '' } = config;
  // Mostly a default stands in just for a missing value, and an empty string is kept. The stage
  // uses || instead, so an empty one becomes 'stranger' too.
  return {
    identity: [operatorID, personaName, personaCore, personaMotivations, backgroundStory, personaDialogueStyle].join(
      ' ',
    ),
    character: config.character ?? '',
    purpose: config.purpose ?? 'auto',
    language,
    traits: config.personaTraits ?? EVEN_TRAITS,
    stage: config.personaRelationshipStage || 'stranger',
    style: personaDialogueStyle,
    flaws: personaFlaws,
    catchphrase: config.personaCatchphrase ?? '',
    examples: config.personaExampleDialogue ?? [],
    about: {
      ...factsOf(language.native === 'zh', personaName, personaAge, personaGender),
      work: personaCore,
      past: backgroundStory,
      reasons: personaMotivations,
    },
    notes: config.businessNotes ?? '',
    boundary: config.personaKnowledgeBoundary ?? '',
  };
}

/** The four styles that an AI account can have. */
const STYLES: Record<string, Pick<Voice, 'character' | 'traits' | 'style'>> = {
  A: { character: 'cool', traits: { warmth: 2, humor: 1, directness: 4, energy: 1 }, style: 'brief, measured' },
  B: { character: 'gentle', traits: { warmth: 5, humor: 2, directness: 3, energy: 4 }, style: 'outgoing' },
  C: { character: 'lively', traits: { warmth: 3, humor: 5, directness: 3, energy: 3 }, style: 'playful' },
  D: { character: 'cool', traits: { warmth: 1, humor: 4, directness: 3, energy: 2 }, style: 'dry' },
};

export function accountVoice(account: AiAccount): Voice {
  const { nickname, age, gender, occupation, region, interests, background, personality } = account;
  const { character, traits, style } = STYLES[account.styleType] ?? { character: '', traits: EVEN_TRAITS, style: '' };
  // Any other language of the account counts as Chinese, for the voice as well as for the facts.
  const isEnglish = account.language === 'en';
  // The account's gender is a number that serves as an index: 1 is male, 2 is female, and 0 or
  // anything out of range becomes an empty string, which factsOf leaves out.
  return {
    identity: [nickname, personality, occupation, interests, region].join(' '),
    character,
    purpose: 'auto',
    language: { native: isEnglish ? 'en' : 'zh', others: [], multilingual: false },
    traits,
    stage: 'acquaintance',
    style: `${style}\n${personality}`,
    flaws: '',
    catchphrase: account.catchphrase,
    examples: [],
    about: {
      ...factsOf(!isEnglish, nickname, age, ['', 'male', 'female'][gender] ?? ''),
      work: occupation,
      home: region,
      interests,
      past: background,
    },
    notes: '',
    boundary: '',
  };
}
