/*
 * Security answers are stored as hashes and checked here, and what they may open is limited in
 * time. An answer is reduced to its letters and digits before hashing, so the same reduction must
 * run when storing and when checking. Rows from before that rule carry a flag and move to the new
 * form at their first right answer. Separately, answerUses remembers when an answer last opened a
 * password or a device, and holds back the other for a day.
 */
import type { Db } from '@platform/server/database';
import { Refusal } from '@platform/server/http/refusal';
import { DAY_MS } from '@/base/durations';
import { plainTyped } from '@/format/typed';
import { ANSWER_GUARD, countFailure, forgiveFailures } from './failures';
import { hashSecret, isPresentSecret } from './secrets';

export const securityTables = `
  create table if not exists security (
    userID text primary key, questionID integer not null, answerHash text not null,
    /** 0: the hash is of the answer as it was written */
    isLettersOnly integer not null default 0
  ) strict;
  create table if not exists answerUses (
    userID text not null, opened text not null, usedAt integer not null, primary key (userID, opened)
  ) strict;
`;

/** Relatives and former partners often know the phone number and the answer: together both would be the whole account. */
type OpenedByAnswer = 'password' | 'device';
const BOTH_APART_MS = DAY_MS;

/**
 * The ID is the position in this list, so birthCity is 3. Stored rows refer to it: new questions
 * belong at the end, and reordering would give old answers another question.
 */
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

/**
 * Older hashes were made from this form, so a change here would make those answers wrong.
 */
const asWritten = (answer: string) => answer.trim().normalize('NFKC').toLowerCase();

/** Keyboards write marks, blanks and accents differently: only letters and digits count, if there are any. */
const lettersOf = (answer: string) =>
  plainTyped(answer)
    .normalize('NFKD')
    .toLowerCase()
    .replace(/[\u0300-\u036f]|[^\p{L}\p{M}\p{N}]/gu, '') || asWritten(answer);

export async function hashAnswer(questionID: number, answer: string) {
  // Counts code points, not UTF-16 units: a single 🐶 has length 1.
  const length = [...answer.trim()].length;
  if (!SECURITY_QUESTIONS.some((question) => question.questionID === questionID)) {
    throw new Refusal(20017, 'No such question');
  }
  if (length < 1 || length > 64) throw new Refusal(1001, 'The answer is empty or too long');
  return hashSecret(lettersOf(answer));
}

/**
 * Marks the row as letters only, so the hash must come from lettersOf, as hashAnswer makes it.
 */
export const storeAnswer = (db: Db, userID: string, questionID: number, answerHash: string) =>
  void db.run(
    'insert or replace into security (userID, questionID, answerHash, isLettersOnly) values (?, ?, ?, 1)',
    userID,
    questionID,
    answerHash,
  );

export const hasSecurityQuestion = (db: Db, userID: string) =>
  db.get('select 1 from security where userID = ?', userID) !== undefined;

/** When the answer may open this, which is a day after it has opened the other. */
export const answerAllowedAt = (db: Db, userID: string, opens: OpenedByAnswer) => {
  const other = db.get<{ usedAt: number }>(
    'select max(usedAt) as usedAt from answerUses where userID = ? and opened <> ?',
    userID,
    opens,
  );
  // Without an earlier use max gives null, and the sum lies in the distant past. If the answer
  // opened the password on Monday at 10:00, it may open a device from Tuesday at 10:00, but the
  // password again at once.
  return (other?.usedAt ?? 0) + BOTH_APART_MS;
};

export const mayAnswerOpen = (db: Db, userID: string, opens: OpenedByAnswer) =>
  answerAllowedAt(db, userID, opens) <= Date.now();

export function requireAnswerOpens(db: Db, userID: string, opens: OpenedByAnswer) {
  if (mayAnswerOpen(db, userID, opens)) return;
  throw new Refusal(21508, 'The answer was used recently', { allowedAt: answerAllowedAt(db, userID, opens) });
}

export function noteAnswerUse(db: Db, userID: string, opened: OpenedByAnswer) {
  requireAnswerOpens(db, userID, opened);
  db.run('insert or replace into answerUses (userID, opened, usedAt) values (?, ?, ?)', userID, opened, Date.now());
}

interface SecurityRow {
  questionID: number;
  answerHash: string;
  isLettersOnly: 0 | 1;
}

/** Unknown account, other question and wrong answer look alike, and take equally long. */
export async function requireAnswer(
  db: Db,
  { userID = '', tries }: { userID?: string; tries: string },
  questionID: number,
  answer: string,
) {
  const name = `answer ${tries}`;
  // Counted before the slow comparison, so guesses sent at the same time can't all slip in ahead
  // of the tally; a right answer clears it below.
  countFailure(db, name, ANSWER_GUARD);
  const read = () => db.get<SecurityRow>('select * from security where userID = ?', userID);
  const stored = read();
  const isOldForm = stored?.isLettersOnly === 0;
  const isRight = await isPresentSecret((isOldForm ? asWritten : lettersOf)(answer), () => read()?.answerHash);
  // The question is compared only after the hash, so that a wrong one takes no less time.
  if (!isRight || read()?.questionID !== questionID) throw new Refusal(20018, 'Wrong phone number or answer');
  forgiveFailures(db, name);
  if (isOldForm) {
    const answerHash = await hashSecret(lettersOf(answer));
    // Hashing waited once more. If the user has set a new answer meanwhile, the old one must not
    // overwrite it.
    if (read()?.answerHash === stored.answerHash) storeAnswer(db, userID, questionID, answerHash);
  }
}
