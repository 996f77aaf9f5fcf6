/*
 * Translates between the server's flat configuration and the nested draft that the pages edit, and
 * answers questions about drafts. parseAiReplyConfig fills gaps on the way in,
 * serializeAiReplyConfig restores the flat names on the way out, and aiReplyChanges compares two
 * serialized drafts to find what a save must send. The scope functions decide who may stay in the
 * list of people. All of them are free of state and return new objects, so callers keep their
 * drafts unchanged.
 */
import { fieldsOf, isRecord, type JsonRecord, textOf } from '@/base/records';
import { normalizeLanguageAbility, wireLanguage } from './languageAbility';
import { normalizeTraits } from './personaCard';
import type { AiReplyConfig, AiReplyDraft } from './replyConfig';

/**
 * Keeps any text, an empty one included; the default replaces only what is not text. Purpose and
 * mode below use `||` instead, so an empty text gets the default there too.
 */
const textOr = (value: unknown, otherwise: string) => (typeof value === 'string' ? value : otherwise);

/** Whatever the server sends, with what is missing filled in. */
export function parseAiReplyConfig(data: unknown): AiReplyDraft {
  // A missing or null proactiveEnabled counts as on, but any other value has to be the boolean
  // true. An unknown purpose or mode is kept as text, so saving does not overwrite it with a
  // default. Topics start empty because the configuration has no field for them.
  const config = fieldsOf(data);
  const { proactiveEnabled, personaAge, userList, personaExampleDialogue } = config;
  return {
    enabled: config.enabled === true,
    proactiveEnabled: (proactiveEnabled ?? true) === true,
    purpose: textOf(config.purpose) || 'auto',
    mode: textOf(config.mode) || 'exclude',
    userList: Array.isArray(userList) ? userList.filter((userID) => typeof userID === 'string') : [],
    persona: {
      templateID: textOf(config.personaTemplateID),
      name: textOf(config.personaName),
      age: typeof personaAge === 'number' && Number.isFinite(personaAge) ? personaAge : 25,
      gender: textOr(config.personaGender, 'female'),
      character: textOr(config.character, 'gentle'),
      core: textOf(config.personaCore),
      motivations: textOf(config.personaMotivations),
      flaws: textOf(config.personaFlaws),
      traits: normalizeTraits(config.personaTraits),
      dialogueStyle: textOf(config.personaDialogueStyle),
      catchphrase: textOf(config.personaCatchphrase),
      backstory: textOf(config.backgroundStory),
      exampleDialogue: (Array.isArray(personaExampleDialogue) ? personaExampleDialogue : [])
        .filter(isRecord)
        .map(({ user, ai }) => ({ user: textOf(user), ai: textOf(ai) })),
      knowledgeBoundary: textOf(config.personaKnowledgeBoundary),
      relationshipStage: textOf(config.personaRelationshipStage),
      businessNotes: textOf(config.businessNotes),
      languageAbility: normalizeLanguageAbility(config.languageAbility, config.language),
      topics: [],
    },
  };
}

export const serializeAiReplyConfig = ({ persona, ...draft }: AiReplyDraft): AiReplyConfig => ({
  enabled: draft.enabled,
  proactiveEnabled: draft.proactiveEnabled,
  personaName: persona.name.trim(),
  personaAge: persona.age,
  personaGender: persona.gender,
  character: persona.character,
  purpose: draft.purpose,
  backgroundStory: persona.backstory.trim(),
  mode: draft.mode,
  language: wireLanguage(persona.languageAbility),
  languageAbility: persona.languageAbility,
  userList: draft.userList,
  personaTemplateID: persona.templateID,
  personaCore: persona.core.trim(),
  personaMotivations: persona.motivations.trim(),
  personaFlaws: persona.flaws.trim(),
  personaTraits: persona.traits,
  personaDialogueStyle: persona.dialogueStyle.trim(),
  personaCatchphrase: persona.catchphrase.trim(),
  personaExampleDialogue: persona.exampleDialogue,
  personaKnowledgeBoundary: persona.knowledgeBoundary.trim(),
  personaRelationshipStage: persona.relationshipStage,
  businessNotes: persona.businessNotes.trim(),
});

/**
 * What a save has to change: the fields that differ, and those that `stored` does not have yet. The list of people goes
 * with the list that it was made from and with what it means.
 */
