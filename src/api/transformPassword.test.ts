/*
 * Compares `transformPassword` with Node's own SHA-256 as lowercase hex.
 */
import { createHash } from 'node:crypto';
import { expect, test } from 'vitest';
import { transformPassword } from './transformPassword';

// 55 bytes are the most that fit into one 64-byte block with the padding; 56 need a second.
test.each(['', 'abc', '雀铃 🐦 pass', 'x'.repeat(55), 'x'.repeat(56), 'x'.repeat(64), 'y'.repeat(1000)])(
  'gives the SHA-256 of %j',
  (password) => {
    expect(transformPassword(password)).toBe(createHash('sha256').update(password).digest('hex'));
  },
);
