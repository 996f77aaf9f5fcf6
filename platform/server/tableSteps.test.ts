import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { openDatabase } from './database';
import { IM_TABLES } from './im/tables';
import { TABLES } from './main';
import { addColumn, upgradeTables } from './tableSteps';

const withMood = (db: ReturnType<typeof openDatabase>) => addColumn(db, 'people', "mood text not null default 'calm'");

test('an older data folder gets the new column once and keeps its rows; a new one is made whole', () => {
  const old = openDatabase(':memory:');
  old.exec("create table people (name text); insert into people values ('Ann')");
  upgradeTables(old, [withMood]);
  old.run("update people set mood = 'glad'");
  const failing = () => {
    throw new Error('ran twice');
  };
  upgradeTables(old, [failing]);
  expect(old.all('select name, mood from people')).toEqual([{ name: 'Ann', mood: 'glad' }]);
  expect(() => upgradeTables(old, [])).toThrow(/newer/);

  const fresh = openDatabase(':memory:');
  upgradeTables(fresh, [failing]);
  upgradeTables(fresh, [failing]);
});

test('a step that fails leaves the folder as it was, for the next start to try again', () => {
  const db = openDatabase(':memory:');
  db.exec('create table people (name text)');
  const broken = () => {
    withMood(db);
    throw new Error('disk full');
  };
  expect(() => upgradeTables(db, [broken])).toThrow('disk full');
  upgradeTables(db, [withMood]);
  expect(db.all('select mood from people')).toEqual([]);
});

test('the first data folders get every table and column that new ones have', () => {
  const columnsOf = (db: ReturnType<typeof openDatabase>) =>
    db.all(
      `select t.name as "table", group_concat(c.name) as columns from sqlite_master t, pragma_table_info(t.name) c
       where t.type = 'table' and t.name <> 'sqlite_sequence' group by t.name order by t.name`,
    );
  const old = openDatabase(':memory:');
  old.exec(readFileSync(new URL('firstTables.sql', import.meta.url), 'utf8'));
  upgradeTables(old);
  const fresh = openDatabase(':memory:');
  for (const tables of [...TABLES, IM_TABLES]) fresh.exec(tables);
  expect(columnsOf(old)).toEqual(columnsOf(fresh));
});
