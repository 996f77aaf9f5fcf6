import { getChatToken } from '@/api/credentials';
import { getLocalDeviceId } from '@/api/deviceIdentity';
import { postQuietly } from '@/api/quietPost';
import { readLocalList, removeLocal, writeLocal } from '@/base/storage';
import { diagLog } from '@/diagnostics/diagLog';
import { useDeviceProtectionStore } from '@/store/useDeviceProtectionStore';
import { failureName } from './accountErrors';

/**
 * Tokens of sessions that ended here, until the server has answered that they are over: to it this device would be
 * signed in for months, and get the login codes of the account.
 */
const LEFT_KEY = 'vrel_left_sessions';
const TIMEOUT_MS = 5000;

const leftSessions = () => readLocalList(LEFT_KEY).filter((token) => typeof token === 'string');
const keep = (tokens: string[]) =>
  void (tokens.length > 0 ? writeLocal(LEFT_KEY, JSON.stringify(tokens)) : removeLocal(LEFT_KEY));

async function tellServer(token: string): Promise<void> {
  const body = { deviceID: getLocalDeviceId() };
  try {
    const { envelope } = await postQuietly('/account/device/remove', { token, body, timeoutMs: TIMEOUT_MS });
    if (typeof envelope?.errCode !== 'number') return;
    keep(leftSessions().filter((left) => left !== token));
  } catch (error) {
    diagLog(`sign-out: the server did not hear of it: ${failureName(error)}`, 'warn');
  }
}

/**
 * Signs this device out on the server, later if there is no connection now. It forgets at once that it was trusted: the
 * answer may be late, or come to a closed app.
 */
export async function signOutThisDevice(): Promise<void> {
  const token = getChatToken();
  useDeviceProtectionStore.getState().clearProtection();
  if (!token) return;
  keep([...leftSessions(), token]);
  await tellServer(token);
}

const tellOfAll = () => {
  for (const token of leftSessions()) void tellServer(token);
};

/** Makes up for sign-outs that the server has not heard of, once per page. */
export function finishLeftSessions(): void {
  tellOfAll();
  addEventListener('online', tellOfAll);
}
