/*
 * Checks the helpers that count, clean and choose texts: visible characters, names, file names and
 * links. The tests work on literal input and share no state, only one joined emoji. Several feed
 * in what a peer or server might send, such as blank names, values that are no text, or a link
 * with a very long tail.
 */
import { expect, test } from 'vitest';
import { fileExtension, isDangerousFileName, safeDownloadName, safeFileName } from './fileNames';
import { findLinks, webLinksOf } from './findLinks';
import { countGraphemes, firstGrapheme, splitGraphemesFallback, truncateGraphemes } from './graphemes';
import { resolveMediaUrl } from './mediaUrl';
import { formatNameList, groupNameFromDismissNotice, isDeletedUser, resolveDisplayName } from './names';
import { hasBidiControl, isBlankName, toSingleLine } from './text';

/**
 * Seven code points, held together by two zero-width joiners, that show as one character.
 */
const FAMILY = '👩🏽‍🤝‍👨🏻';

test('characters are counted as people see them', () => {
  // A flag, the joined people and a letter with its combining accent: three to the eye, eleven in
  // code points.
  expect(countGraphemes(`🇩🇪${FAMILY}e\u0301`)).toBe(3);
  expect(countGraphemes('🇩🇪', 'codepoint')).toBe(2);
  expect(truncateGraphemes(`a${FAMILY}b`, 2)).toBe(`a${FAMILY}`);
  expect(truncateGraphemes('abc', 0)).toBe('abc');
  // long texts are taken in pieces, which must not cut a character
  const long = `x${FAMILY.repeat(400)}${'🇩🇪'.repeat(400)}a${'\u0301'.repeat(900)}`;
  // 1 + 400 + 400 + 1: the 900 accents all belong to the one letter before them.
  expect(countGraphemes(long)).toBe(802);
  expect(['Ann', 'e\u0301a', '陈晨', `${FAMILY}a`, ''].map(firstGrapheme)).toEqual([
    'A',
    'e\u0301',
    '陈',
    FAMILY,
    undefined,
  ]);
});

test.each([
  ['two flags and a lone half', '🇩🇪🇫🇷🇬', ['🇩🇪', '🇫🇷', '🇬']],
  ['joined people with skin tones', FAMILY, [FAMILY]],
  ['a keycap', '1\ufe0f\u20e3x', ['1\ufe0f\u20e3', 'x']],
  ['a joiner at the end', 'a\u200d', ['a\u200d']],
  ['line ends', '\r\n\n', ['\r\n', '\n']],
])('without a segmenter, %s stay together', (_, text, clusters) => {
  expect(splitGraphemesFallback(text)).toEqual(clusters);
});

test('names that show nothing are blank', () => {
  // trim() leaves the filler U+3164 in place; isInvisibleOnly finds it by its range.
  expect(['', '  ', 'null', 'undefined', '\u3164\u3164', undefined].every(isBlankName)).toBe(true);
  expect(isBlankName('Ann')).toBe(false);
  expect(hasBidiControl('pay\u202eAnn')).toBe(true);
  expect(toSingleLine('a\r\n\tb')).toBe('a b');
});

test('the name of a person', () => {
  const texts = { official: 'Official', deleted: 'Deleted', unknown: 'Unknown' };
  const nameOf = (user: Parameters<typeof resolveDisplayName>[0]) => resolveDisplayName(user, texts);
  expect(nameOf({ userID: '10000', nickname: 'x' })).toBe('Official');
  expect(nameOf({ remark: '  ', nickname: ' Ann ' })).toBe('Ann');
  expect(nameOf({ nickname: 'Ann', ex: '{"vrelDeleted":true}' })).toBe('Deleted');
  expect(nameOf({ nickname: 'null' })).toBe('Unknown');
  expect(isDeletedUser({ showName: ' UserNotFound' })).toBe(true);
  // This text starts with a brace and so reaches parseRecord; broken JSON must count as no mark,
  // not throw.
  expect(isDeletedUser({ ex: '{broken' })).toBe(false);
});

