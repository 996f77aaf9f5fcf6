import { randomUuid } from '@/base/ids';
import { takeLockOfEndingPage } from '@/base/locks';

/** Tells what this page has on its way from what others have. */
export const PAGE_ID = randomUuid();

const locks: LockManager | undefined = globalThis.navigator?.locks;
const lockOf = (pageID: string) => `vrelmoot.texts.${pageID}`;
// As long as this page lives it sends what it has by itself.
locks?.request(lockOf(PAGE_ID), () => new Promise(() => {})).catch(() => {});

async function isGone(pageID: string): Promise<boolean> {
  if (!locks) return true;
  const release = await takeLockOfEndingPage(lockOf(pageID)).catch(() => null);
  release?.();
  return release !== null;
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
