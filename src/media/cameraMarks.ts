import { DAY_MS } from '@/base/durations';
import { readLocal, removeLocal, writeLocal } from '@/base/storage';

/** The phone may end the page while its camera is open: these marks say which chat the picture was for. */
const ARMED_KEY = 'vq.cameraCapture.armed';
const TRACE_KEY = 'vq.cameraCapture.trace';
const TRACE_MAX_CHARS = 1500;

interface CameraCaptureMark {
  conversationID: string;
  at: number;
}

/** What the phone shell still holds of a camera that was open when the page ended. */
interface RestoredCapture {
  path?: string;
  kind?: string;
  name?: string;
  mime?: string;
}

type CameraResume =
  | { action: 'open'; conversationID: string }
  | { action: 'drop'; reason: 'noNative' | 'badNative' | 'expired' | 'noArmed' };

export function armCameraCapture(conversationID: string): void {
  writeLocal(ARMED_KEY, JSON.stringify({ conversationID, at: Date.now() } satisfies CameraCaptureMark));
}

export const clearCameraCaptureArm = () => removeLocal(ARMED_KEY);

export function parseCameraCaptureMark(text: string | null): CameraCaptureMark | undefined {
  try {
    const mark = JSON.parse(text ?? 'null') as Partial<CameraCaptureMark> | null;
    const { conversationID, at } = mark ?? {};
    return typeof conversationID === 'string' && conversationID && typeof at === 'number'
      ? { conversationID, at }
      : undefined;
  } catch {
    return undefined;
  }
}

export const readCameraCaptureMark = () => parseCameraCaptureMark(readLocal(ARMED_KEY));

export function decideCameraResume(
  mark: CameraCaptureMark | undefined,
  restored: RestoredCapture | undefined,
  now: number,
): CameraResume {
  if (!restored?.path) return { action: 'drop', reason: 'noNative' };
  if (restored.kind !== 'image' && restored.kind !== 'video') return { action: 'drop', reason: 'badNative' };
  if (!mark) return { action: 'drop', reason: 'noArmed' };
  if (now - mark.at > DAY_MS) return { action: 'drop', reason: 'expired' };
  return { action: 'open', conversationID: mark.conversationID };
}

/** A few lines for the diagnostic log; the oldest fall off. */
export function traceCameraCapture(message: string): void {
  const line = `${new Date().toISOString().slice(11, 23)} ${message}`;
  writeLocal(TRACE_KEY, `${readLocal(TRACE_KEY) ?? ''}${line}\n`.slice(-TRACE_MAX_CHARS));
}
