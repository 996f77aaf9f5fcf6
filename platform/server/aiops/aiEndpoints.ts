/*
 * Registers the manager endpoints for AI: the activity log, the AI accounts, group pumps, the
 * reply configuration, persona templates and a user search. The zod schemas at the top bound what
 * a body may hold, and handlers then pass plain values on to the neighbouring modules that read
 * and write the database. All but the first endpoint go through `operator`, which checks the
 * caller's right on each request. Handlers take the acting operator from `caller`, not from the
 * body, so a request can't name another operator to act for.
 */
import { findUser } from '@platform/server/account/users';
import { requestIDField } from '@platform/server/answers';
import type { Caller, Endpoints } from '@platform/server/http/endpoints';
import { notAllowed, Refusal } from '@platform/server/http/refusal';
import { nicknameField } from '@platform/server/names';
import type { Platform } from '@platform/server/platform';
import { type ZodType, z } from 'zod';
import { PUMP_LANGUAGES, PUMP_MODES, PUMP_TOPIC_MAX, PUMP_WINDOW_PRESETS } from '@/aiops/groupPumpRules';
import { AI_REPLY_LIMITS, LANGUAGE_LEVELS, PERSONA_TOPICS, REPLY_LANGUAGES } from '@/aiops/reply/replyConfig';
import {
  ZOMBIE_AGE_MAX,
  ZOMBIE_AGE_MIN,
  ZOMBIE_CHRONOTYPES,
  ZOMBIE_FIELD_LIMITS,
  ZOMBIE_QUOTA_DEFAULT,
  ZOMBIE_ROLE_TYPES,
  ZOMBIE_STYLE_TYPES,
} from '@/aiops/zombieRules';
import { isLongerThan } from '@/format/graphemes';
import { containsWords } from '@/format/searchFold';
import { countToday, deleteActivity, listActivity } from './activity';
import {
  aiAccountsOf,
  createAiAccounts,
  creationRights,
  listAiAccounts,
  retireAiAccount,
  updateAiAccount,
} from './aiAccounts';
import { aiSettingsOf, isAiOperator, pauseAi, storeReplyConfig } from './operators';
import { addTemplate, deleteTemplate, templatesFor, updateTemplate } from './personaTemplates';
import { changePump, ownGroups, pumpConfigOf, ROUNDS_LIMIT, requireOwnGroup } from './pumps';

const RECENT = 5;
const USERS_MAX = 2000;

const id = z.string().max(100);
const word = z.string().max(40);
/**
 * The length is checked in two units. `max` counts UTF-16 units, of which one visible character
 * such as a joined emoji can take many, hence the factor 20; `refine` counts what a reader sees.
 * With a limit of 10, a text may have 200 units but no more than 10 graphemes, so eleven plain
 * letters fail at the second check.
 */
const text = (graphemes: number) =>
  z
    .string()
    .max(graphemes * 20)
    .refine((value) => !isLongerThan(value, graphemes));
/**
 * Builds the enum from option lists whose items carry a `value`; T keeps the literal types, so the
 * parsed field is a union and not just a string.
 */
const values = <T extends string>(options: readonly { value: T }[]) => z.enum(options.map(({ value }) => value));

const { name, long, story, catchphrase, businessNotes, example, maxExamples } = AI_REPLY_LIMITS;

/**
 * Fractions pass here, unlike the age in `zombieChanges`, which must be whole.
 */
const age = z.number().min(0).max(150);
const trait = z.number().min(1).max(5);
const traits = z.object({ warmth: trait, humor: trait, directness: trait, energy: trait });
const examples = z.array(z.object({ user: text(example), ai: text(example) })).max(maxExamples);
const languageAbility = z.object({
  native: z.enum(REPLY_LANGUAGES),
  others: z
    .array(z.object({ lang: z.enum(REPLY_LANGUAGES), level: z.enum(LANGUAGE_LEVELS) }))
    .max(REPLY_LANGUAGES.length),
  multilingual: z.boolean(),
});

/**
 * Through `partial` a missing field means "leave it", so an update can carry a single change. An
 * age of 0 is allowed as a case of its own beside the range. Keys that are not listed are dropped
 * by zod and don't reach `updateAiAccount`.
 */
