import { expect, test } from 'vitest';
import type { ImMessage } from '@/im/types';
import { blocksOf, type RowBlock } from './rowBlocks';

const message = (n: number) => ({ clientMsgID: `m${n}` }) as ImMessage;
const ALL = Array.from({ length: 60 }, (_, n) => message(n));
const stretch = (from: number, to: number) => ALL.slice(from, to + 1);
const shown = (blocks: RowBlock[]) =>
  blocks.map(({ rows }) => [rows[0], rows.at(-1)].map((row) => row?.clientMsgID.slice(1)).join('-')).join(' ');
const isInOrder = (blocks: RowBlock[]) => blocks.every(({ key }, n) => n === 0 || key > (blocks[n - 1]?.key ?? key));

/** The browser remembers a block's height: it must not be taken for that of other rows. */
const isReused = ({ key, rows }: RowBlock, known: RowBlock[]) =>
  known.some((before) => before.key === key && !before.rows.some((row) => rows.includes(row)));

const first = blocksOf(stretch(20, 39), []);

test.each([
  ['older rows', stretch(12, 39), '12-19 20-23 24-31 32-39'],
  ['a new message after a full block', stretch(20, 40), '20-23 24-31 32-39 40-40'],
  ['fewer rows at both ends', stretch(22, 33), '22-23 24-31 32-33'],
  ['a row in the middle', [...stretch(20, 27), message(99), ...stretch(28, 39)], '20-23 24-31 32-39'],
  ['a deleted first row of a block', ALL.slice(20, 40).toSpliced(4, 1), '20-23 25-31 32-39'],
  ['a row that moved to the end', [...stretch(20, 22), ...stretch(24, 39), message(23)], '20-22 24-31 32-23'],
  ['another part of the chat', stretch(0, 9), '0-1 2-9'],
])('rows stay in their blocks: %s', (_, rows, expected) => {
  const blocks = blocksOf(rows, first);
  expect(shown(blocks)).toBe(expected);
  expect(blocks.flatMap((block) => block.rows)).toEqual(rows);
  expect(isInOrder(blocks)).toBe(true);
  expect(blocks.some((block) => isReused(block, first))).toBe(false);
});

test('only the block that has changed is another one', () => {
  const blocks = blocksOf(ALL.slice(20, 40).toSpliced(5, 1, message(25)), first);
  expect(blocks.map((block) => first.includes(block))).toEqual([true, false, true]);
});
