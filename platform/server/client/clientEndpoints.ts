/*
 * Serves what apps ask or report about themselves: a push token, a small configuration and the
 * timing of their starts. Only the start reports are stored, and each report clears out old rows
 * before it adds its own.
 */
import { requireImSession } from '@platform/server/account/sessions';
import { type Endpoints, envelope, tokenOf } from '@platform/server/http/endpoints';
import { badRequest } from '@platform/server/http/refusal';
import type { Platform } from '@platform/server/platform';
import type { FastifyInstance } from 'fastify';
import { z } from 'zod';
import { DAY_MS } from '@/base/durations';

export const startupTables = `
  create table if not exists startups (
    rid text primary key, did text not null, item text not null, done integer not null, at integer not null
  ) strict;
  create index if not exists startupsByTime on startups (at);
`;

/**
 * Only these two fields are checked. Others pass through the loose schema and are stored with the
 * item, which is why the size of the whole is limited separately.
 */
const startupItem = z.looseObject({ rid: z.string().min(1).max(64), done: z.boolean() });
const REPORT_MAX_LENGTH = 32 * 1024;
const KEEP_MS = 30 * DAY_MS;
/** Anybody may send them: the disk must not fill with them. */
const KEEP_COUNT = 5000;

export function addClientEndpoints(app: FastifyInstance, { db }: Platform, { open }: Endpoints) {
  app.post('/api/im/third/fcm_update_token', async (request) => {
    // The session is looked up, but the push token in the request is not kept.
    requireImSession(db, tokenOf(request));
    // Android phones are reached by the push service of the real platform only
    return envelope();
  });

  open('/client_config/get', z.object({}), () => ({ config: { androidSdkRuntime: '' } }));

  open(
    '/perf/startup/report',
    z.object({ did: z.string().max(64), items: z.array(startupItem).max(10) }),
    ({ did, items }) => {
      if (JSON.stringify(items).length > REPORT_MAX_LENGTH) throw badRequest('The report is too long');
      const now = Date.now();
      db.transact(() => {
        // Skips the newest 5000 and takes the time of the next one. With 5003 rows of different
        // times, that row and the two before it go. With 5000 or fewer there is no such row, and
        // age alone decides.
        const newest = db.get<{ at: number }>('select at from startups order by at desc limit 1 offset ?', KEEP_COUNT);
        // The later of the two limits wins, so a row must be both young enough and among the
        // newest. This happens before the inserts, so the table can exceed the count by one
        // report's items until the next report.
        db.run('delete from startups where at <= ?', Math.max(now - KEEP_MS, newest?.at ?? 0));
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
