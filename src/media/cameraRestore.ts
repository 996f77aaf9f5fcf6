import { onPageVisible } from '@/base/appLifecycle';
import { createListeners } from '@/base/emitter';
import { type NativeCapture, phoneShell, VrelFile } from '@/base/plugins';
import { isAndroidShell } from '@/base/runtime';
import { pushPage } from '@/mobile/shell/frame/useNavStore';
import { chatPathOf } from '@/notifications/openChatPath';
import { clearCameraCaptureArm, decideCameraResume, readCameraCaptureMark, traceCameraCapture } from './cameraMarks';

interface CameraHandoff {
  conversationID: string;
  file: File;
  kind: 'image' | 'video';
}

/** What was taken before the phone ended the page, until the composer of its chat takes it. */
let waiting: CameraHandoff | undefined;
const handoffs = createListeners();

export function putCameraHandoff(handoff: CameraHandoff): void {
  waiting = handoff;
  handoffs.tell();
}

/** Nothing when none waits for this chat. */
export function takeCameraHandoff(conversationID: string): CameraHandoff | undefined {
  if (waiting?.conversationID !== conversationID) return undefined;
  const taken = waiting;
  waiting = undefined;
  return taken;
}

export const subscribeCameraHandoff = handoffs.listen;

/** The phone refused the camera. Gives the function that stops listening. */
export function onCameraDenied(listener: () => void): () => void {
  window.addEventListener('vq-camera-denied', listener);
  return () => window.removeEventListener('vq-camera-denied', listener);
}

async function readCapture({ path, name, mime }: NativeCapture): Promise<File> {
  const fileUrl = `file://${path}`;
  const response = await fetch(phoneShell()?.convertFileSrc?.(fileUrl) ?? fileUrl);
  if (!response.ok) throw new Error(`read captured file ${response.status}`);
  const bytes = await response.blob();
  return new File([bytes], name || 'capture', { type: mime || bytes.type });
}

const forgetCapture = () => VrelFile.ackRestoredCapture().catch(() => {});

async function restore(): Promise<void> {
  const native = await VrelFile.peekRestoredCapture();
  const mark = readCameraCaptureMark();
  const decision = decideCameraResume(mark, native, Date.now());
  const outcome = decision.action === 'drop' ? `drop:${decision.reason}` : 'open';
  traceCameraCapture(`restore native=${native?.path || 'none'} armed=${mark?.conversationID ?? 'none'} -> ${outcome}`);
  if (decision.action === 'drop') {
    if (decision.reason === 'noNative') return;
    await forgetCapture();
    clearCameraCaptureArm();
    return;
  }
  if (!native) return;
  const { conversationID } = decision;
  const file = await readCapture(native);
  await forgetCapture();
  clearCameraCaptureArm();
  putCameraHandoff({ conversationID, file, kind: native.kind === 'video' ? 'video' : 'image' });
  pushPage(chatPathOf(conversationID));
  traceCameraCapture(`restore pushed ${conversationID} size=${file.size}`);
}

let restoring = false;

/** Brings a photo back to its chat when the phone ended the page while the camera was open. */
export async function restoreCameraCapture(): Promise<void> {
  if (!isAndroidShell || restoring) return;
  restoring = true;
  try {
    await restore();
  } catch (error) {
    // the mark and the photo stay for the next attempt
    traceCameraCapture(`restore failed ${error}`);
    console.warn('[camera] restore failed', error);
  } finally {
    restoring = false;
  }
}

/** Tries again whenever the app comes to the front while a photo is awaited; gives the function that stops it. */
export const watchCameraResume = (): (() => void) =>
  onPageVisible(() => {
    if (readCameraCaptureMark()) void restoreCameraCapture();
  });
