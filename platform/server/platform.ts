import type { Db } from './database';
import type { Budgets } from './http/budgets';
import type { ImPort } from './ports';
import type { Settings } from './settings';

/** What every part of the business side works with. */
export interface Platform {
  db: Db;
  im: ImPort;
  settings: Settings;
  budgets: Budgets;
  /** The demo people of the first start act in the past. */
  now(): number;
  /** Everything the platform keeps lies in here. */
  dataDir: string;
}
