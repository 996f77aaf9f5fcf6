import type { Endpoints } from '@platform/server/http/endpoints';
import type { Platform } from '@platform/server/platform';
import { z } from 'zod';

export const startupTables = `
  create table if not exists startups (
    rid text primary key, did text not null, item text not null, done integer not null, at integer not null
  ) strict;
  create table if not exists fcmTokens (
    userID text not null, platformID integer not null, token text not null, expiresAt integer not null,
    primary key (userID, platformID)
  ) strict;
`;

const startupItem = z.looseObject({ rid: z.string().min(1).max(64), done: z.boolean() });
const KEEP_MS = 30 * 86_400_000;

export function addClientEndpoints({ db }: Platform, { open }: Endpoints) {
  open('/client_config/get', z.object({}), () => ({ config: { androidSdkRuntime: '' } }));

  open(
    '/perf/startup/report',
    z.object({ did: z.string().max(64), items: z.array(startupItem).max(10) }),
    ({ did, items }) => {
      const now = Date.now();
      db.transact(() => {
        db.run('delete from startups where at < ?', now - KEEP_MS);
        for (const item of items) {
          // a finished start replaces the parts of it that were reported before, and nothing replaces it
          db.run(
            `insert into startups (rid, did, item, done, at) values (?, ?, ?, ?, ?)
             on conflict (rid) do update set item = excluded.item, done = excluded.done, at = excluded.at where done = 0`,
            item.rid,
            did,
            JSON.stringify(item),
            item.done ? 1 : 0,
            now,
          );
        }
      });
    },
    { budget: [[60, 60_000, 20005]] },
  );
}
