import { VrelCall } from '@/base/plugins';
import { isAndroidShell, isIos } from '@/base/runtime';
import { permissionState } from './mediaDevices';

/** A refusal that came faster than anybody can answer a question means that nobody was asked. */
const ANSWERED_REFUSAL_MS = 350;
/** A grant that took longer than opening a device does was given by the person just now. */
const ANSWERED_GRANT_MS = 600;

/** "denied" is an answer just given; "blocked" can only be changed in the settings. */
export type MicFailure = 'unsupported' | 'insecure' | 'blocked' | 'no-device' | 'denied' | 'busy' | 'error';

export const MIC_FAILURE_TEXT_KEYS: Readonly<Record<MicFailure, string>> = {
  denied: 'uirChatVoiceNoPermission',
  blocked: 'uirChatVoiceNoPermission',
  busy: 'uirChatVoiceMicBusy',
  'no-device': 'voiceMsg.noDevice',
  insecure: 'voiceMsg.insecure',
  unsupported: 'voiceMsg.unsupported',
  error: 'uirCallMicPermission',
};

/** `prompted`: the person was asked for the permission just now. Whoever gets the stream stops it. */
export type MicProbe =
  { status: 'granted'; stream: MediaStream; prompted: boolean } | { status: MicFailure; prompted: boolean };

/** Where a blocked permission is given back. */
export const PERMISSION_SETTINGS_TARGET = isAndroidShell ? 'android-settings' : isIos ? 'ios-settings' : 'browser';

/** Gives whether the phone shell opened the app's system settings. */
export async function openPopupPermissionSettings(): Promise<boolean> {
  if (!isAndroidShell) return false;
  return VrelCall.openBackgroundPopupSettings().then(
    () => true,
    () => false,
  );
}

async function priorState(): Promise<PermissionState | 'unknown'> {
  const state = await permissionState('microphone');
  // The shell's web view says "denied" and "prompt" without knowing what the phone allows.
  return isAndroidShell && state !== 'granted' ? 'unknown' : state;
}

async function lacksMicrophone(): Promise<boolean> {
  try {
    const devices = await navigator.mediaDevices.enumerateDevices();
    return devices.length > 0 && !devices.some(({ kind }) => kind === 'audioinput');
  } catch {
    return false;
  }
}

export function micFailureOf(error: unknown, wasAsked: boolean): MicFailure {
  switch (error instanceof Error ? error.name : '') {
    case 'NotAllowedError':
    case 'PermissionDeniedError':
    case 'SecurityError':
      return wasAsked ? 'denied' : 'blocked';
    case 'NotFoundError':
    case 'DevicesNotFoundError':
    case 'OverconstrainedError':
      return 'no-device';
    case 'NotReadableError':
    case 'TrackStartError':
    case 'AbortError':
      return 'busy';
    default:
      return 'error';
  }
}

/** Opens the microphone, asking for the permission where it has to; never throws. */
export async function probeMicrophone(): Promise<MicProbe> {
  if (typeof window === 'undefined') return { status: 'unsupported', prompted: false };
  if (!window.isSecureContext) return { status: 'insecure', prompted: false };
  if (!navigator.mediaDevices?.getUserMedia || typeof MediaRecorder === 'undefined') {
    return { status: 'unsupported', prompted: false };
  }
  const prior = await priorState();
  if (prior === 'denied') return { status: 'blocked', prompted: false };
  if (prior !== 'granted' && (await lacksMicrophone())) return { status: 'no-device', prompted: false };

  const asked = performance.now();
  const answeredAfter = (ms: number) => performance.now() - asked >= ms;
  try {
    const stream = await navigator.mediaDevices.getUserMedia({ audio: true });
    // Safari and Firefox say "prompt" also after the person has allowed it for this visit: only the time tells.
    return { status: 'granted', stream, prompted: prior !== 'granted' && answeredAfter(ANSWERED_GRANT_MS) };
  } catch (error) {
    const prompted = answeredAfter(ANSWERED_REFUSAL_MS);
    return { status: micFailureOf(error, prompted), prompted };
  }
}
