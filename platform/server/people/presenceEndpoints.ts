/*
 * Keeps track of who is away and who watches whose presence, and answers when and from which
 * addresses users were last seen. Devices report their focus themselves, while the other requests
 * are for admins. Live presence goes through the IM side; the look-ups read the sessions table.
 */
import { REGION } from '@platform/server/account/devices';
import { findUser, findUsers } from '@platform/server/account/users';
import type { Endpoints } from '@platform/server/http/endpoints';
import { badRequest, notAllowed } from '@platform/server/http/refusal';
import type { Platform } from '@platform/server/platform';
import { z } from 'zod';

const userList = z.object({ userIDs: z.array(z.string().max(64)).max(200) });
const WATCHED_MAX = 100;

export function addPresenceEndpoints(platform: Platform, { user, admin }: Endpoints) {
  const { db, im } = platform;
  /** Reports overtake each other: the one made last counts. Forgotten at a restart, as all connections are. */
  const lastReports = new Map<string, number>();

  user(
    '/user/presence_focus',
    z.object({ away: z.boolean(), ts: z.number() }),
    ({ away, ts }, { userID, session }) => {
      const key = `${userID} ${session.platform}`;
      // A report with the same time as the last counts as a repeat and is dropped. The key holds
      // the platform too, so a phone's report does not outdate one from a desktop.
      if (ts <= (lastReports.get(key) ?? 0)) return;
      lastReports.set(key, ts);
      im.setAway(userID, session.platform, away);
    },
    { whenForced: true },
  );

  admin('/user/online_subscribe', userList, ({ userIDs }, { userID }) => {
    // Cut before the look-up: of 150 IDs the last 50 are ignored. The answer names the users
    // really watched.
    const accepted = findUsers(db, userIDs.slice(0, WATCHED_MAX)).map((row) => row.userID);
    im.watchPresence(userID, accepted);
    return { userIDs: accepted };
  });

  // An empty list replaces the former one, which ends all watching.
  admin('/user/online_unsubscribe', z.object({}), (_, { userID }) => im.watchPresence(userID, []));

  admin('/user/online_status', userList, ({ userIDs }) =>
    db.all<{ userID: string; lastOnlineAt: number }>(
      `select userID, max(lastSeenAt) as lastOnlineAt from sessions
       where userID in (select value from json_each(?)) group by userID`,
      JSON.stringify(userIDs),
    ),
  );

  admin('/manager/user/ip_info', z.object({ userID: z.string() }), (body, caller) => {
    const asked = findUser(db, body.userID);
    if (!asked) throw badRequest('No such user');
    if (asked.tenantID !== findUser(db, caller.userID)?.tenantID) throw notAllowed('A user of another service');
    // Grouping lists each address once, placed by its most recent session.
    const rows = db.all<{ ip: string }>(
      'select ip from sessions where userID = ? group by ip order by max(lastSeenAt) desc limit 20',
      asked.userID,
    );
    return { records: rows.map(({ ip }) => ({ ip, region: REGION })) };
  });
}
