import { expect, test } from 'vitest';
import { deleteBackward, insertAtSelection, insertMention, mentionTriggerIndex } from './textEdit';

const FAMILY = '👨‍👩‍👧';

test.each([
  ['a family goes as one', `hi ${FAMILY}!`, 3 + FAMILY.length, 3 + FAMILY.length, 'hi !', 3],
  ['a selection goes alone', 'one two', 3, 7, 'one', 3],
  ['nothing stands before the start', 'one', 0, 0, 'one', 0],
  ['a selection beyond the text', 'one', 2, 9, 'on', 2],
])('backspace: %s', (_, text, start, end, expected, caret) => {
  expect(deleteBackward(text, start, end)).toEqual({ text: expected, caret });
});

test.each([
  ['at the caret', 'ab', 1, 1, 'a🙂b', 3],
  ['in the place of the selection', 'one two', 0, 3, '🙂 two', 2],
  ['a selection beyond the text', 'ab', 1, 9, 'a🙂', 3],
])('insert: %s', (_, text, start, end, expected, caret) => {
  expect(insertAtSelection(text, start, end, '🙂')).toEqual({ text: expected, caret });
});

test.each([
  ['at the start', '', '@', 1, 0],
  ['after a space', 'hi ', 'hi @', 4, 3],
  ['after a Chinese word', '你好', '你好@', 3, 2],
  ['in the middle', 'hi you', 'hi @you', 4, 3],
  ['in an address', 'ann', 'ann@', 4, -1],
  ['pasted with more', 'hi ', 'hi @a', 5, -1],
  ['reached by deleting', 'hi @a', 'hi @', 4, -1],
])('an "@" %s', (_, before, text, caret, expected) => {
  expect(mentionTriggerIndex(before, text, caret)).toBe(expected);
});

test.each([
  ['takes the place of the "@"', 'hi @ there', 3, 'hi @Ann  there', 8],
  ['goes to the end when the "@" is gone', 'hi', 3, 'hi @Ann ', 8],
  ['needs no second space', 'hi ', 9, 'hi @Ann ', 8],
  ['stands alone in an empty text', '', 0, '@Ann ', 5],
])('a mention %s', (_, text, index, expected, caret) => {
  expect(insertMention(text, index, 'Ann')).toEqual({ text: expected, caret });
});
