/*
 * Checks the legal texts and the functions that prepare them for display. The real documents are
 * compared across languages, so an edit made in only one of them fails here. The remaining tests
 * cover the choice of language, the date in distant time zones, and the package list, which gets
 * small made-up packages in place of the real ones.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { formatDate } from '@/format/time';
import { LEGAL_DOCUMENTS, type LegalKind } from './legalDocuments';
import { buildLicensesSections, getLegalDocument } from './legalText';

// Gives `TZ` back after each case, so that a stubbed zone doesn't reach the next test.
afterEach(() => vi.unstubAllEnvs());

// Kind, number of sections, and whether the headings carry numbers. Adding or removing a section
// means changing the count here.
test.each<[LegalKind, number, boolean]>([
  ['privacy', 9, true],
  ['terms', 10, true],
  ['licenses', 5, false],
])('%s reads alike in both languages', (kind, sectionCount, isNumbered) => {
  const { en, zh } = LEGAL_DOCUMENTS[kind];
  // One number per section, for example [6, 4, 1, 1, 1] for the notices. Comparing the arrays
  // finds a paragraph missing from one language even when the totals agree.
  const paragraphCounts = [en, zh].map(({ sections }) => sections.map(({ paragraphs }) => paragraphs.length));
  expect(paragraphCounts[0]).toEqual(paragraphCounts[1]);
  expect(en.sections).toHaveLength(sectionCount);
  // Counts the headings that begin with the number of their own position, so a skipped or repeated
  // number lowers the count.
  const numbered = (numberOf: (index: number) => string, language: 'en' | 'zh') =>
    LEGAL_DOCUMENTS[kind][language].sections.filter(({ heading }, index) => heading.startsWith(numberOf(index)));
  expect(numbered((index) => `${index + 1}. `, 'en')).toHaveLength(isNumbered ? sectionCount : 0);
  // The string supplies numerals for ten sections, index 0 to 9; an eleventh would find none and
  // fail.
  expect(numbered((index) => `${'一二三四五六七八九十'[index]}、`, 'zh')).toHaveLength(isNumbered ? sectionCount : 0);
});

// Upper case and a longer tag still count as Chinese; other languages, and none at all, fall back
// to English.
test.each([
  ['ZH-Hant-HK', 'zh'],
  ['en-GB', 'en'],
  ['fr', 'en'],
  [undefined, 'en'],
] as const)('a reader of %s gets the %s document', (language, expected) => {
  const [opening] = getLegalDocument('terms', language).sections;
  expect(opening).toEqual({ blocks: [LEGAL_DOCUMENTS.terms[expected].intro] });
});

// Zones on both sides of UTC. A date read as midnight UTC would already show as Oct 19 in Los
// Angeles.
test.each(['America/Los_Angeles', 'Asia/Shanghai', 'Pacific/Kiritimati'])('the date is the same day in %s', (zone) => {
  vi.stubEnv('TZ', zone);
  expect(formatDate(getLegalDocument('privacy', 'en').updatedMs, { locale: 'en' })).toBe('Oct 20, 2026');
  expect(getLegalDocument('licenses', 'en').updatedMs).toBeUndefined();
});

test('the package list names the packages under an LGPL license', () => {
  const texts = { title: 'Packages', intro: 'All of them.', lgplNote: (names: string) => `LGPL: ${names}` };
  const react = { name: 'react', version: '19.3.1', license: 'MIT' };
  const heic = { name: 'heic-to', version: '1.5.2', license: 'LGPL-3.0' };
  // Takes the blocks of the single section that is built, for whichever packages a case passes.
  const listOf = (...packages: (typeof react)[]) => buildLicensesSections(texts, packages)[0]?.blocks;
  expect(listOf(react)).toEqual(['All of them.', { list: ['react 19.3.1 — MIT'] }]);
  // The note comes at index 1, between the intro and the list, and leaves out `react`, which is
  // MIT.
  expect(listOf(heic, react)?.[1]).toBe('LGPL: heic-to');
});
