import { useEffect } from 'react';
import { type NativeCallAction, VrelCall } from '@/base/plugins';
import { isAndroidShell } from '@/base/runtime';
import type { CallPhase, CallUi } from './callState';

/** The phone's own screen and service for calls. Outside its shell there are none, and nothing happens. */

const SERVICE_PHASES: readonly CallPhase[] = ['dialing', 'ringingOut', 'connecting', 'active'];
/** A shell that cannot do it leaves the call as it is. */
const ignored = () => undefined;

/** The call for which the phone's own screen rings. */
export async function nativeRingingRoomId(): Promise<string | null> {
  if (!isAndroidShell) return null;
  const state = await VrelCall.isRinging().catch(ignored);
  return (state?.ringing && state.invite?.roomID) || null;
}

export function dismissNativeIncoming(roomID: string, releaseLockScreen: boolean): void {
  if (isAndroidShell) VrelCall.dismissIncoming({ roomID, releaseLockScreen }).catch(ignored);
}

/** The shell sends the refusal itself. */
export function declineNativeCall(invite: NativeCallAction['invite']): void {
  if (isAndroidShell) VrelCall.declineNative({ invite }).catch(ignored);
}

export async function setNativeSpeaker(on: boolean): Promise<void> {
  if (isAndroidShell) await VrelCall.setSpeaker({ on }).catch(ignored);
}

const startOngoing = async (video: boolean) =>
  (await VrelCall.startOngoing({ video }).catch(ignored))?.started === true;

let previous: CallUi | null = null;
let isServiceOn = false;
let isServiceVideo = false;
let isStarting = false;

/** Before a new call the former one is forgotten. */
export function forgetNativeCall(): void {
  previous = null;
}

/** Keeps the phone's screen and its service for running calls in step with the call. */
export function syncNativeCallService(ui: CallUi): void {
  if (!isAndroidShell) return;
  const former = previous;
  previous = ui;
  const isOver = ui.phase === 'ended';
  if (former?.phase === 'ringingIn' && ui.phase !== 'ringingIn') dismissNativeIncoming(ui.callId, isOver);
  if (isOver) {
    if (isServiceOn || former) VrelCall.stopOngoing().catch(ignored);
    isServiceOn = false;
    return;
  }
  const video = ui.media.camOn;
  if (!SERVICE_PHASES.includes(ui.phase) || isStarting || (isServiceOn && isServiceVideo === video)) return;
  isStarting = true;
  void startOngoing(video).then((isStarted) => {
    isStarting = false;
    isServiceOn = isStarted;
    isServiceVideo = video;
    if (!isStarted || !previous) return;
    // what has changed while it started
    if (previous.phase === 'ended') {
      isServiceOn = false;
      VrelCall.stopOngoing().catch(ignored);
    } else {
      syncNativeCallService(previous);
    }
  });
}

/** A browser gives the lock back whenever the page is hidden. */
function holdWakeLock(): () => void {
  let lock: WakeLockSentinel | undefined;
  let isReleased = false;
  const request = async () => {
    if (isReleased || document.visibilityState !== 'visible') return;
    try {
      const granted = await navigator.wakeLock?.request('screen');
      if (isReleased) await granted?.release();
      else lock = granted;
    } catch (error) {
      console.warn('Screen wake lock unavailable:', error);
    }
  };
  void request();
  document.addEventListener('visibilitychange', request);
  return () => {
    isReleased = true;
    document.removeEventListener('visibilitychange', request);
    void lock?.release().catch(ignored);
  };
}

/** Keeps the screen on. */
export function useCallKeepAwake(active: boolean): void {
  useEffect(() => {
    if (!active) return;
    if (!isAndroidShell) return holdWakeLock();
    VrelCall.setKeepScreenOn({ on: true }).catch(ignored);
    return () => void VrelCall.setKeepScreenOn({ on: false }).catch(ignored);
  }, [active]);
}
