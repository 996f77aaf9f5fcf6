import { VrelCall } from '@/base/plugins';
import { isAndroidShell } from '@/base/runtime';
import { createGenerationCounter } from '@/base/singleFlight';
import { diagLog } from '@/diagnostics/diagLog';
import type { CallUi } from './callState';
import { permissionState, stopStream } from './mediaDevices';
import { useCallStore } from './useCallStore';

async function isCameraAllowed(): Promise<boolean> {
  if (!isAndroidShell) return (await permissionState('camera')) === 'granted';
  try {
    const { camera } = await VrelCall.getMediaPermissions();
    return camera === true || camera === 'granted';
  } catch {
    return false;
  }
}

/** Nothing is asked while it rings: without the permission there is no picture. */
async function openPreview(): Promise<MediaStream | null> {
  if (!(await isCameraAllowed())) return null;
  try {
    return await navigator.mediaDevices.getUserMedia({ video: { facingMode: 'user' } });
  } catch (error) {
    diagLog(`call: preview unavailable ${error}`, 'warn');
    return null;
  }
}

const generations = createGenerationCounter();
let isOpening = false;

/** Shows the own camera behind an incoming video call, for as long as it rings. */
export function syncIncomingPreview({ phase, media }: CallUi): void {
  const { preview } = useCallStore.getState();
  if (phase !== 'ringingIn' || !media.localPreview) {
    generations.bump();
    if (preview) {
      stopStream(preview);
      useCallStore.setState({ preview: null });
    }
    return;
  }
  if (preview || isOpening) return;
  isOpening = true;
  const generation = generations.bump();
  void openPreview().then((stream) => {
    isOpening = false;
    if (generations.isCurrent(generation)) useCallStore.setState({ preview: stream });
    else if (stream) stopStream(stream);
  });
}
