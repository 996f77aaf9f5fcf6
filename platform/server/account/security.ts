import type { Db } from '@platform/server/database';
import { Refusal } from '@platform/server/http/refusal';
import { ANSWER_GUARD, countFailure, forgiveFailures } from './failures';
import { hashSecret, isSecret } from './secrets';

export const securityTables = `
  create table if not exists security (
    userID text primary key, questionID integer not null, answerHash text not null
  ) strict;
`;

export const SECURITY_QUESTIONS = [
  'motherName',
  'primarySchool',
  'birthCity',
  'firstPetName',
  'favoriteMovie',
  'closestFriend',
  'firstJobCity',
  'favoriteTeacher',
].map((name, index) => ({ questionID: index + 1, i18nKey: `security.q.${name}` }));

const normalizeAnswer = (answer: string) => answer.trim().normalize('NFKC').toLowerCase();

export async function hashAnswer(questionID: number, answer: string) {
  const length = [...answer.trim()].length;
  if (!SECURITY_QUESTIONS.some((question) => question.questionID === questionID)) {
    throw new Refusal(20017, 'No such question');
  }
  if (length < 1 || length > 64) throw new Refusal(1001, 'The answer is empty or too long');
  return hashSecret(normalizeAnswer(answer));
}

export const storeAnswer = (db: Db, userID: string, questionID: number, answerHash: string) =>
  void db.run(
    'insert or replace into security (userID, questionID, answerHash) values (?, ?, ?)',
    userID,
    questionID,
    answerHash,
  );

export const hasSecurityQuestion = (db: Db, userID: string) =>
  db.get('select 1 from security where userID = ?', userID) !== undefined;

/** Unknown account, other question and wrong answer look alike, and take equally long. */
export async function requireAnswer(
  db: Db,
  who: { userID?: string; name: string },
  questionID: number,
  answer: string,
) {
  const name = `answer ${who.userID ?? who.name}`;
  countFailure(db, name, ANSWER_GUARD);
  const row = db.get<{ questionID: number; answerHash: string }>(
    'select * from security where userID = ?',
    who.userID ?? '',
  );
  const right = await isSecret(normalizeAnswer(answer), row?.answerHash ?? '');
  if (!right || row?.questionID !== questionID) throw new Refusal(20018, 'Wrong phone number or answer');
  forgiveFailures(db, name);
}
