/*
 * Stores the browser subscriptions to which push messages go, and hands out the public key that a
 * browser needs to make one. A subscription belongs to a session, and through it to a user, so
 * sending can leave out sessions that have ended.
 */
import type { Endpoints } from '@platform/server/http/endpoints';
import { envelope } from '@platform/server/http/endpoints';
import type { Platform } from '@platform/server/platform';
import type { FastifyInstance } from 'fastify';
import { z } from 'zod';
import { isPushEndpoint } from './pushAddress';
import type { PushKeys } from './pushKeys';

export const pushTables = `
  create table if not exists pushSubscriptions (
    endpoint text primary key, sessionID text not null, p256dh text not null, auth text not null, ua text not null
  ) strict;
  create index if not exists pushBySession on pushSubscriptions (sessionID);
`;

const subscribeBody = z.object({
  endpoint: z
    .url({ protocol: /^https$/ })
    .max(2000)
    .refine(isPushEndpoint),
  keys: z.object({ p256dh: z.string().min(1).max(200), auth: z.string().min(1).max(100) }),
  ua: z.string().max(1000).default(''),
});

export function addPushEndpoints(app: FastifyInstance, { db }: Platform, { user }: Endpoints, keys: PushKeys) {
  app.get('/api/push/vapid_public_key', async () => envelope({ publicKey: keys.publicKey }));

  user(
    '/push/subscribe',
    subscribeBody,
    ({ endpoint, keys: { p256dh, auth }, ua }, { session }) => {
      db.transact(() => {
        // a browser has one subscription: a new one takes the place of the old
        db.run('delete from pushSubscriptions where sessionID = ?', session.sessionID);
        // The endpoint is the primary key: if another session held it, that row is replaced and
        // the endpoint moves to this session. The transaction keeps the old subscription should
        // the insert fail.
        db.run(
          'insert or replace into pushSubscriptions (endpoint, sessionID, p256dh, auth, ua) values (?, ?, ?, ?, ?)',
          endpoint,
          session.sessionID,
          p256dh,
          auth,
          ua,
        );
      });
    },
    { whenForced: true },
  );

  user(
    '/push/unsubscribe',
    z.object({ endpoint: z.string().max(2000) }),
    ({ endpoint }, { userID }) => {
      // Any session of the same user may remove the endpoint, not just the one that subscribed. An
      // endpoint of somebody else matches no row and the request still succeeds.
      db.run(
        'delete from pushSubscriptions where endpoint = ? and sessionID in (select sessionID from sessions where userID = ?)',
        endpoint,
        userID,
      );
    },
    { whenForced: true },
  );
}
