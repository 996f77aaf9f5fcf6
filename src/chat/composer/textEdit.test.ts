import { expect, test } from 'vitest';
import { deleteBackward, insertAtSelection } from './textEdit';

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
