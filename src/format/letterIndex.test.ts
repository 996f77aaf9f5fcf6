import { expect, test } from 'vitest';
import { groupByIndexLetter, indexLetterOf } from './letterIndex';
import { PINYIN_INITIALS } from './pinyinInitials';

test('every character of the range has its letter', () => {
  expect(PINYIN_INITIALS).toMatch(/^[A-HJ-TW-Z]{20902}$/);
  expect(Array.from('一丁七万丈三下不丑专丕', indexLetterOf).join('')).toBe('YDQWZSXBCZP');
});

test.each([
  ['words read differently', ['重庆火锅', '厦门大学', '廈門', '乐器行', '单于'], 'CXXYC'],
  ['the same characters elsewhere', ['重', '厦', '乐乐'], 'ZSL'],
  ['Latin names of any case', ['alice', 'Alice', 'ALICE'], 'AAA'],
  ['letters with a place of their own', ['ıvan', 'ſam', '〇〇七'], 'ISL'],
  ['everything else', ['Ａlice', '3D Studio', '😀', 'Émile', 'ゆき', '', '𠮷野'], '#######'],
])('%s', (_, names, letters) => {
  expect(names.map(indexLetterOf).join('')).toBe(letters);
});

test('groups follow the alphabet, "#" last, and so do the names in them', () => {
  const names = ['9 lives', 'Zoe', 'bo', '安娜', 'Ben', 'Ann', '张', 'Äneas'];
  expect(groupByIndexLetter(names, (name) => name)).toEqual([
    { letter: 'A', items: ['安娜', 'Ann'] },
    { letter: 'B', items: ['Ben', 'bo'] },
    { letter: 'Z', items: ['张', 'Zoe'] },
    { letter: '#', items: ['9 lives', 'Äneas'] },
  ]);
});
