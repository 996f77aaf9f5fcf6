/*
 * Checks the database wrapper on in-memory SQLite where a failure could spread: a value the driver
 * cannot bind, a transaction that SQLite ends itself, and a task that throws after the commit.
 */
import { expect, test, vi } from 'vitest';
import { openDatabase } from './database';

test('a value that the driver cannot take fails alone', () => {
  const db = openDatabase(':memory:');
  // Parsing hides the boolean from the type checker, so that it gets as far as `bindable`.
  const forged: unknown = JSON.parse('true');
  expect(() => db.get('select ?', forged as string)).toThrow(TypeError);
  db.close();
});

test('goes on after a failure for which SQLite has rolled back by itself, as on a full disk', () => {
  const db = openDatabase(':memory:');
  db.exec('create table t (id integer primary key); insert into t values (1)');
  // `or rollback` ends the outer transaction and its savepoint at once, so neither `transact` may
  // roll back again, and the depth must return to 0.
  expect(() => db.transact(() => db.transact(() => db.run('insert or rollback into t values (1)')))).toThrow(/UNIQUE/);
  let told = 0;
  db.transact(() => {
    db.run('insert into t values (2)');
    db.afterCommit(() => {
      told = db.all('select * from t').length;
    });
  });
  expect(told).toBe(2);
  db.close();
});

test('what fails after a commit neither undoes it nor keeps the rest from happening', () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  const db = openDatabase(':memory:');
  const told = vi.fn();
  const stored = db.transact(() => {
    db.afterCommit(() => {
      throw new Error('a file that cannot be deleted');
    });
    db.afterCommit(told);
    return 'stored';
  });
  expect([stored, told.mock.calls.length, log.mock.calls.length]).toEqual(['stored', 1, 1]);
  log.mockRestore();
  db.close();
});
