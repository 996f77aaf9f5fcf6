import { cleanupOutdatedCaches, PrecacheController, PrecacheRoute } from 'workbox-precaching';
import { registerRoute } from 'workbox-routing';
import { fieldsOf } from '@/base/records';
import { dropForeignPage, replaceForeignStart } from './foreignPages';
import { serveKeptFile } from './keptFiles';
import {
  closeConversationNotifications,
  handleNotificationClick,
  handlePush,
  retractNotification,
} from './swNotifications';
import { scope } from './swScope';
import { saveDisplayNames, saveLocale, saveShowDetail, takePendingNavigation } from './swState';
import { dropOldDatabaseModules, keepDatabaseModule, serveWasm } from './wasmCache';

/** The files of this build with their revisions and digests, written by the build. */
declare const SW_PRECACHE: { url: string; revision: string | null; integrity: string }[];

cleanupOutdatedCaches();

/** The browser has lost this build's start page, and the server holds a newer one by now, of another digest. */
const loadNewerStart = async ({ request }: { request: Request }) =>
  request.mode === 'navigate' ? fetch(request) : undefined;
const files = new PrecacheController({
  plugins: [{ cachedResponseWillBeUsed: dropForeignPage, handlerDidError: loadNewerStart }],
});
files.addToCacheList(SW_PRECACHE);

/** Once in each life of the worker but the one in which it takes over: pages of the build before may still begin then. */
let areOldFilesDue = true;
// This listener stands first, since an answered request reaches no further one.
scope.addEventListener('fetch', (event) => {
  const { installing, waiting } = scope.registration;
  // a newer worker has its files in the same place
  if (event.request.mode !== 'navigate' || !areOldFilesDue || installing || waiting) return;
  areOldFilesDue = false;
  event.waitUntil(Promise.all([files.activate(event), dropOldDatabaseModules()]));
});
registerRoute(new PrecacheRoute(files));
// also those of the build before
registerRoute(/\/assets\/.+\.(js|css)$/, async ({ request }) => (await caches.match(request.url)) ?? fetch(request));

const logError = (error: unknown) => console.error('[SW] error:', error instanceof Error ? error.message : error);
scope.addEventListener('error', (event) => logError(event.error ?? event.message));
scope.addEventListener('unhandledrejection', (event) => logError(event.reason));

scope.addEventListener('install', (event) =>
  event.waitUntil(Promise.all([files.install(event), keepDatabaseModule(), replaceForeignStart()])),
);
scope.addEventListener('activate', (event) => {
  areOldFilesDue = false;
  event.waitUntil(scope.clients.claim());
});
scope.addEventListener('push', (event) => event.waitUntil(handlePush(event)));
scope.addEventListener('notificationclick', (event) => event.waitUntil(handleNotificationClick(event.notification)));
scope.addEventListener('fetch', (event) => {
  const { method, url } = event.request;
  if (method === 'GET' && new URL(url).pathname.endsWith('.wasm')) event.respondWith(serveWasm(event.request));
  else serveKeptFile(event);
});
scope.addEventListener('message', (event) => event.waitUntil(handleMessage(event.data, event.ports[0])));

async function handleMessage(data: unknown, replyPort: MessagePort | undefined): Promise<void> {
  const message = fieldsOf(data);
  const conversationID = typeof message.conversationID === 'string' ? message.conversationID : '';
  switch (message.type) {
    case 'SKIP_WAITING':
      return scope.skipWaiting();
    case 'VREL_CLAIM_PENDING_NAV':
      return replyPort?.postMessage(await takePendingNavigation());
    case 'VREL_SET_LOCALE':
      return saveLocale(message.locale);
    case 'VREL_SET_SHOW_DETAIL':
      return saveShowDetail(message.showDetail);
    case 'VREL_SET_DISPLAY_NAMES':
      return saveDisplayNames(message.displayNames);
    case 'VREL_CLEAR_CONVERSATION_NOTIFICATIONS':
      if (conversationID) await closeConversationNotifications(conversationID);
      return;
    case 'VREL_RETRACT_CONVERSATION_NOTIFICATION': {
      const { remaining, latestText } = message;
      if (!conversationID) return;
      return retractNotification(
        conversationID,
        typeof remaining === 'number' ? remaining : 0,
        typeof latestText === 'string' ? latestText : '',
      );
    }
  }
}
