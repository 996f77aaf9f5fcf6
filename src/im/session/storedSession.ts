import { getImToken, getUserID } from '@/api/credentials';
import { delay } from '@/base/timers';

const POLL_MS = 50;

/** Who was signed in when the app was last used. */
export function readStoredSession(): { userID: string } | undefined {
  const userID = getUserID();
  return getImToken() && userID ? { userID } : undefined;
}

/** Resolves to false when nothing has been stored in time. */
export async function waitForStoredCredentials(limitMs = 3000): Promise<boolean> {
  const deadline = Date.now() + limitMs;
  while (!readStoredSession()) {
    if (Date.now() >= deadline) return false;
    await delay(POLL_MS);
  }
  return true;
}
