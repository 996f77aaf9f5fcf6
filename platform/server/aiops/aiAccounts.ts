/*
 * Creates, lists, changes and retires the AI accounts of an operator. Each is spread over two
 * tables: users holds name and picture, aiAccounts the owner, the active flag and the rest as
 * JSON, and accountOf puts them together. Creating first settles how many fit, then paints and
 * stores the pictures, and only then adds the accounts. Changing and retiring go through
 * requireOwnAccount, so that nobody touches the accounts of another operator.
 */
import { randomInt } from 'node:crypto';
import { deleteAccount } from '@platform/server/account/deletion';
import { createUser } from '@platform/server/account/registration';
import { answerOnce, findAnswer } from '@platform/server/answers';
import type { Db } from '@platform/server/database';
import { badRequest, notAllowed, Refusal } from '@platform/server/http/refusal';
import { ownObjectPath, storeBytes } from '@platform/server/objects/objectStore';
import { publishPerson } from '@platform/server/people/publicProfile';
import type { Platform } from '@platform/server/platform';
import { paintLandscape } from '@platform/server/seeds/landscape';
import type { ZombieAccount, ZombiePermission } from '@/aiops/zombieApi';
import { ZOMBIE_CHRONOTYPES, ZOMBIE_QUOTA_DEFAULT, ZOMBIE_ROLE_TYPES, ZOMBIE_STYLE_TYPES } from '@/aiops/zombieRules';
import { LIFE_POOL, LIGHT_POOL, NAME_POOL } from './accountPool';
import { markSpeakerGone } from './activityMarks';

const FACE_PX = 512;

/**
 * What goes into the JSON column. The fields left out here have columns of their own or are worked
 * out on reading.
 */
type Profile = Omit<ZombieAccount, 'userID' | 'nickname' | 'faceURL' | 'remark' | 'isActive' | 'currentGroupName'>;

interface AccountRow {
  userID: string;
  ownerID: string;
  profile: string;
  isActive: 0 | 1;
  nickname: string;
  faceURL: string;
}

const ACCOUNTS = `select a.*, u.nickname, u.faceURL from aiAccounts a join users u on u.userID = a.userID`;

export type AiAccount = Omit<ZombieAccount, 'currentGroupName'> & { ownerID: string };

/**
 * The columns are spread after the JSON, so they win if a field should ever be in both.
 */
const accountOf = ({ profile, isActive, ...row }: AccountRow): AiAccount => ({
  ...(JSON.parse(profile) as Profile),
  ...row,
  isActive: isActive === 1,
});

export function findAiAccount(db: Db, userID: string): AiAccount | null {
  const row = db.get<AccountRow>(`${ACCOUNTS} where a.userID = ?`, userID);
  return row ? accountOf(row) : null;
}

/**
 * Accounts made together may share a createdAt; rowid then keeps their order steady.
 */
export const aiAccountsOf = (db: Db, ownerID: string): AiAccount[] =>
  db.all<AccountRow>(`${ACCOUNTS} where a.ownerID = ? order by u.createdAt desc, a.rowid desc`, ownerID).map(accountOf);

/**
 * Of several groups only the first is named. A group without a name is shown by its ID.
 */
export function listAiAccounts({ db, im }: Platform, ownerID: string): ZombieAccount[] {
  return aiAccountsOf(db, ownerID).map(({ ownerID: _, ...account }) => {
    const [groupID] = im.groupsOf(account.userID);
    return { ...account, currentGroupName: groupID ? im.group(groupID)?.groupName || groupID : '' };
  });
}

/** That the operator's accounts don't bear yet; those that nobody's accounts bear come first. */
function freeNames(db: Platform['db'], accounts: AiAccount[]) {
  const own = new Set(accounts.map(({ nickname }) => nickname));
  const anywhere = new Set(db.all<AccountRow>(ACCOUNTS).map(({ nickname }) => nickname));
  // Only names borne at this moment are left out, so renaming an account makes its old name free
  // again.
  const free = NAME_POOL.filter(({ nickname }) => !own.has(nickname));
  const isElsewhere = ({ nickname }: { nickname: string }) => Number(anywhere.has(nickname));
  // Sorting is stable, so within each half the names keep the order of the pool, with its turns of
  // the two languages.
  return free.toSorted((a, b) => isElsewhere(a) - isElsewhere(b));
}

