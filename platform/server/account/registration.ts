/*
 * Registration checks an invitation, hashes the secrets, then creates the account and signs its
 * device in. Hashing is slow and awaited, so it comes before the transaction, whose callback runs
 * without waiting. The invitation is therefore looked at twice: first only for its existence, then
 * inside the transaction, where its use is counted. A user name that is already taken leads to a
 * check whether the same registration has come once more, and that path uses up no invitation.
 */
import { randomInt } from 'node:crypto';
import type { Db } from '@platform/server/database';
import type { Visitor } from '@platform/server/http/endpoints';
import { badRequest, Refusal } from '@platform/server/http/refusal';
import type { Platform } from '@platform/server/platform';
import { plainTyped } from '@/format/typed';
import { mayEnter } from './challenges';
import type { DeviceFacts } from './deviceFacts';
import { findDevice, triedBy } from './devices';
import { isAccountName, requirePhone } from './names';
import { sendNotice } from './notices';
import { isPassword } from './passwords';
import { hashSecret, newReadableCode } from './secrets';
import { hashAnswer, storeAnswer } from './security';
import { enter, type LoginReply } from './signIn';
import { findByPhone, isAccountTaken, type UserRow } from './users';

/**
 * Codes compare without regard to case, so one typed in capitals finds its row. An invitation is
 * open while uses is below maxUses.
 */
export const invitationTables = `
  create table if not exists invitations (
    code text primary key collate nocase, maxUses integer not null, uses integer not null default 0
  ) strict;
`;

export function createInvitation(db: Db, maxUses: number) {
  const code = newReadableCode(10);
  db.run('insert into invitations (code, maxUses) values (?, ?)', code, maxUses);
  return code;
}

/**
 * Picks the invitation with the most uses left: one with 4 of 5 left comes before an untouched one
 * for 3. Undefined if all are used up.
 */
export const openInvitation = (db: Db) =>
  db.get<{ code: string }>('select code from invitations where uses < maxUses order by maxUses - uses desc')?.code;

/**
 * Blanks and hyphens don't matter: "abcd-efgh 23" is looked up as "abcdefgh23". A code that is
 * used up still passes here; otherwise a repeated request, whose first try took the last use,
 * would be refused before findRegistered could recognise it.
 */
function requireInvitation(db: Db, typed: string) {
  const code = plainTyped(typed).replace(/[^A-Za-z0-9]/g, '');
  const row = db.get<{ maxUses: number; uses: number }>('select maxUses, uses from invitations where code = ?', code);
  if (!row) throw new Refusal(20011, 'Unknown invitation');
  return { code, ...row };
}

/**
 * Reads the counts afresh, since others may have used the code while the secrets were hashed. With
 * maxUses 3 the third use finds uses at 2 and passes, the fourth finds 3 and is refused.
 */
function useInvitation(db: Db, typed: string) {
  const { code, uses, maxUses } = requireInvitation(db, typed);
  if (uses >= maxUses) throw new Refusal(maxUses === 1 ? 20010 : 20025, 'This invitation is used up');
  db.run('update invitations set uses = uses + 1 where code = ?', code);
}

function newUserID(db: Db) {
  for (;;) {
    // The upper bound is exclusive, so IDs have nine digits and run from 200000000 to 999999999.
    // One that is taken is drawn again.
    const userID = String(randomInt(200_000_000, 1_000_000_000));
    if (!db.get('select 1 from users where userID = ?', userID)) return userID;
  }
}

type NewUser = Pick<UserRow, 'nickname'> &
  Partial<
    Pick<
      UserRow,
      'userID' | 'account' | 'pwHash' | 'faceURL' | 'areaCode' | 'phoneNumber' | 'kind' | 'role' | 'aiOperator'
    >
  >;

/** A new account in both halves of the server. */
export function createUser({ db, im }: Pick<Platform, 'db' | 'im'>, user: NewUser) {
  const userID = user.userID ?? newUserID(db);
  const createdAt = Date.now();
  db.run(
    `insert into users (userID, account, pwHash, nickname, faceURL, areaCode, phoneNumber, kind, role, createdAt, aiOperator)
     values (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
    userID,
    user.account ?? null,
    user.pwHash ?? '',
    user.nickname,
    user.faceURL ?? '',
    user.areaCode ?? '',
    user.phoneNumber ?? '',
    user.kind ?? 'person',
    user.role ?? '',
    createdAt,
    user.aiOperator ?? 0,
  );
  // Both halves get the same ID and the same creation time. Defaults must match the row above as
  // well, such as the empty faceURL.
  im.putUser({ userID, nickname: user.nickname, faceURL: user.faceURL ?? '', createTime: createdAt });
  return userID;
}

export interface Registration {
  invitationCode: string;
  securityQuestionID: number;
  securityAnswer: string;
  user: { nickname: string; account: string; password: string; areaCode: string; phoneNumber: string };
}

/**
 * A reply may get lost, and browsers send a request once more by themselves when its connection breaks: whoever comes
 * with the same name, number and password from the same device is registered already.
 */
async function findRegistered(
  platform: Platform,
  { account, ...user }: Registration['user'],
  deviceID: string,
): Promise<string> {
  const { db } = platform;
  const earlier = findByPhone(db, user.areaCode, user.phoneNumber);
  // The order matters: isPassword comes last because it counts a try at the earlier account and
  // takes a slow hash. Whoever has another name or an unknown device is refused without touching
  // that account's tally. Without an account at this number the first comparison fails already.
  const isSame =
    earlier?.account?.toLowerCase() === account.toLowerCase() &&
    findDevice(db, earlier.userID, deviceID) !== undefined &&
    mayEnter(platform, earlier.userID, deviceID) &&
    (await isPassword(db, triedBy(db, earlier.userID, deviceID), user.password, earlier.userID));
  if (!isSame) throw new Refusal(20004, 'This user name is taken');
  return earlier.userID;
}

export async function register(
  platform: Platform,
  { user: typed, ...form }: Registration,
  device: DeviceFacts,
  visitor: Visitor,
): Promise<LoginReply> {
  const { db } = platform;
  requireInvitation(db, form.invitationCode);
  if (!isAccountName(typed.account)) throw badRequest('Malformed user name');
  // From here on the number has the form that requirePhone gives it, so the look-up for duplicates
  // and the stored row agree.
  const user = { ...typed, phoneNumber: requirePhone(typed.areaCode, typed.phoneNumber) };
  const answerHash = await hashAnswer(form.securityQuestionID, form.securityAnswer);
  const pwHash = await hashSecret(user.password);

  const entry = { device, withdrawDeletion: false };
  // Asked only after both hashes are done: from here to the transaction nothing waits, so no other
  // request in this process can take the name in between.
  if (isAccountTaken(db, user.account)) {
    return enter(platform, await findRegistered(platform, user, device.deviceID), entry, visitor);
  }
  return db.transact(() => {
    // only whoever is invited hears which numbers are registered
    useInvitation(db, form.invitationCode);
    if (findByPhone(db, user.areaCode, user.phoneNumber)) throw new Refusal(20003, 'This phone number is registered');
    const userID = createUser(platform, { ...user, pwHash });
    storeAnswer(db, userID, form.securityQuestionID, answerHash);
    sendNotice(platform, userID, { i18nKey: 'welcome' });
    return enter(platform, userID, entry, visitor);
  });
}
