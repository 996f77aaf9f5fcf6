/*
 * Rows written in older forms must still work after the upgrade step. Each test fills tables of
 * the earlier shape, upgrades them, then asks through the same functions that the server uses. One
 * covers security answers, the other phone numbers.
 */
import { openDatabase } from '@platform/server/database';
import { oneFormForEach, upgradeTables } from '@platform/server/tableSteps';
import { expect, test } from 'vitest';
import { failureTables } from './failures';
import { hashSecret } from './secrets';
import { hashAnswer, requireAnswer, securityTables, storeAnswer } from './security';
import { findByAccount, findByPhone, userTables } from './users';

/** Tables as they were before answers and phone numbers had one form. */
function openOlderDatabase() {
  const db = openDatabase(':memory:');
  db.exec(`${userTables}${failureTables}
    create table security (userID text primary key, questionID integer not null, answerHash text not null) strict`);
  return db;
}

test('an answer is right whatever keyboard writes it, also one that was stored as it was written', async () => {
  const db = openOlderDatabase();
  db.run("insert into security values ('old', 1, ?)", await hashSecret("josé o'brien"));
  upgradeTables(db, [oneFormForEach]);
  // The security table exists already, so this leaves it alone and adds only answerUses; the
  // column isLettersOnly has to come from the upgrade.
  db.exec(securityTables);
  storeAnswer(db, 'new', 1, await hashAnswer(1, "José O'Brien"));
  // The tally's name contains the answer, so wrong answers don't use up the tries of right ones.
  const isRight = (userID: string, answer: string) =>
    requireAnswer(db, { userID, tries: `${userID} ${answer}` }, 1, answer).then(
      () => true,
      () => false,
    );
  // Must come before the loop: the old hash fits only the answer as written, accent and apostrophe
  // included. This success stores the hash of the letters alone, "joseobrien", which the other
  // spelling then matches.
  expect(await isRight('old', "José O'Brien")).toBe(true);
  for (const userID of ['old', 'new']) {
    expect([await isRight(userID, 'Jose  O’Brien.'), await isRight(userID, 'Jose Brien')]).toEqual([true, false]);
  }
  // An emoji has neither letters nor digits, so the trimmed answer itself is compared; otherwise
  // all such answers would be equal.
  storeAnswer(db, 'new', 1, await hashAnswer(1, '🐶'));
  expect([await isRight('new', '🐶 '), await isRight('new', '🐱')]).toEqual([true, false]);
});

test('one phone number has one form; two accounts that meet in it both stay', () => {
  const db = openOlderDatabase();
  const add = (userID: string, phoneNumber: string) =>
    db.run(
      "insert into users (userID, pwHash, nickname, areaCode, phoneNumber, createdAt) values (?, '', '', '+44', ?, 0)",
      userID,
      phoneNumber,
    );
  add('alone', '07700900456');
  // Without the leading zero both numbers are the same. Typed at sign-in, it finds both accounts,
  // while findByPhone still tells them apart by the form each was stored in.
  add('first', '07700900789');
  add('second', '7700900789');
  upgradeTables(db, [oneFormForEach]);
  const found = (typed: string) => findByAccount(db, typed).map(({ userID }) => userID);
  for (const typed of ['7700900456', '07700900456', '+447700900456', '+4407700900456', '00447700900456']) {
    expect(found(typed), typed).toEqual(['alone']);
  }
  expect(found('07700900789').sort()).toEqual(['first', 'second']);
  expect(findByPhone(db, '+44', '07700900789')?.userID).toBe('first');
  expect(findByPhone(db, '+44', '7700900789')?.userID).toBe('second');
  // whose user name is the own phone number is one person: two would count each wrong password twice
  db.run("update users set account = '07700900456' where userID = 'alone'");
  expect(found('07700900456')).toEqual(['alone']);
});
