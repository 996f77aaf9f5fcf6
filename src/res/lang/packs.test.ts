import { gzipSync } from 'node:zlib';
import { expect, test } from 'vitest';
import { flattenKeys, mergeMobileKeys } from './mergeMobileKeys';
import * as en from './pack.en';
import * as zh from './pack.zh';

type Pack = typeof en | typeof zh;

const textsOf = ({ translation, mobile }: Pack): [key: string, text: string][] => [
  ...flattenKeys(translation),
  ...Object.entries(mobile),
];

const english = textsOf(en);
const chinese = textsOf(zh);

/** Keys of the texts that a check finds faulty. */
const faulty = (check: (en: string, zh: string, key: string) => boolean) =>
  english.filter(([key, text], index) => check(text, chinese[index]?.[1] ?? '', key)).map(([key]) => key);

const placeholdersOf = (text: string) => [...text.matchAll(/\{\{(.*?)\}\}/g)].map(([, name]) => name).sort();

/** Words that Chinese texts write in Latin letters. */
const LATIN_NAMES =
  /Vrelmoot|English|Windows|Linux|iOS|Safari|Web[Pp]|WEBP|HEIC|JPE?G|PNG|GIF|MP4|MOV|HTTPS|LGPL|API|App|\b(?:Mac|AI|ID|MB|[A-D])\b/g;
const hasEnglishWords = (text: string) =>
  /[A-Za-z]/.test(text.replace(/\{\{.*?\}\}|<\/?accent>/g, '').replace(LATIN_NAMES, ''));

test('both packs hold the same keys in the same order', () => {
  expect(chinese.map(([key]) => key)).toEqual(english.map(([key]) => key));
  expect(english.length, 'no text got lost').toBeGreaterThanOrEqual(2069 + 2072);
});

test.each<[string, Parameters<typeof faulty>[0]]>([
  ['no text is missing', (en, zh) => !en.trim() || !zh.trim()],
  ['no text is only its key', (en, _, key) => /[a-z][A-Z_.]\w/.test(en) && key.endsWith(en)],
  ['no English is left in the Chinese pack', (_, zh) => hasEnglishWords(zh)],
  ['no Chinese stands in the English pack but names of languages', (en, zh) => /\p{Script=Han}/u.test(en) && en !== zh],
  ['both languages take the same values', (en, zh) => `${placeholdersOf(en)}` !== `${placeholdersOf(zh)}`],
  ['no value stands twice', (en) => new Set(placeholdersOf(en)).size < placeholdersOf(en).length],
])('%s', (_, check) => {
  expect(faulty(check)).toEqual([]);
});

test('a text for one has a text for more', () => {
  const keys = new Set(english.map(([key]) => key));
  const plain = (key: string) => key.replace(/_one$/, '');
  expect(
    faulty((_en, _zh, key) => !keys.has(plain(key)) && key.endsWith('_one') && !keys.has(`${plain(key)}_other`)),
  ).toEqual([]);
});

test('every mobile text that the code asks for by name is there', () => {
  const sources = import.meta.glob<string>('/src/**/*.{ts,tsx}', { query: '?raw', import: 'default', eager: true });
  const asked = Object.values(sources).flatMap((source) => [...source.matchAll(/\btMobile\(\s*'([^']+)'/g)]);
  const isThere = (key = '') => ['', '_one', '_other'].some((form) => Object.hasOwn(en.mobile, key + form));
  expect(asked.length).toBeGreaterThan(0);
  expect(asked.map(([, key]) => key).filter((key) => !isThere(key))).toEqual([]);
});

test('a key of both mobile tables stops the pack and is named', () => {
  const flat = { 'session.end.ok': 'OK', retry: 'Retry' };
  expect(mergeMobileKeys(flat, { session: { bar: 'Offline' }, contacts: {} }, 'en')).toEqual({
    ...flat,
    'session.bar': 'Offline',
  });
  expect(() => mergeMobileKeys(flat, { session: { end: { ok: 'Sign in again' } } }, 'zh')).toThrow(
    /zh.*"session\.end\.ok"/,
  );
});

test('both packs together stay under 180 KB compressed', () => {
  const size = (pack: Pack) => gzipSync(JSON.stringify({ ...pack })).length;
  expect(size(en) + size(zh)).toBeLessThan(180_000);
});