test('lists of names and the name of a dismissed group', () => {
  const more = (count: number) => `${count} more`;
  // The empty name is dropped before the rest is counted: 4 in total less 2 listed leaves 2 more.
  expect(formatNameList(['Ann', '', 'Ben'], 4, 'en-US', more)).toBe('Ann, Ben, and 2 more');
  const notice = { contentType: 1511, notificationElem: { detail: '{"group":{"groupName":" Hikers "}}' } };
  // The detail is JSON within JSON, so it takes a second parse to reach the name, which is then
  // trimmed.
  expect(groupNameFromDismissNotice(JSON.stringify(notice))).toBe('Hikers');
  expect(groupNameFromDismissNotice('null')).toBeUndefined();
});

test.each([
  ['con.txt', '_con.txt'],
  ['..a...', 'a'],
  ['a/b:c?.png', 'a_b_c_.png'],
  ['in\u202evoice.png', 'invoice.png'],
  [' . ', 'file'],
])('%j is saved as %j', (name, saved) => {
  expect(safeFileName(name)).toBe(saved);
});

test('what is no text counts as missing', () => {
  // The cast only quiets the compiler: at run time these are a number, an object and null.
  const sent = JSON.parse('[7, {}, null]') as string[];
  expect(sent.map((name) => safeFileName(name, 'photo'))).toEqual(['photo', 'photo', 'photo']);
  expect(sent.map((name) => safeDownloadName('/object/1.jpg', name))).toEqual(['file', 'file', 'file']);
  expect(sent.map(resolveMediaUrl)).toEqual(['', '', '']);
});

test('long names keep their extension, stored files theirs', () => {
  const long = safeFileName(`${'名'.repeat(300)}.png`);
  expect(long.endsWith('.png')).toBe(true);
  // Each of these signs takes 3 bytes in UTF-8, so 300 of them make 900; the limit checked is one
  // of bytes, not characters.
  expect(new TextEncoder().encode(long).length).toBeLessThanOrEqual(200);
  // Under /object/ the extension in the address replaces the one in the name; under /files/ the
  // name keeps its own.
  expect(safeDownloadName('https://host/object/b/1.jpg?x=1', 'photo.png')).toBe('photo.jpg');
  expect(safeDownloadName('https://host/files/1.jpg', 'photo.png')).toBe('photo.png');
  expect(safeDownloadName('/object/1.exe', 'photo')).toBe('photo.exe');
});

test('files that run as programs', () => {
  expect(['a.tar.EXE', 'run.sh. ', 'x/y.apk'].every(isDangerousFileName)).toBe(true);
  expect(['.bashrc', 'exe.', 'notes.txt'].some(isDangerousFileName)).toBe(false);
  expect(fileExtension('C:\\dir.d\\name')).toBe('');
});

test('links end where the sentence goes on', () => {
  // The bracket that closes (1) stays in the link because its partner is inside; the one after it
  // belongs to the sentence.
  const found = findLinks('See (https://a.io/x(1)), mail ann.b@c.co or shop.example.com/sale! not a.b or v1.2');
  expect(found.map(({ type, text }) => `${type} ${text}`)).toEqual([
    'url https://a.io/x(1)',
    'email ann.b@c.co',
    'url shop.example.com/sale',
  ]);
  expect(webLinksOf('https://, x@y.de')).toEqual([]);
  expect(findLinks('a.io b.io/?c.io').map(({ start, end }) => [start, end])).toEqual([
    [0, 4],
    [5, 15],
  ]);
});

test('a link with very much behind it holds up nobody', () => {
  // 100,000 closing signs follow the link; trimming that scanned the whole tail again for each of
  // them would take quadratic time.
  expect(webLinksOf(`https://a.io${').]'.repeat(50_000)}`)).toEqual(['https://a.io']);
});