/**
 * How many accounts may still be made: with 5 places and 3 free names it is 3. limitedBy appears
 * only when nothing remains.
 */
export function creationRights(
  { db }: Platform,
  ownerID: string,
): Required<Omit<ZombiePermission, 'limitedBy'>> & {
  limitedBy?: string;
} {
  const accounts = aiAccountsOf(db, ownerID);
  const names = freeNames(db, accounts).length;
  // addAiAccount doesn't look at the quota, so there may be more accounts than it allows; the
  // number of places must not fall below 0.
  const places = Math.max(0, ZOMBIE_QUOTA_DEFAULT - accounts.length);
  const remaining = Math.min(places, names);
  const limitedBy = places > 0 ? 'nickname' : 'quota';
  return {
    canCreate: true,
    canPump: true,
    remaining,
    zombieQuota: ZOMBIE_QUOTA_DEFAULT,
    used: accounts.length,
    ...(remaining === 0 && { limitedBy }),
  };
}

const anyOf = <T>(list: readonly [T, ...T[]] | readonly T[]): T => {
  const item = list[randomInt(list.length)];
  if (item === undefined) throw new Error('Nothing to choose from');
  return item;
};

/** by operator */
const creating = new Map<string, { once: string; work: Promise<number> }>();

/**
 * New accounts of an operator, friends from the start. Fewer than asked for when there is no room for more. A request
 * that comes again, also while the pictures are painted, makes no others.
 */
export function createAiAccounts(platform: Platform, ownerID: string, wanted: number, requestID: string) {
  // The number wanted is no part of the key: the same requestID with another number still gets the
  // first answer.
  const once = `create_all ${requestID}`;
  const current = creating.get(ownerID);
  // A repeat during the work shares its promise. This has to be asked before the refusal below,
  // which is meant for a different request of the same operator.
  if (current?.once === once) return current.work;
  if (current) throw new Refusal(20400, 'Accounts are being created');
  // The map knows only work that is under way in this process; finished work is found through its
  // stored answer.
  const earlier = findAnswer<number>(platform.db, ownerID, once);
  if (earlier !== undefined) return earlier;
  // Success and failure both clear the entry, so a failed request can be tried again. The callback
  // runs later even if paintAndAdd fails at once, so it can't come before the set below. No await
  // stands between the look into the map and that set, so two requests can't both begin.
  const work = paintAndAdd(platform, ownerID, wanted, once).finally(() => creating.delete(ownerID));
  creating.set(ownerID, { once, work });
  return work;
}

async function paintAndAdd(platform: Platform, ownerID: string, wanted: number, once: string): Promise<number> {
  const { db } = platform;
  const names = freeNames(db, aiAccountsOf(db, ownerID));
  // Asking for 10 with 4 remaining makes 4. The count never exceeds the free names, so each face
  // has a name at the same index.
  const count = Math.min(wanted, creationRights(platform, ownerID).remaining);
  if (count === 0) throw new Refusal(20401, 'There are no more names or places');
  // Painting and storing take time and are awaited, so they are done before any account is
  // written. If one picture fails, no account is made.
  const faces: string[] = [];
  for (let index = 0; index < count; index++) {
    const landscape = { light: anyOf(LIGHT_POOL), place: randomInt(1, 1_000_000), width: FACE_PX, height: FACE_PX };
    const picture = await paintLandscape(landscape);
    const { key } = await storeBytes(platform, picture, { ownerID, name: 'picture.jpg' });
    faces.push(`/object/${key}`);
  }
  // The returned count is what a repeat of the request is told later.
  return answerOnce(db, ownerID, once, () => {
    for (const [index, faceURL] of faces.entries()) {
      const name = names[index];
      if (name) addAiAccount(platform, ownerID, { ...name, faceURL });
    }
    return count;
  });
}

type NewAccount = Partial<Profile> &
  Pick<ZombieAccount, 'nickname' | 'faceURL' | 'gender'> & { language: 'en' | 'zh'; isActive?: boolean };

