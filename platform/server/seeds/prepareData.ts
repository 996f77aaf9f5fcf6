import { createInvitation, createUser, openInvitation } from '@platform/server/account/registration';
import { hashSecret, isSecret, newReadableCode, passwordOf } from '@platform/server/account/secrets';
import { findByAccount, findUser } from '@platform/server/account/users';
import type { Platform } from '@platform/server/platform';
import { OFFICIAL_ACCOUNT_ID } from '@/format/names';
import { prepareDemo } from './demoData';
import { DEMO_ACCOUNTS } from './demoPeople';
import { postOfficialMoments } from './officialMoments';

const INVITATION_USES = 100;

type SetTime = (time: number | null) => void;

/** What whoever starts the platform needs to know to get in. */
export interface Welcome {
  invitation: string;
  demo?: {
    accounts: string[];
    /** missing: the one of an earlier start still holds */
    password?: string;
    /** told once, at the first start */
    securityAnswer?: string;
  };
}

async function setDemoPassword({ db }: Platform, password: string) {
  const secret = passwordOf(password);
  for (const account of DEMO_ACCOUNTS) {
    for (const user of findByAccount(db, account)) {
      if (await isSecret(secret, user.pwHash)) continue;
      db.run('update users set pwHash = ? where userID = ?', await hashSecret(secret), user.userID);
    }
  }
}

async function fillNewPlatform(platform: Platform, setTime: SetTime): Promise<Welcome['demo']> {
  const { db, settings } = platform;
  const password = settings.demoPassword || newReadableCode(12);
  const demo = settings.demoData ? await prepareDemo(platform, password, setTime) : null;
  // all or nothing: a start that was cut off begins anew
  db.transact(() => {
    createUser(platform, { userID: OFFICIAL_ACCOUNT_ID, nickname: 'Vrelmoot', kind: 'official' });
    db.run('update users set verifiedAt = ?, allowAddFriend = 0 where userID = ?', Date.now(), OFFICIAL_ACCOUNT_ID);
    postOfficialMoments(db);
    demo?.play();
  });
  return demo ? { accounts: DEMO_ACCOUNTS, password, securityAnswer: demo.securityAnswer } : undefined;
}

async function meetDemoAccounts(platform: Platform): Promise<Welcome['demo']> {
  const accounts = DEMO_ACCOUNTS.filter((account) => findByAccount(platform.db, account).length > 0);
  const password = platform.settings.demoPassword;
  if (accounts.length === 0) return undefined;
  if (!password) return { accounts };
  await setDemoPassword(platform, password);
  return { accounts, password };
}

/** Makes what a new data folder needs, and gives the demo accounts the password that was asked for. */
export async function prepareData(platform: Platform, setTime: SetTime): Promise<Welcome> {
  const { db } = platform;
  const demo = findUser(db, OFFICIAL_ACCOUNT_ID)
    ? await meetDemoAccounts(platform)
    : await fillNewPlatform(platform, setTime);
  return { invitation: openInvitation(db) ?? createInvitation(db, INVITATION_USES), demo };
}
