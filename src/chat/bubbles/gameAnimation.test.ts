import { expect, test } from 'vitest';
import type { ImMessage } from '@/im/types';
import { gameOf } from './GameBubble';
import { diceRun, gameFaceAt, rpsRun, shouldAnimateGame } from './gameAnimation';

const thrown = (customType: number, data: unknown) =>
  ({ contentType: 110, customElem: { data: JSON.stringify({ customType, data }) } }) as ImMessage;

test.each([
  ['too high', 901, { value: 7 }, { game: 'dice', value: 6 }],
  ['a text', 901, { value: '2.6' }, { game: 'dice', value: 3 }],
  ['no value', 901, {}, { game: 'dice', value: 1 }],
  ['no number', 903, { value: 'paper' }, { game: 'rps', value: 0 }],
  ['a sticker', 902, { value: 1 }, undefined],
])('a throw: %s', (_, customType, data, expected) => {
  expect(gameOf(thrown(customType, data))).toEqual(expected);
});

test('every throw ends on its result', () => {
  const runs = [...[1, 2, 3, 4, 5, 6].map(diceRun), ...[0, 1, 2].map(rpsRun)];
  for (const run of runs) {
    expect(run.decelFaces.at(-1)).toBe(run.result);
    expect(gameFaceAt(run, run.loopMs + run.decelMs + run.popMs)).toBe(run.result);
  }
  const [die] = runs;
  expect(die && [0, 150, 999, 1000, 1100].map((elapsed) => gameFaceAt(die, elapsed))).toEqual([3, 5, 2, 4, 6]);
});

test('only a new message is thrown, and once', () => {
  const now = 1_000_000;
  expect(shouldAnimateGame('old', now - 5000, now)).toBe(false);
  expect(shouldAnimateGame('undated', undefined, now)).toBe(false);
  expect(shouldAnimateGame('new', now - 3000, now)).toBe(true);
  expect(shouldAnimateGame('new', now - 3000, now)).toBe(false);
});
