import type { ImMessage } from '@/im/types';

/** Rows that are drawn, laid out and painted together: a list of thousands grows as easily as a short one. */
export interface RowBlock {
  /** grows from the oldest block to the newest */
  key: number;
  rows: readonly ImMessage[];
}

const BLOCK_ROWS = 8;

const hasSameRows = (a: readonly ImMessage[], b: readonly ImMessage[]) =>
  a.length === b.length && a.every((row, index) => row === b[index]);

/**
 * Puts the rows into blocks, oldest first. A row stays in the block where it was, and a block that is the same stays
 * the same object. Rows that are added at an end of the list begin new blocks there, and so do those of another part of
 * the chat: the browser remembers how high a block was.
 */
export function blocksOf(rows: readonly ImMessage[], known: readonly RowBlock[]): RowBlock[] {
  const keys = new Map<string, number>();
  for (const block of known) for (const { clientMsgID } of block.rows) keys.set(clientMsgID, block.key);
  const keyOf = (row: ImMessage | undefined) => row && keys.get(row.clientMsgID);
  const isKnown = (row: ImMessage) => keys.has(row.clientMsgID);
  const last = rows.findLastIndex(isKnown);
  const lead = last < 0 ? rows.length : rows.findIndex(isKnown);
  const firstKey = keyOf(rows[lead]) ?? known[0]?.key ?? 0;

  const blocks: { key: number; rows: ImMessage[] }[] = [];
  for (const [index, row] of rows.entries()) {
    const block = blocks.at(-1);
    let key = keyOf(row) ?? block?.key ?? 0;
    if (index < lead) key = firstKey - Math.ceil((lead - index) / BLOCK_ROWS);
    else if (block && index > last && block.rows.length >= BLOCK_ROWS) key = block.key + 1;
    // a row that has changed places goes with its new neighbours
    if (block && key <= block.key) block.rows.push(row);
    else blocks.push({ key, rows: [row] });
  }
  const before = new Map(known.map((block) => [block.key, block]));
  return blocks.map((block) => {
    const same = before.get(block.key);
    return same && hasSameRows(same.rows, block.rows) ? same : block;
  });
}
