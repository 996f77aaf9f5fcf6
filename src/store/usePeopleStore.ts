import { useEffect } from 'react';
import { create } from 'zustand';
import { type BusinessUser, findUsersFull } from '@/api/userApi';
import { serverNow } from '@/base/serverClock';
import { describeError, diagLog } from '@/diagnostics/diagLog';
import { BATCH_MAX, createAsker } from './batchFetcher';
import { sameOr } from './keepUnchanged';
import { onSynced, useConnectionStore } from './useConnectionStore';

type People = Record<string, BusinessUser | null>;

const FRESH_MS = 30_000;
const GATHERING_MS = 50;
/** Contact cards and links name people too: what cannot be an ID would spoil the request for all others. */
const LONGEST_ID = 64;
const LONGEST_TIMER_MS = 2 ** 31 - 1;

interface PeopleState {
  /** everybody whom a screen has asked for; null when the server has no such account */
  people: People;
  /** grows when somebody has got another name or is gone */
  namesVersion: number;
}

export const usePeopleStore = create<PeopleState>()(() => ({ people: {}, namesVersion: 0 }));

const fetchedAt = new Map<string, number>();
const statusTimers = new Map<string, ReturnType<typeof setTimeout>>();

/** Counts requests and events. What was asked for before the newest word on somebody must not undo it. */
let steps = 0;
const newestStep = new Map<string, number>();

/** A longer time would fire at once; the person is fetched again long before. */
function watchStatusEnd(userID: string, person: BusinessUser | null): void {
  clearTimeout(statusTimers.get(userID));
  statusTimers.delete(userID);
  const left = (person?.statusExpireAt ?? 0) - serverNow();
  if (!person?.status || left <= 0 || left > LONGEST_TIMER_MS) return;
  const end = () => patchPerson(userID, { status: 0, statusExpireAt: 0 });
  statusTimers.set(userID, setTimeout(end, left));
}

/** Records that say the same stay the same, so that nothing is drawn again. */
function publish(records: [userID: string, person: BusinessUser | null][]): void {
  const { people, namesVersion } = usePeopleStore.getState();
  const changed = records.filter(([userID, person]) => {
    const held = people[userID];
    return person && held ? sameOr(held, person) !== held : held !== person;
  });
  if (changed.length === 0) return;
  for (const [userID, person] of changed) watchStatusEnd(userID, person);
  const isRenamed = changed.some(([userID, person]) => people[userID]?.nickname !== person?.nickname || !person);
  usePeopleStore.setState({
    people: { ...people, ...Object.fromEntries(changed) },
    namesVersion: isRenamed ? namesVersion + 1 : namesVersion,
  });
}

async function load(userIDs: readonly string[]): Promise<void> {
  const askedAt = Date.now();
  steps += 1;
  const step = steps;
  const { users } = (await findUsersFull(userIDs)).data;
  const found = new Map(users.map((user) => [user.userID, user]));
  const isOvertaken = (userID: string) => (newestStep.get(userID) ?? 0) > step;
  const current = userIDs.filter((userID) => !isOvertaken(userID));
  for (const userID of current) {
    newestStep.set(userID, step);
    fetchedAt.set(userID, askedAt);
  }
  publish(current.map((userID) => [userID, found.get(userID) ?? null]));
  // The others are asked for again, but not before this request counts as answered.
  const overtaken = userIDs.filter(isOvertaken);
  if (overtaken.length > 0) setTimeout(() => ensurePeople(overtaken));
}

/** Gathers what rows and pages ask for within a moment into one request. */
const createLane = (name: string, batchMax: number) =>
  createAsker({ name, batchWindowMs: GATHERING_MS, batchMax, log: (line) => diagLog(line, 'warn'), fetch: load });

const askForRows = createLane('People', BATCH_MAX);
/**
 * Thousands of friends take seconds. Who is on the screen does not wait behind them, and they are published
 * at once: the friends are named anew each time.
 */
const askForList = createLane('People of a long list', Number.POSITIVE_INFINITY);

/** Nobody has heard of the changes that came while the connection was lost, however short that was. */
let heardSince = 0;
useConnectionStore.subscribe(({ state }, before) => {
  if (state === 'connected' && ['disconnected', 'connecting'].includes(before.state)) heardSince = Date.now();
});

function isFresh(userID: string): boolean {
  const at = fetchedAt.get(userID) ?? 0;
  return usePeopleStore.getState().people[userID] !== undefined && at >= heardSince && Date.now() - at < FRESH_MS;
}

/** Fetches those of the people who are not known or not up to date. */
export function ensurePeople(userIDs: readonly string[]): void {
  const wanted = userIDs.filter((userID) => userID && userID.length <= LONGEST_ID && !isFresh(userID));
  if (wanted.length > BATCH_MAX) askForList(wanted);
  else askForRows(wanted);
}

onSynced(() => ensurePeople(Object.keys(usePeopleStore.getState().people)));

/** Asks at once, however fresh the record is. Never fails. */
export async function refreshPerson(userID: string): Promise<void> {
  if (!userID) return;
  try {
    await load([userID]);
  } catch (error) {
    diagLog(`person refresh failed: ${describeError(error)}`, 'warn');
  }
}

/** Takes over what an event or an own change tells. The rest of the record may have changed too: it is no longer fresh. */
export function patchPerson(userID: string, fields: Partial<BusinessUser>): void {
  steps += 1;
  newestStep.set(userID, steps);
  fetchedAt.delete(userID);
  const person = usePeopleStore.getState().people[userID];
  // Of somebody not met yet it would make a record without a name.
  if (person) publish([[userID, { ...person, ...fields }]]);
}

/** The server tells how somebody is known from now on; null when the account is gone. */
export function replacePerson(userID: string, person: BusinessUser | null): void {
  steps += 1;
  newestStep.set(userID, steps);
  // Of somebody whom no screen shows yet: an answer that is still on its way tells what was before.
  if (usePeopleStore.getState().people[userID] !== undefined) publish([[userID, person]]);
}

/** Undefined until the server has answered, null when it has no such account. */
export function usePerson(userID: string): BusinessUser | null | undefined {
  useEffect(() => ensurePeople([userID]), [userID]);
  return usePeopleStore((state) => state.people[userID]);
}