export function aiReplyChanges(stored: JsonRecord, base: AiReplyDraft, draft: AiReplyDraft): JsonRecord {
  // Both sides go through the serializer, so spaces that it trims do not count as a change. A
  // field missing from `stored` is sent even if nobody touched it. If only the purpose differs and
  // `stored` is complete, the result is just { purpose }. If the list grew from ['ben'] to ['ben',
  // 'dana'], it holds mode, userList and userListBefore: ['ben'].
  const before: JsonRecord = { ...serializeAiReplyConfig(base) };
  const changed = Object.entries(serializeAiReplyConfig(draft)).filter(
    ([name, value]) => stored[name] === undefined || stable(before[name]) !== stable(value),
  );
  const changes = Object.fromEntries(changed);
  if (!('userList' in changes || 'mode' in changes)) return changes;
  return { ...changes, mode: draft.mode, userList: draft.userList, userListBefore: base.userList };
}

/** Has never been set up. */
export const isFreshConfig = ({ enabled, persona }: AiReplyDraft): boolean =>
  !enabled && persona.templateID === '' && persona.name.trim() === '';

type Scope = Pick<AiReplyDraft, 'mode' | 'userList'>;

/**
 * Excluding nobody means that everybody is answered, whereas including nobody, tested next, means
 * that no one is.
 */
export const isScopeAll = ({ mode, userList }: Scope): boolean => mode === 'exclude' && userList.length === 0;
export const isScopeIncludeEmpty = ({ mode, userList }: Scope): boolean => mode === 'include' && userList.length === 0;
export const toScopeAll = (draft: AiReplyDraft): AiReplyDraft => ({ ...draft, mode: 'exclude', userList: [] });

/**
 * Asks only for `has`, so the owner of this knowledge can answer for single IDs without holding a
 * complete set.
 */
export type OwnedUsers = Pick<ReadonlySet<string>, 'has'>;

interface KnownPeople {
  /** the operator's own users; null while they are not known */
  owned: OwnedUsers | null;
  /**
   * null while they are not known, which is different from an empty set: that would make every
   * owned user an 'ownedNotFriend'.
   */
  friends: ReadonlySet<string> | null;
  /** the server refused them */
  rejected: readonly string[];
}

/**
 * Puts each ID into exactly one class and keeps the order of the input; a repeated ID is repeated
 * in its class.
 */
export function classifyScopeIDs(userIDs: readonly string[], { owned, friends, rejected }: KnownPeople) {
  const classes = { candidate: [], ownedNotFriend: [], notOwned: [], unknown: [] } as Record<
    'candidate' | 'ownedNotFriend' | 'notOwned' | 'unknown',
    string[]
  >;
  // The order of the tests matters. A refusal by the server outweighs what is known here, and
  // ownership is settled before friendship, so somebody who is not owned is found even while the
  // friends are unknown.
  const classOf = (userID: string) => {
    if (rejected.includes(userID)) return 'notOwned';
    if (!owned) return 'unknown';
    if (!owned.has(userID)) return 'notOwned';
    // invalidScopeIDs always passes null for the friends. Owned people then end up here as
    // 'unknown', which does no harm, as it reads only `notOwned`.
    if (!friends) return 'unknown';
    return friends.has(userID) ? 'candidate' : 'ownedNotFriend';
  };
  for (const userID of userIDs) classes[classOf(userID)].push(userID);
  return classes;
}

/** Those that keep the configuration from being saved. */
export const invalidScopeIDs = (
  { mode, userList }: Scope,
  { owned, invalidIDs }: { owned: OwnedUsers | null; invalidIDs: readonly string[] },
): string[] =>
  mode === 'include' || mode === 'exclude'
    ? classifyScopeIDs(userList, { owned, friends: null, rejected: invalidIDs }).notOwned
    : [];

/** Topics belong to templates and do not count. */
export function draftsDiffer(a: AiReplyDraft, b: AiReplyDraft): boolean {
  // Empties the topics on both sides before comparing. `stable` sorts the fields of objects but
  // leaves arrays as they are, so ['a', 'b'] and ['b', 'a'] count as different lists of people.
  const comparable = (draft: AiReplyDraft) => stable({ ...draft, persona: { ...draft.persona, topics: [] } });
  return comparable(a) !== comparable(b);
}

/** JSON text in which the order of the fields does not count. */
const stable = (value: unknown): string =>
  JSON.stringify(value, (_, part) =>
    isRecord(part) ? Object.fromEntries(Object.entries(part).sort(([a], [b]) => (a < b ? -1 : 1))) : part,
  );
