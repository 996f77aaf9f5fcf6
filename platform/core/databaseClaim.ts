import { ANSWERS_WITHIN_MS, askObjectStore } from '@/base/indexedDb';
import { takeLock, takeLockOfEndingPage } from '@/base/locks';
import { raceWithDefault } from '@/base/timers';
import { deletePages, PAGES_STORE } from '@/localdb/storedPages';
import type { DatabaseClaim } from './environment';

/** When there is another file to turn to. */
const SILENT_AFTER_MS = 1000;

const prefixOf = (slot: number) => (slot === 0 ? '' : `t${slot}-`);

const lockOf = (userID: string, slot: number) => `vrelmoot.localdb.${userID}.${slot}`;

interface StoredFile {
  name: string;
  slot: number;
  userID: string;
}

async function storedFiles(): Promise<StoredFile[]> {
  const names = (await indexedDB.databases?.().catch(() => [])) ?? [];
  return names.flatMap(({ name = '' }) => {
    const [, slot = 0, userID] = /^(?:t(\d+)-)?(\w+)\.sqlite$/.exec(name) ?? [];
    return userID ? [{ name, slot: Number(slot), userID }] : [];
  });
}

/** The places of the further files that this browser has of the user. */
const furtherSlots = async (userID: string): Promise<number[]> =>
  (await storedFiles()).flatMap((file) => (file.userID === userID && file.slot > 0 ? [file.slot] : []));

/** Whoever was signed in before leaves nothing here, but a file that did not answer could not be deleted then. */
export async function deleteFilesOfOthers(userID: string): Promise<void> {
  const others = (await storedFiles()).filter((file) => file.userID !== userID);
  await Promise.all(others.map(({ name }) => deletePages(name)));
}

/** A failure is an answer too: whoever opens the file meets it again. */
const answerOf = (userID: string, prefix: string): Promise<unknown> =>
  askObjectStore(`${prefix}${userID}.sqlite`, PAGES_STORE).catch(() => {});

/**
 * Two tabs must not write one file: the first gets the user's own, every further one a file for its place. The same is the
 * way out when a file does not answer: the next one is filled from the server, and what was not sent from the silent one
 * comes back with it, once the browser was closed.
 */
export async function claimDatabase(userID: string): Promise<DatabaseClaim> {
  const unlocked: DatabaseClaim = { prefix: '', release() {} };
  if (!('locks' in navigator)) return unlocked;
  const first = await takeLockOfEndingPage(lockOf(userID, 0)).catch(() => 'refused' as const);
  if (first === 'refused') return { ...unlocked, isBlocked: true };

  const asked: DatabaseClaim[] = [];
  /** On a slow phone an earlier file may still be the first to answer. */
  const answers: Promise<DatabaseClaim>[] = [];
  let known: number[] | undefined;
  for (let slot = 0; ; slot += 1) {
    const release = slot === 0 ? first : await takeLock(lockOf(userID, slot), { ifAvailable: true });
    if (!release) continue;
    const claim = { prefix: prefixOf(slot), release };
    asked.push(claim);
    answers.push(answerOf(userID, claim.prefix).then(() => claim));

    const answered = Promise.race(answers);
    let found = await raceWithDefault(answered, SILENT_AFTER_MS, undefined);
    if (!found) {
      known ??= await furtherSlots(userID);
      const latest = Math.max(0, ...known);
      if (slot === latest) found = await raceWithDefault(answered, ANSWERS_WITHIN_MS - SILENT_AFTER_MS, undefined);
      // When a new file does not answer either, no other one will.
      if (slot > latest) found = await answered;
    }
    if (!found) continue;
    // The silent ones stay claimed, so that no other tab waits for them.
    for (const answer of answers) answer.then((late) => late !== found && late.release());
    return { ...found, silent: asked.flatMap(({ prefix }) => (prefix === found.prefix ? [] : [prefix])) };
  }
}

/** What further tabs have left behind, as far as it answers. */
export async function claimLeftDatabases(userID: string): Promise<DatabaseClaim[]> {
  if (!('locks' in navigator)) return [];
  const claims: DatabaseClaim[] = [];
  for (const slot of await furtherSlots(userID)) {
    const release = await takeLock(lockOf(userID, slot), { ifAvailable: true });
    if (!release) continue;
    const prefix = prefixOf(slot);
    const isSilent = Symbol('silent');
    if ((await raceWithDefault(answerOf(userID, prefix), ANSWERS_WITHIN_MS, isSilent)) === isSilent) release();
    else claims.push({ prefix, release });
  }
  return claims;
}