/** What is not given is chosen by chance. */
export function addAiAccount(platform: Platform, ownerID: string, account: NewAccount): string {
  const { db, im } = platform;
  // given keeps gender and language and is spread last into the profile, so what the caller sets
  // replaces the choice by chance.
  const { nickname, faceURL, isActive = true, ...given } = account;
  const life = LIFE_POOL[account.language];
  // The upper bound of randomInt is left out, so ages run from 21 to 55.
  const profile: Profile = {
    age: randomInt(21, 56),
    region: anyOf(life.regions),
    occupation: anyOf(life.occupations),
    interests: anyOf(life.interests),
    personality: anyOf(life.personalities),
    catchphrase: anyOf(life.catchphrases),
    background: '',
    roleType: anyOf(ZOMBIE_ROLE_TYPES),
    styleType: anyOf(ZOMBIE_STYLE_TYPES),
    chronotype: anyOf(ZOMBIE_CHRONOTYPES),
    ...given,
  };
  return db.transact(() => {
    const userID = createUser(platform, { nickname, faceURL, kind: 'ai' });
    // nobody would answer a request
    db.run('update users set allowAddFriend = 0 where userID = ?', userID);
    db.run(
      'insert into aiAccounts (userID, ownerID, profile, isActive) values (?, ?, ?, ?)',
      userID,
      ownerID,
      JSON.stringify(profile),
      isActive ? 1 : 0,
    );
    im.befriend(ownerID, userID, false);
    return userID;
  });
}

/**
 * An unknown account and one of another operator get the same refusal.
 */
function requireOwnAccount(db: Db, ownerID: string, userID: string): AiAccount {
  const account = findAiAccount(db, userID);
  if (account?.ownerID !== ownerID) throw notAllowed('Not an AI account of yours');
  return account;
}

type Changes = Partial<Omit<ZombieAccount, 'userID' | 'currentGroupName' | 'remark'>>;

export function updateAiAccount(platform: Platform, ownerID: string, userID: string, changes: Changes): void {
  const { db } = platform;
  const before = requireOwnAccount(db, ownerID, userID);
  const { nickname = before.nickname, faceURL, isActive = before.isActive, ...profile } = changes;
  // Three cases: without faceURL the old picture stays, an empty one removes it, and any other
  // must be an object that ownObjectPath accepts, or the whole change is refused.
  const face = faceURL ? ownObjectPath(db, faceURL) : (faceURL ?? before.faceURL);
  if (face === null) throw badRequest('The picture is not on our storage');
  // Names need to differ only among the accounts of one operator. The account itself is left out,
  // so saving it under its present name works.
  const isTaken = aiAccountsOf(db, ownerID).some((other) => other.userID !== userID && other.nickname === nickname);
  if (isTaken) throw badRequest('Another account has this name');
  // Takes away what has columns of its own, so that no second copy gets into the JSON and grows
  // old there.
  const { userID: _, ownerID: __, nickname: ___, faceURL: ____, isActive: _____, ...known } = before;
  db.transact(() => {
    db.run(
      'update aiAccounts set profile = ?, isActive = ? where userID = ?',
      JSON.stringify({ ...known, ...profile }),
      isActive ? 1 : 0,
      userID,
    );
    // Errands are planned ahead, so an account that is switched off would otherwise still say what
    // was waiting.
    if (!isActive) db.run('delete from aiErrands where speakerID = ?', userID);
    // Leaves only the transaction's function; the profile is already written. The public profile
    // is renewed just for a new name or picture.
    if (nickname === before.nickname && face === before.faceURL) return;
    db.run('update users set nickname = ?, faceURL = ? where userID = ?', nickname, face, userID);
    publishPerson(platform, userID);
  });
}

/** The account goes with everything that it has said; the log keeps the sentences, marked as deleted. */
export function retireAiAccount(platform: Platform, ownerID: string, userID: string): void {
  const { db } = platform;
  const isGone = db.get("select 1 from users where userID = ? and kind = 'ai' and state = 'deleted'", userID);
  // a repeat of a request whose answer was lost
  if (isGone) return;
  requireOwnAccount(db, ownerID, userID);
  // Log marks, waiting errands and the account change together, so no errand is left for a speaker
  // who is gone.
  db.transact(() => {
    markSpeakerGone(db, userID);
    db.run('delete from aiErrands where speakerID = ?', userID);
    deleteAccount(platform, userID, true);
  });
}
