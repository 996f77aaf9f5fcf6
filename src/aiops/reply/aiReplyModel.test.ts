/*
 * Checks how a configuration is read, written back, sorted by people and compared. The inputs are
 * deliberately incomplete or malformed, since the parser has to cope with whatever arrives. No
 * store or server is involved.
 */
import { expect, test } from 'vitest';
import { classifyScopeIDs, draftsDiffer, parseAiReplyConfig, serializeAiReplyConfig } from './aiReplyModel';
import { normalizeLanguageAbility } from './languageAbility';
import { personaTemplatePayload } from './personaCard';

test('a configuration that was never saved reads as the defaults', () => {
  expect(parseAiReplyConfig({})).toMatchObject({
    enabled: false,
    proactiveEnabled: true,
    purpose: 'auto',
    mode: 'exclude',
    persona: { age: 25, gender: 'female', languageAbility: { native: 'zh', multilingual: true } },
  });
});

test('whatever the server sends is read, and unknown purposes go back as they came', () => {
  // The text 'true' is not the boolean and reads as false, and the number 7 is dropped from the
  // list of people.
  const draft = parseAiReplyConfig({
    proactiveEnabled: 'true',
    purpose: 'xyz',
    userList: ['a', 7],
    personaTraits: { warmth: 7, humor: 0.4, directness: '2' },
    personaExampleDialogue: [{ user: ' Hi ', ai: 5 }, null],
    language: 'en',
  });
  expect(draft).toMatchObject({ proactiveEnabled: false, userList: ['a'] });
  // A warmth of 7 is cut to 5 and a humor of 0.4 raised to 1; the text '2' and the missing energy
  // both become 3.
  expect(draft.persona.traits).toEqual({ warmth: 5, humor: 1, directness: 3, energy: 3 });
  expect(serializeAiReplyConfig(draft)).toMatchObject({
    purpose: 'xyz',
    language: 'en',
    personaExampleDialogue: [{ user: ' Hi ', ai: '' }],
  });
  // The example without an answer survives in the configuration but is left out of a template.
  expect(personaTemplatePayload(draft.persona, 'en').exampleDialogue).toEqual([]);
});

test('each language counts once, and the native one is no other', () => {
  // The native 'fr' gives way to 'zh', which then drops out of the others; the second 'en' is a
  // duplicate, and the level 'x' becomes 'basic'.
  const others = [{ lang: 'en', level: 'x' }, { lang: 'en' }, { lang: 'zh' }];
  expect(normalizeLanguageAbility({ native: 'fr', others })).toEqual({
    native: 'zh',
    others: [{ lang: 'en', level: 'basic' }],
    multilingual: false,
  });
});

test('people are told apart by what is known of them', () => {
  // c is owned and a friend, yet the refusal wins; d is simply not owned.
  const known = { owned: new Set(['a', 'b', 'c']), friends: new Set(['a', 'c']), rejected: ['c'] };
  expect(classifyScopeIDs(['a', 'b', 'c', 'd'], known)).toEqual({
    candidate: ['a'],
    ownedNotFriend: ['b'],
    notOwned: ['c', 'd'],
    unknown: [],
  });
});

test('drafts differ by the order of people, not by topics', () => {
  const draft = { ...parseAiReplyConfig({}), userList: ['a', 'b'] };
  expect(draftsDiffer(draft, { ...draft, persona: { ...draft.persona, topics: ['casual'] } })).toBe(false);
  expect(draftsDiffer(draft, { ...draft, userList: ['b', 'a'] })).toBe(true);
});