const zombieChanges = z
  .object({
    nickname: nicknameField.refine((value) => !isLongerThan(value, ZOMBIE_FIELD_LIMITS.nickname)),
    faceURL: z.string().max(1000),
    gender: z.union([z.literal(0), z.literal(1), z.literal(2)]),
    age: z.union([z.literal(0), z.number().int().min(ZOMBIE_AGE_MIN).max(ZOMBIE_AGE_MAX)]),
    region: text(ZOMBIE_FIELD_LIMITS.region),
    occupation: text(ZOMBIE_FIELD_LIMITS.occupation),
    interests: text(ZOMBIE_FIELD_LIMITS.interests),
    personality: text(ZOMBIE_FIELD_LIMITS.personality),
    catchphrase: text(ZOMBIE_FIELD_LIMITS.catchphrase),
    background: text(ZOMBIE_FIELD_LIMITS.background),
    roleType: z.enum(ZOMBIE_ROLE_TYPES),
    styleType: z.enum(ZOMBIE_STYLE_TYPES),
    chronotype: z.enum(ZOMBIE_CHRONOTYPES),
    language: z.enum(['zh', 'en']),
    isActive: z.boolean(),
  })
  .partial();

/**
 * Minute of the day: 0 is midnight, 1439 is 23:59, and 1440 is refused.
 */
const minute = z.number().int().min(0).max(1439);
/**
 * Start and end are not compared with each other, so a window over midnight such as 1320 to 120
 * passes. The switch and the topic are missing on purpose of the schema: zod drops them here, and
 * they have endpoints of their own below.
 */
const pumpChanges = z
  .object({
    pumpMode: values(PUMP_MODES),
    activeWindowPreset: values(PUMP_WINDOW_PRESETS),
    activeWindowStart: minute,
    activeWindowEnd: minute,
    maxDailyTriggers: z.number().int().min(1).max(ROUNDS_LIMIT),
    language: values(PUMP_LANGUAGES),
  })
  .partial();

/** `stored` with what was added to `before`, and without what was taken out of it. */
function mergeLists(before: string[], after: string[], stored: string[]): string[] {
  // Someone is dropped when the caller had them in `before` and no longer in `after`. An entry
  // that the caller never saw is in neither list and stays.
  const isKept = (userID: string) => after.includes(userID) || !before.includes(userID);
  // With before [ben, dana], after [ben, dana, alice] and stored [dana], the first part keeps dana
  // and the second adds alice. Ben does not come back, because he was in `before` and so is no
  // addition. The Set removes whoever was added from two sides.
  return [...new Set([...stored.filter(isKept), ...after.filter((userID) => !before.includes(userID))])];
}

/** Purposes, modes and the like stay as they come: a newer app may know more of them. */
const replyConfig = z
  .object({
    enabled: z.boolean(),
    proactiveEnabled: z.boolean(),
    personaName: text(name),
    personaAge: age,
    personaGender: word,
    character: word,
    purpose: word,
    backgroundStory: text(story),
    mode: word,
    language: word,
    languageAbility,
    userList: z.array(id).max(USERS_MAX),
    /** the list that `userList` was made from */
    userListBefore: z.array(id).max(USERS_MAX),
    personaTemplateID: id,
    personaCore: text(long),
    personaMotivations: text(long),
    personaFlaws: text(long),
    personaTraits: traits,
    personaDialogueStyle: text(long),
    personaCatchphrase: text(catchphrase),
    personaExampleDialogue: examples,
    personaKnowledgeBoundary: text(long),
    personaRelationshipStage: word,
    businessNotes: text(businessNotes),
  })
  .partial();

/**
 * Not partial, unlike `replyConfig`: adding and updating a template both need all of these fields.
 */
const templateBody = z.object({
  lang: z.enum(['zh', 'en']),
  name: text(name),
  age,
  gender: word,
  character: word,
  core: text(long),
  motivations: text(long),
  flaws: text(long),
  personality: traits,
  dialogueStyle: text(long),
  catchphrase: text(catchphrase),
  backstory: text(story),
  exampleDialogue: examples,
  knowledgeBoundary: text(long),
  topics: z.array(z.enum(PERSONA_TOPICS)).max(PERSONA_TOPICS.length),
  relationshipStage: word,
  languageAbility,
});

const groupBody = z.object({ groupID: id });

