import { describe, expect, test } from 'vitest';
import {
  pinnedBarSegments,
  pinnedBarTitleOf,
  pinPreviewText,
  pinTypeFor,
  previousPinIndex,
  sortPins,
} from './pinHelpers';

test('pins stand in the order of their messages', () => {
  const pins = [
    { messageID: 'd', messageSendTime: 5, messageSeq: 2 },
    { messageID: 'c', messageSendTime: 5, messageSeq: 1 },
    { messageID: 'b', messageSendTime: 5, messageSeq: 1 },
    { messageID: 'a' },
  ];
  expect(
    sortPins(pins)
      .map(({ messageID }) => messageID)
      .join(''),
  ).toBe('abcd');
});

describe('the bar over the chat', () => {
  test('goes from the newest pin to the oldest and begins again', () => {
    expect([2, 1, 0, -1, 9].map((index) => previousPinIndex(index, 3))).toEqual([1, 0, 2, 2, 1]);
    expect(previousPinIndex(0, 0)).toBe(0);
  });

  test('numbers all but the newest', () => {
    expect(pinnedBarTitleOf(2, 3)).toEqual({ key: 'pinnedBarTitle' });
    expect(pinnedBarTitleOf(0, 3)).toEqual({ key: 'pinnedBarTitleIndexed', values: { v1: 1 } });
  });

  test.each([
    [0, 0, 1, 0],
    [2, 3, 3, 2],
    [5, 12, 8, 3],
    [19, 20, 8, 7],
    [10, 20, 8, 4],
  ])('pin %i of %i: %i marks, number %i lit', (index, count, segments, active) => {
    expect(pinnedBarSegments(index, count)).toEqual({ segments, active });
  });

  test('says what is pinned in one line', () => {
    const body = 'Platform 4 \n   be there at 8:10 ';
    expect(pinPreviewText({ isGroup: true, senderName: 'Oskar', body })).toBe('Oskar: Platform 4 be there at 8:10');
    expect(pinPreviewText({ isGroup: true, senderName: 'Oskar', body: '' })).toBe('Oskar');
    expect(pinPreviewText({ isGroup: false, senderName: 'Oskar', body })).toBe('Platform 4 be there at 8:10');
  });
});

test.each([
  ['group', false, 1, false],
  ['group', true, 1, true],
  ['single', false, 0, false],
  ['single', true, 1, true],
  ['saved', true, 0, false],
] as const)('in a %s chat with the box %s', (kind, checked, pinType, notify) => {
  expect(pinTypeFor(kind, checked)).toEqual({ pinType, notify });
});
