import { randomUuid } from '@/base/ids';

/** Tells what this page has on its way from what others have. */
export const PAGE_ID = randomUuid();
/** A page that reloads takes this long, at most, to let go of its lock. */
const RELOAD_MS = 2000;

const locks: LockManager | undefined = globalThis.navigator?.locks;
const lockOf = (pageID: string) => `vrelmoot.texts.${pageID}`;
// As long as this page lives it sends what it has by itself.
locks?.request(lockOf(PAGE_ID), () => new Promise(() => {})).catch(() => {});

async function isGone(pageID: string): Promise<boolean> {
  try {
    await locks?.request(lockOf(pageID), { signal: AbortSignal.timeout(RELOAD_MS) }, () => {});
    return true;
  } catch {
    // On a busy phone the time may be over before the lock that was granted is heard of.
    return (await locks?.request(lockOf(pageID), { ifAvailable: true }, Boolean).catch(() => false)) ?? false;
  }
}

/** Of all that `read` gives, what earlier pages have left, oldest first; not what another window is about to send. */
export async function leftByEndedPages<T extends { pageID: string; sentAt: number }>(
  read: () => T[] | Promise<T[]>,
): Promise<T[]> {
  const pages = new Set((await read()).map(({ pageID }) => pageID));
  pages.delete(PAGE_ID);
  const gone = new Set<string>();
  await Promise.all([...pages].map(async (pageID) => (await isGone(pageID)) && gone.add(pageID)));
  return (await read()).filter(({ pageID }) => gone.has(pageID)).sort((a, b) => a.sentAt - b.sentAt);
}