export function addAiEndpoints(platform: Platform, { admin }: Endpoints): void {
  const { db } = platform;

  // Wraps `admin` so that the right is looked up in the database on each call. A right that is
  // withdrawn therefore ends with the next request, even while the session goes on.
  const operator = <Body, Data>(path: string, schema: ZodType<Body>, answer: (body: Body, caller: Caller) => Data) =>
    admin(path, schema, (body, caller) => {
      if (!isAiOperator(db, caller.userID)) throw notAllowed('Only for AI operators');
      return answer(body, caller);
    });

  const pausedOf = (userID: string) => ({ state: aiSettingsOf(db, userID).isPaused ? 'operator' : 'none' });

  // Registered with `admin` and not `operator`, so that an admin without the right gets
  // `isOperator: false` instead of a refusal.
  admin('/manager/ai/overview', z.object({}), (_, { userID }) => {
    // Inside this handler `replyConfig` is the stored configuration and hides the schema of the
    // same name. It is null until the first save.
    const { replyConfig } = aiSettingsOf(db, userID);
    const accounts = aiAccountsOf(db, userID);
    return {
      isOperator: isAiOperator(db, userID),
      paused: pausedOf(userID),
      today: countToday(platform, userID),
      accounts: { active: accounts.filter(({ isActive }) => isActive).length, total: accounts.length },
      aiReply: {
        enabled: replyConfig?.enabled === true,
        configured: replyConfig !== null,
        purpose: replyConfig?.purpose ?? 'auto',
      },
      groups: ownGroups(platform, userID),
      recent: listActivity(platform, userID, { limit: RECENT }).items,
    };
  });

  // The default makes sure that `listActivity` gets a limit. Kinds are plain words and not an
  // enum, so an unknown kind is no error at this point.
  operator(
    '/manager/ai/activity/list',
    z.object({
      kinds: z.array(word).max(10).optional(),
      aiUserID: id.optional(),
      groupID: id.optional(),
      cursor: z.string().max(100).optional(),
      limit: z.number().int().min(1).max(100).default(20),
    }),
    (query, { userID }) => listActivity(platform, userID, query),
  );
  operator('/manager/ai/activity/delete', z.object({ id }), (body, { userID }) =>
    deleteActivity(platform, userID, body.id),
  );
  // `pausedOf` reads the settings again, so it has to come after `pauseAi` for the answer to show
  // the new state.
  operator('/manager/ai/pause', z.object({ paused: z.boolean() }), ({ paused }, { userID }) => {
    pauseAi(db, userID, paused);
    return { paused: pausedOf(userID) };
  });

  operator('/manager/zombie/list', z.object({}), (_, { userID }) => ({
    accounts: listAiAccounts(platform, userID),
    permission: creationRights(platform, userID),
  }));
  // Without a count the full quota is asked for. A repeated `requestID` gets the first result
  // again and creates nothing more, which lets a client retry after a broken connection.
  operator(
    '/manager/zombie/create_all',
    z.object({
      count: z.number().int().min(1).max(ZOMBIE_QUOTA_DEFAULT).default(ZOMBIE_QUOTA_DEFAULT),
      requestID: requestIDField,
    }),
    async ({ count, requestID }, { userID }) => ({
      total: await createAiAccounts(platform, userID, count, requestID),
      warnings: [],
    }),
  );
  // Both the body and the caller have a `userID`. The one in the body is the AI account and is
  // renamed, so that it can't be mixed up with the operator's.
  operator(
    '/manager/zombie/update',
    zombieChanges.extend({ userID: id }),
    ({ userID: accountID, ...changes }, { userID }) => updateAiAccount(platform, userID, accountID, changes),
  );
  operator('/manager/zombie/retire', z.object({ userID: id }), (body, { userID }) =>
    retireAiAccount(platform, userID, body.userID),
  );

  // The result of `requireOwnGroup` is not used: it refuses by throwing, so it must stand before
  // anything that reads or changes the group. The same holds for the three endpoints below.
  operator('/manager/group/pump_config/get', groupBody, ({ groupID }, { userID }) => {
    requireOwnGroup(platform, groupID, userID);
    return pumpConfigOf(platform, groupID, userID);
  });
  // The configuration is read back after the change, so the answer also holds the fields that the
  // request left out.
  operator(
    '/manager/group/pump_config/set',
    pumpChanges.extend({ groupID: id }),
    ({ groupID, ...changes }, { userID }) => {
      requireOwnGroup(platform, groupID, userID);
      changePump(platform, groupID, userID, changes);
      return pumpConfigOf(platform, groupID, userID);
    },
  );
  operator(
    '/manager/group/pump_switch',
    groupBody.extend({ isPumping: z.boolean() }),
    ({ groupID, isPumping }, { userID }) => {
      requireOwnGroup(platform, groupID, userID);
      changePump(platform, groupID, userID, { isPumping });
    },
  );
  // The limit applies to the text as sent, and trimming follows. A topic of spaces alone thus
  // passes and is handed on as an empty text.
  operator(
    '/manager/group/pump_topic',
    groupBody.extend({ pumpTopic: text(PUMP_TOPIC_MAX) }),
    ({ groupID, pumpTopic }, { userID }) => {
      requireOwnGroup(platform, groupID, userID);
      changePump(platform, groupID, userID, { pumpTopic: pumpTopic.trim() });
    },
  );

  operator('/manager/ai_config/get', z.object({}), (_, { userID }) => aiSettingsOf(db, userID).replyConfig ?? {});
  operator('/manager/ai_config/save', replyConfig, ({ userListBefore, ...changes }, { userID }) => {
    // `peopleOf` is a const declared further down. That works because this runs on a request,
    // after `addAiEndpoints` has initialised it; a call during registration would throw.
    const own = new Set(peopleOf(userID).map((person) => person.userID));
    // Without a `userList` there is nothing to check, and an empty list passes. `userListBefore`
    // is not checked, as it serves the merge and is not stored.
    const invalidUserIDs = changes.userList?.filter((personID) => !own.has(personID)) ?? [];
    // One foreign ID refuses the whole save, before anything is written, and the IDs go back to
    // the client.
    if (invalidUserIDs.length > 0) throw new Refusal(1001, 'Not among your users', { invalidUserIDs });
    const stored = aiSettingsOf(db, userID).replyConfig;
    const { userList } = changes;
    // Merging needs both lists, a stored list and an unchanged mode. When the mode changes from
    // exclude to include, the same names mean the opposite, so the new list replaces the old one
    // as it is.
    if (userList && userListBefore && stored?.userList && stored.mode === changes.mode) {
      changes.userList = mergeLists(userListBefore, userList, stored.userList);
    }
    // Fields that were not sent keep their stored value, while nested ones such as `personaTraits`
    // are replaced whole. A null `stored` spreads to nothing. There is no `await` between reading
    // and writing, so no other request of this process comes in between.
    storeReplyConfig(db, userID, { ...stored, ...changes });
  });

  operator('/manager/reply_persona/templates', templateBody.pick({ lang: true }), ({ lang }, { userID }) => ({
    items: templatesFor(db, userID, lang),
  }));
  operator('/manager/reply_persona/templates/add', templateBody, ({ lang, ...texts }, { userID }) => ({
    templateID: addTemplate(db, userID, lang, texts),
  }));
  // The schema asks for `lang`, but it is taken out here, so an update hands no language to
  // `updateTemplate`.
  operator(
    '/manager/reply_persona/templates/update',
    templateBody.extend({ templateID: id }),
    ({ templateID, lang: _, ...texts }, { userID }) => {
      updateTemplate(db, userID, templateID, texts);
      return { templateID };
    },
  );
  operator('/manager/reply_persona/templates/delete', z.object({ templateID: id }), ({ templateID }, { userID }) =>
    deleteTemplate(db, userID, templateID),
  );

  /** The people of the operator's own organisation. */
  const peopleOf = (userID: string) =>
    db.all<{ userID: string; nickname: string; faceURL: string }>(
      `select userID, nickname, faceURL from users where tenantID = ? and kind = 'person' and state <> 'deleted'
       and userID <> ? order by userID`,
      findUser(db, userID)?.tenantID ?? '',
      userID,
    );

  operator(
    '/manager/search_users',
    z.object({
      keyword: z.string().max(200),
      pageNumber: z.number().int().min(1),
      showNumber: z.number().int().min(1).max(100),
    }),
    ({ keyword, pageNumber, showNumber }, { userID }) => {
      const wanted = keyword.trim();
      // An empty keyword matches everybody, which lists all people page by page. IDs are compared
      // exactly, with upper and lower case; nicknames go through `containsWords`.
      const found = peopleOf(userID).filter(
        (person) => person.userID.includes(wanted) || containsWords(person.nickname, wanted),
      );
      // Pages count from 1: page 2 with 20 per page is slice(20, 40). A page past the end is an
      // empty list. The query's order by userID keeps the pages steady.
      return { users: found.slice((pageNumber - 1) * showNumber, pageNumber * showNumber) };
    },
  );

  operator('/manager/compose_defaults', z.object({}), () => ({ aiCommentDefaultOn: true }));
}
