import { createLane } from '@/base/lane';

const PICTURE = { width: { ideal: 1280 }, height: { ideal: 720 }, frameRate: { ideal: 15, max: 30 } };
type Facing = 'user' | 'environment';
type Kind = 'mic' | 'cam';

async function openMicrophone(): Promise<MediaStreamTrack | null> {
  const stream = await navigator.mediaDevices.getUserMedia({ audio: true });
  return stream.getAudioTracks()[0] ?? null;
}

async function openCamera(choice: MediaTrackConstraints): Promise<MediaStreamTrack | null> {
  const stream = await navigator.mediaDevices.getUserMedia({ video: { ...PICTURE, ...choice } });
  return stream.getVideoTracks()[0] ?? null;
}

async function openOtherCamera(facing: Facing, formerID: string | undefined): Promise<MediaStreamTrack | null> {
  try {
    return await openCamera({ facingMode: { exact: facing } });
  } catch (error) {
    if (!(error instanceof Error) || error.name !== 'OverconstrainedError') throw error;
    // The cameras of computers do not say where they look.
    const cameras = (await navigator.mediaDevices.enumerateDevices()).filter(({ kind }) => kind === 'videoinput');
    const next = cameras[(cameras.findIndex(({ deviceId }) => deviceId === formerID) + 1) % cameras.length];
    return openCamera(next ? { deviceId: { exact: next.deviceId } } : {});
  }
}

interface DeviceEvents {
  onChange(kind: Kind, track: MediaStreamTrack | null): Promise<unknown>;
  /** It has gone by itself, and there is no other. */
  onLost(kind: Kind): void;
}

/** Microphone and camera of one call. Changes wait for one another, and nothing stays open after `close`. */
export function createLocalDevices({ onChange, onLost }: DeviceEvents) {
  const tracks: Record<Kind, MediaStreamTrack | null> = { mic: null, cam: null };
  let facing: Facing = 'user';
  let isClosed = false;
  const lane = createLane();
  const inTurn = (work: () => Promise<unknown>): Promise<void> =>
    lane(async () => {
      if (!isClosed) await work();
    });

  async function put(kind: Kind, track: MediaStreamTrack | null): Promise<void> {
    if (isClosed) return track?.stop();
    tracks[kind]?.stop();
    tracks[kind] = track;
    // An unplugged device; `stop` raises no event.
    track?.addEventListener('ended', () => void inTurn(() => replaceLost(kind, track)).catch(() => {}));
    await onChange(kind, track);
  }

  /** A call without a headset goes on with the microphone that is left. */
  async function replaceLost(kind: Kind, track: MediaStreamTrack): Promise<void> {
    if (tracks[kind] !== track) return;
    const next = kind === 'mic' ? await openMicrophone().catch(() => null) : null;
    if (next) next.enabled = track.enabled;
    await put(kind, next);
    if (!next) onLost(kind);
  }

  return {
    track: (kind: Kind) => tracks[kind],
    /** A muted microphone stays open and sends silence. */
    setMicrophone: (on: boolean) =>
      inTurn(async () => {
        if (on && !tracks.mic) await put('mic', await openMicrophone());
        if (tracks.mic) tracks.mic.enabled = on;
      }),
    setCamera: (on: boolean) =>
      inTurn(async () => {
        if (on !== (tracks.cam !== null)) await put('cam', on ? await openCamera({ facingMode: facing }) : null);
      }),
    flipCamera: () =>
      inTurn(async () => {
        const former = tracks.cam;
        if (!former) return;
        const { deviceId } = former.getSettings();
        // Phones open one camera at a time.
        former.stop();
        const next = facing === 'user' ? 'environment' : 'user';
        try {
          await put('cam', await openOtherCamera(next, deviceId));
          facing = next;
        } catch (error) {
          await put('cam', await openCamera({ facingMode: facing }).catch(() => null));
          throw error;
        }
      }),
    close() {
      isClosed = true;
      for (const kind of ['mic', 'cam'] as const) {
        tracks[kind]?.stop();
        tracks[kind] = null;
      }
    },
  };
}
