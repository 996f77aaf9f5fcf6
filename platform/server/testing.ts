import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { onTestFinished } from 'vitest';
import { passwordOf } from './account/secrets';
import { startPlatform } from './main';
import { readOpsAccess } from './ops/opsRoute';
import type { Settings } from './settings';

export const PASSWORD = 'quiet-lake-42';

interface Answer {
  errCode: number;
  // biome-ignore lint/suspicious/noExplicitAny: answers differ with every call
  data: any;
}

let people = 0;

/** A platform of its own for one test, in a temporary folder, spoken to over HTTP. */
export async function startTestPlatform(settings: Partial<Settings> = {}, host?: string) {
  const dataDir = mkdtempSync(join(tmpdir(), 'vrelmoot-server-'));
  const options = { port: 0, host, dataDir, settings: { demoData: false, enforceDevices: false, ...settings } };
  let running = await startPlatform(options);
  onTestFinished(async () => {
    await running.close();
    rmSync(dataDir, { recursive: true, force: true });
  });

  const call = async (path: string, body: unknown, token = ''): Promise<Answer> => {
    const response = await fetch(`${running.url}/api${path}`, {
      method: 'POST',
      headers: { 'content-type': 'application/json', token },
      body: typeof body === 'string' ? body : JSON.stringify(body),
    });
    return (await response.json()) as Answer;
  };

  const signIn = (account: string, deviceID = `device-of-${account}`, more: object = {}) =>
    call('/account/login', { account, password: passwordOf(PASSWORD), deviceID, ...more });

  const register = async (account: string, more: object = {}) => {
    people += 1;
    const answer = await call('/account/register', {
      invitationCode: running.welcome.invitation,
      securityQuestionID: 4,
      securityAnswer: 'Rex',
      user: {
        nickname: account,
        account,
        password: passwordOf(PASSWORD),
        areaCode: '+1',
        phoneNumber: String(2_025_550_000 + people),
      },
      deviceID: `device-of-${account}`,
      ...more,
    });
    return { userID: answer.data.userID as string, token: answer.data.chatToken as string, ...answer };
  };

  return {
    call,
    signIn,
    register,
    url: () => running.url,
    dataDir,
    welcome: () => running.welcome,
    /** a command of the staff */
    ops: async (command: string, ...words: string[]): Promise<number> => {
      const headers = { token: readOpsAccess(dataDir).key };
      const body = JSON.stringify({ command, words });
      return (await (await fetch(`${running.url}/ops`, { method: 'POST', headers, body })).json()).errCode;
    },
    /** the IM side, past every client */
    im: () => running.im,
    restart: async () => {
      await running.close();
      running = await startPlatform(options);
    },
  };
}
