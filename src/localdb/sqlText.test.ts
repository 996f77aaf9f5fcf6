import { expect, test } from 'vitest';
import { insertSql, updateSql } from './sqlText';

test.each([
  ['a column that is more than a name', [{ 'ex = 1; --': 1 }]],
  ['a record as value', [{ ex: {} }]],
  ['a column that the first row lacks', [{ ex: 1 }, { ex: 1, seq: 1 }]],
  ['a column that a later row lacks', [{ ex: 1, seq: 1 }, { ex: 1 }]],
])('no statement is made of %s', (_, rows) => {
  expect(() => insertSql('t', rows)).toThrow();
});

test('values are written as what they are', () => {
  const row = { a: "it''s", b: 1.5, c: true, d: null };
  expect(insertSql('t', [row])).toBe("INSERT INTO 't' (a, b, c, d) VALUES ('it''s', 1.5, TRUE, NULL)");
  expect(updateSql('t', row, 'a = 1')).toBe("UPDATE 't' SET a = 'it''s', b = 1.5, c = TRUE, d = NULL WHERE a = 1");
});
