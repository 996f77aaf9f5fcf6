import { createHmac, randomBytes } from 'node:crypto';
import { attempt } from '@platform/server/attempt';
import type { Db } from '@platform/server/database';
import type { Budgets } from '@platform/server/http/budgets';
import type { HostPort } from '@platform/server/ports';
import type { EventName, ImEvents } from '@platform/wire';
import { createDevices, type Device, type Devices } from './devices';
import { IM_TABLES } from './tables';

/** What every module of the IM side works with. */
export interface Im {
  db: Db;
  host: HostPort;
  budgets: Budgets;
  now(): number;
  clock: Clock;
  devices: Devices;
  unread: UnreadCache;
  /** Tells later that this text has come from here. */
  seal(text: string): string;
}

/** Every change gets the next value; devices remember the last one they have seen. */
interface Clock {
  /** tells this database from any other */
  epoch(): string;
  /** From now on no device trusts what it has stored. */
  renewEpoch(): void;
  value(): number;
  tick(): number;
}

/** conversation → user → messages counted so far; see unreadCounts.ts */
type UnreadCache = Map<string, Map<string, { after: number; upTo: number; count: number }>>;

export function createImState({ db, host, budgets, now }: Pick<Im, 'db' | 'host' | 'budgets' | 'now'>): Im {
  db.exec(IM_TABLES);
  const seal = createSeal(db);
  return { db, host, budgets, now, clock: openClock(db), devices: createDevices(), unread: new Map(), seal };
}

function createSeal(db: Db): Im['seal'] {
  db.run("insert or ignore into im_meta values ('sealKey', ?)", randomBytes(32).toString('hex'));
  const key = db.get<{ v: string }>("select v from im_meta where k = 'sealKey'")?.v ?? '';
  return (text) => createHmac('sha256', key).update(text).digest('base64url').slice(0, 22);
}

/** The value lives in the file alone: a device must never be told one that a rollback or a restart takes back. */
function openClock(db: Db): Clock {
  const stored = (k: string) => db.get<{ v: string | number }>('select v from im_meta where k = ?', k)?.v;
  const newEpoch = () => randomBytes(12).toString('hex');
  if (!stored('epoch')) db.run("insert into im_meta values ('epoch', ?), ('clock', 1)", newEpoch());
  return {
    epoch: () => String(stored('epoch')),
    renewEpoch: () => db.run("update im_meta set v = ? where k = 'epoch'", newEpoch()),
    value: () => Number(stored('clock')),
    tick: () => Number(db.get<{ v: number }>("update im_meta set v = v + 1 where k = 'clock' returning v")?.v),
  };
}

interface Telling {
  ver?: number;
  except?: Device;
  /** only to the devices of these sessions */
  toSession?: (sessionID: string) => boolean;
}

/** Sends an event to all connected devices of these users as soon as the change is stored. */
export function tell<K extends EventName>(
  im: Im,
  userIDs: Iterable<string>,
  k: K,
  d: ImEvents[K],
  { ver, except, toSession = () => true }: Telling = {},
): void {
  const devices = [...new Set(userIDs)]
    .flatMap((userID) => [...im.devices.of(userID)])
    .filter((device) => device !== except && toSession(device.sessionID));
  if (devices.length === 0) return;
  const frame = JSON.stringify({ t: 'ev', k, d, ver });
  im.db.afterCommit(() => {
    for (const device of devices) device.send(frame);
  });
}

/** Calls into the business side: after the commit and the answer, and without a chance to spoil either. */
export function afterwards(im: Im, what: string, task: () => void): void {
  im.db.afterCommit(() => queueMicrotask(() => attempt(`im: ${what}`, task)));
}
