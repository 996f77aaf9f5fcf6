import { importWithRecovery } from '@/diagnostics/staleChunk';
import type { RoomCredentials } from './callApi';
import type { RoomPort } from './callPorts';
import type { MediaRoom } from './room/mediaRoom';

const loadPeerRoom = () => importWithRecovery(() => import('./room/peerRoom'));
const loadRoomPort = () => importWithRecovery(() => import('./room/roomPort'));
const loadServerRoom = () => importWithRecovery(() => import('./room/serverRoom'));

/** A whole address is that of a media server, a path that of our own room. */
const isMediaServer = ({ serverUrl }: RoomCredentials) => /^wss?:/.test(serverUrl);

async function makeRoom(credentials: RoomCredentials): Promise<MediaRoom> {
  if (isMediaServer(credentials)) return (await loadServerRoom()).createServerRoom();
  return (await loadPeerRoom()).createPeerRoom();
}

/** Loads what a call needs ahead of it; a failure shows when the call connects. */
export function preloadCallRoomModule(): void {
  loadRoomPort().catch(() => {});
  if (import.meta.env.VITE_CALL_SERVER) loadServerRoom().catch(() => {});
  else loadPeerRoom().catch(() => {});
}

/** While it rings here: what is used for the first time is slow, and nobody waits for it yet. */
export function warmUpCallRoom(): void {
  if (!import.meta.env.VITE_CALL_SERVER)
    void loadPeerRoom()
      .then((room) => room.warmUpPeerConnection())
      .catch(() => {});
}

/** A room that is only loaded and made when the call connects: its credentials say which kind it is. */
export function createLazyRoomPort(onRoomCreated: (room: MediaRoom) => void): RoomPort {
  let subscription: Parameters<RoomPort['subscribe']> | undefined;
  let unsubscribe: (() => void) | undefined;
  let port: RoomPort | undefined;
  let hasLeft = false;

  return {
    subscribe(...args) {
      subscription = args;
      return () => {
        subscription = undefined;
        unsubscribe?.();
      };
    },
    async connect(credentials, media) {
      const [room, { createRoomPort }] = await Promise.all([makeRoom(credentials), loadRoomPort()]);
      if (hasLeft) return;
      onRoomCreated(room);
      port = createRoomPort(room);
      if (subscription) unsubscribe = port.subscribe(...subscription);
      await port.connect(credentials, media);
    },
    applyMic: async (on) => port?.applyMic(on),
    applyCamera: async (on) => port?.applyCamera(on),
    applySpeaker: async (on) => port?.applySpeaker(on),
    flipCamera: async () => port?.flipCamera(),
    async disconnect() {
      hasLeft = true;
      await port?.disconnect();
    },
  };
}
