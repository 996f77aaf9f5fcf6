import type { Db } from './database';
import type { ImPort } from './ports';
import type { Settings } from './settings';

/** What every part of the business side works with. */
export interface Platform {
  db: Db;
  im: ImPort;
  settings: Settings;
  /** Everything the platform keeps lies in here. */
  dataDir: string;
}
