/*
 * Builds the whole platform in one process on one data folder and hands back its address and a way
 * to stop it. `startPlatform` locks the folder, brings the database up to date, starts the IM
 * server, prepares the data and adds the routes, and listens only after that. One `platform`
 * object carries the database, settings, budgets and clock to the endpoint groups. `close` stops
 * the clocks first and gives up the database and the lock last.
 */
import { once } from 'node:events';
import { chmodSync, mkdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import fastifyStatic from '@fastify/static';
import { addAccountEndpoints } from './account/accountEndpoints';
import { challengeTables } from './account/challenges';
import { addDeviceEndpoints } from './account/deviceEndpoints';
import { deviceTables } from './account/devices';
import { failureTables } from './account/failures';
import { deletionTables } from './account/leaving';
import { addPasswordEndpoints, resetTables } from './account/passwordEndpoints';
import { recoveryTables } from './account/recoveries';
import { invitationTables } from './account/registration';
import { repeatTables } from './account/repeats';
import { securityTables } from './account/security';
import { sessionTables } from './account/sessions';
import { userTables } from './account/users';
import { startAiClock } from './aiops/aiClock';
import { addAiEndpoints } from './aiops/aiEndpoints';
import { aiTables } from './aiops/aiTables';
import { answerTables } from './answers';
import { attempt } from './attempt';
import { addCallEndpoints } from './calls/callEndpoints';
import { callTables } from './calls/calls';
import { addDraftEndpoints, draftTables } from './chats/draftEndpoints';
import { addMessageEndpoints } from './chats/messageEndpoints';
import { addPinEndpoints } from './chats/pinEndpoints';
import { pinTables } from './chats/pins';
import { addClientEndpoints, startupTables } from './client/clientEndpoints';
import { openDatabase } from './database';
import { lockData } from './dataLock';
import { addGroupEndpoints } from './groups/groupEndpoints';
import { groupTables } from './groups/groupExtras';
import { createHostPort } from './hostPort';
import { startHousekeeping } from './housekeeping';
import { createHttpApp } from './http/app';
import { createBudgets } from './http/budgets';
import { serveBuiltApp } from './http/builtApp';
import { createEndpoints, envelope, tokenOf } from './http/endpoints';
import { jsonOf } from './http/jsonBody';
import { listenOnThisMachine } from './http/loopback';
import { createImServer, type ImServer } from './im/createImServer';
import { addMomentEndpoints } from './moments/momentEndpoints';
import { momentTables } from './moments/moments';
import { heldTables } from './objects/heldObjects';
import { addObjectRoutes } from './objects/objectRoutes';
import { objectTables } from './objects/objectStore';
import { addOpsRoute, writeOpsAccess } from './ops/opsRoute';
import { addFriendEndpoints } from './people/friendEndpoints';
import { addPresenceEndpoints } from './people/presenceEndpoints';
import { addProfileEndpoints } from './people/profileEndpoints';
import type { Platform } from './platform';
import { addPushEndpoints, pushTables } from './push/pushEndpoints';
import { loadPushKeys } from './push/pushKeys';
import { prepareData } from './seeds/prepareData';
import { DEFAULT_SETTINGS, type Settings } from './settings';
import { favoriteTables } from './stickers/favorites';
import { addStickerEndpoints } from './stickers/stickerEndpoints';
import { stickerTables } from './stickers/stickers';
import { upgradeTables } from './tableSteps';
import { verificationTables } from './verification/verification';
import { addVerificationEndpoints } from './verification/verificationEndpoints';
import { addCashEndpoints } from './wallet/cashEndpoints';
import { fixCurrency } from './wallet/currency';
import { addPayPinEndpoints } from './wallet/payPinEndpoints';
import { startWalletClock } from './wallet/walletClock';
import { addWalletEndpoints } from './wallet/walletEndpoints';
import { walletTables } from './wallet/walletTables';

/** Changing one of them takes a step in `tableSteps.ts` too, for the data folders that exist. */
export const TABLES = [
  answerTables,
  userTables,
  sessionTables,
  deviceTables,
  challengeTables,
  recoveryTables,
  securityTables,
  failureTables,
  invitationTables,
  resetTables,
  repeatTables,
  deletionTables,
  objectTables,
  heldTables,
  groupTables,
  draftTables,
  pinTables,
  stickerTables,
  favoriteTables,
  momentTables,
  pushTables,
  verificationTables,
  startupTables,
  walletTables,
  callTables,
  aiTables,
];

interface StartOptions {
  /** 0 = any free one */
  port: number;
  dataDir: string;
  /** 'localhost' keeps other machines out */
  host?: string;
  /** the built app, served at "/" */
  appDir?: string;
  settings?: Partial<Settings>;
}

export async function startPlatform({ port, host = 'localhost', dataDir, appDir, settings }: StartOptions) {
  mkdirSync(dataDir, { recursive: true });
  // one that existed before may stand open to everybody on the machine
  attempt('Closing the data folder to others', () => chmodSync(dataDir, 0o700));
  // Must come before the next steps, which delete `uploads` and alter tables: beside a server
  // still running on this folder, they would destroy what it is receiving.
  const unlockData = lockData(dataDir);
  // what a stopped server was still receiving
  rmSync(join(dataDir, 'uploads'), { recursive: true, force: true });
  const db = openDatabase(join(dataDir, 'platform.sqlite'));
  // Goes before the loop below, because `create table if not exists` leaves an old table as it is,
  // so a changed one has to be altered by a step. The loop runs at every start, so each entry of
  // `TABLES` must bear being executed again on a filled database.
  upgradeTables(db);
  for (const tables of TABLES) db.exec(tables);

  // A given setting wins over its default, and so does a key that is present with the value
  // undefined.
  const allSettings = { ...DEFAULT_SETTINGS, ...settings };
  fixCurrency(db, allSettings.walletCurrency);
  const budgets = createBudgets({ enabled: allSettings.rateLimits });
  // the demo people of the first start act in the past
  let time: number | null = null;
  // Reads `time` at each call, so everything that holds this function moves with it. A number is
  // taken as the time, 0 included; null means the real clock.
  const now = () => time ?? Date.now();
  // The platform and the IM server need each other: the host port is made from `platform`, and
  // `platform.im` leads to the server. This variable starts empty and is filled after
  // `createImServer` to close the circle.
  let im: ImServer | undefined;
  const platform: Platform = {
    db,
    dataDir,
    settings: allSettings,
    budgets,
    now,
    // A getter, since the value does not exist yet when the object is made. Reading it too early
    // throws here instead of passing undefined on.
    get im() {
      if (!im) throw new Error('The IM side has not started');
      return im.port;
    },
  };
  const pushKeys = loadPushKeys(dataDir);
  const imServer = createImServer({ db, host: createHostPort(platform, pushKeys), budgets, now });
  im = imServer;
  // Runs once the tables and `platform.im` are ready, and before `listen`, so that no client meets
  // half-made data. The callback sets `time`; null gives the real clock back.
  const welcome = await prepareData(platform, (value) => {
    time = value;
  });

  const app = await createHttpApp();
  // `serve: false` adds no route for the folder, only reply methods such as `sendFile`. Without it
  // the plugin would offer the whole data folder, database included, over HTTP.
  await app.register(fastifyStatic, { root: dataDir, serve: false });
  const endpoints = createEndpoints(app, platform);
  addAccountEndpoints(platform, endpoints);
  addPasswordEndpoints(platform, endpoints);
  addDeviceEndpoints(platform, endpoints);
  addProfileEndpoints(platform, endpoints);
  addPresenceEndpoints(platform, endpoints);
  addFriendEndpoints(platform, endpoints);
  addGroupEndpoints(platform, endpoints);
  addDraftEndpoints(platform, endpoints);
  addMessageEndpoints(platform, endpoints);
  addPinEndpoints(platform, endpoints);
  addVerificationEndpoints(platform, endpoints);
  addStickerEndpoints(platform, endpoints);
  addMomentEndpoints(platform, endpoints);
  addClientEndpoints(app, platform, endpoints);
  addWalletEndpoints(platform, endpoints);
  addCashEndpoints(platform, endpoints);
  addPayPinEndpoints(platform, endpoints);
  addPushEndpoints(app, platform, endpoints, pushKeys);
  addAiEndpoints(platform, endpoints);
  addObjectRoutes(app, platform);
  const stopCalls = addCallEndpoints(app, platform, endpoints);
  const opsKey = addOpsRoute(app, platform);

  app.get('/ws', { websocket: true }, (socket, request) => imServer.accept(socket, request.socket));
  // The body goes in as a function, so it is parsed only when the IM server asks for it.
  app.post('/api/im/user/get_users_info', async (request) =>
    envelope(await imServer.rest.getUsersInfo(tokenOf(request), () => jsonOf(request))),
  );
  app.post('/api/im/msg/get_conversations_has_read_and_max_seq', async (request) =>
    envelope(await imServer.rest.getReadAndMaxSeqs(tokenOf(request), () => jsonOf(request))),
  );
  if (appDir) await serveBuiltApp(app, appDir);

  const stopHousekeeping = startHousekeeping(platform);
  const stopWalletClock = startWalletClock(platform);
  const stopAiClock = startAiClock(platform);
  await app.listen({ port, host });
  // With `port` 0 this is how to learn the number that the system chose; for a TCP port
  // `address()` gives an object.
  const address = app.server.address();
  const actualPort = typeof address === 'object' && address ? address.port : port;
  // also when it is open to others only, for the staff's commands
  const loopback = await listenOnThisMachine(app.server, actualPort, host);
  const url = `http://localhost:${actualPort}`;
  // Waits until here because the URL holds the actual port, known only after listening.
  writeOpsAccess(dataDir, { url, key: opsKey });
  return {
    url,
    port: actualPort,
    welcome,
    /** lets tests post messages past every client */
    im: imServer.port,
    async close() {
      await stopHousekeeping();
      stopWalletClock();
      stopAiClock();
      stopCalls();
      // connections still write down when they ended
      const ended = [...app.websocketServer.clients].map((socket) => once(socket, 'close'));
      // The close listeners above are in place before this call; a socket that ended unheard would
      // leave the wait below unfinished.
      imServer.close();
      loopback?.close();
      await Promise.all([...ended, app.close()]);
      // Comes after the last socket and the app are done, because writes may arrive until then.
      // The lock goes last, so that the folder is not given free while this server still has the
      // database open.
      db.close();
      unlockData();
    },
  };
}
