/*
 * Turns a ring mode into tones, vibration or a request for the phone's own call screen.
 * `setRingMode` stores the mode and the caller in module variables, `evaluate` collects the
 * circumstances, the pure `decideRingPolicy` chooses, and `apply` carries the choice out. In the
 * Android shell the ringer is read asynchronously, so the counter `evaluation` drops a choice that
 * a later call has overtaken. A change of visibility during an incoming call decides anew.
 */
import { VrelCall } from '@/base/plugins';
import { isAndroidShell } from '@/base/runtime';
import { diagLog } from '@/diagnostics/diagLog';
import type { RingMode } from './callEvents';
import type { CallInvitation } from './callSignals';
import { nativeRingingRoomId } from './nativeCall';
import { TonePlayer } from './tonePlayer';

const VIBRATE_ONCE_MS = 300;
const VIBRATE_LOOP_MS = 1000;
const VIBRATE_EVERY_MS = 2000;

interface RingSituation {
  mode: RingMode;
  /** of the phone: "normal", "vibrate", or silent by another name */
  ringer: string;
  foreground: boolean;
  androidShell: boolean;
  /** the phone's own call screen rings */
  nativeRinging: boolean;
}

interface RingDecision {
  sound?: 'ring' | 'dial';
  vibrate?: 'loop' | 'once';
  /** the phone shall show its own call screen */
  askNative: boolean;
}

function decideRingPolicy(situation: RingSituation): RingDecision {
  const { mode, ringer, foreground, androidShell, nativeRinging } = situation;
  const silence: RingDecision = { askNative: false };
  if (mode === 'incoming') {
    // In the background the page stays silent and asks for the call screen, unless that rings
    // already. In the foreground a ringing call screen silences the page, so the two never ring
    // together.
    if (androidShell && !foreground) return { askNative: !nativeRinging };
    if (androidShell && nativeRinging) return silence;
    if (ringer === 'normal') return { sound: 'ring', vibrate: 'loop', askNative: false };
    return ringer === 'vibrate' ? { vibrate: 'loop', askNative: false } : silence;
  }
  if (mode === 'outgoing') {
    if (ringer === 'normal') return { sound: 'dial', askNative: false };
    return ringer === 'vibrate' ? { vibrate: 'once', askNative: false } : silence;
  }
  return silence;
}

/** What the phone's own call screen shows. */
interface IncomingContext {
  invite: CallInvitation;
  caller: string;
}

const vibrate = (ms: number) => {
  try {
    navigator.vibrate?.(ms);
  } catch {
    // A phone that refuses to vibrate stays still.
  }
};

const tones = new TonePlayer();
let mode: RingMode = 'off';
let context: IncomingContext | null = null;
/** the latest decision counts */
let evaluation = 0;
let vibrating: ReturnType<typeof setInterval> | undefined;
let isWatchingVisibility = false;

function apply({ sound, vibrate: vibration, askNative }: RingDecision): void {
  // Each decision starts from stillness: without this, a second evaluation would leave the first
  // interval running with nothing to clear it.
  clearInterval(vibrating);
  vibrate(0);
  if (sound === 'ring') tones.startRingTone();
  else if (sound === 'dial') tones.startDialTone();
  else tones.stop();
  if (vibration === 'once') vibrate(VIBRATE_ONCE_MS);
  if (vibration === 'loop') {
    vibrate(VIBRATE_LOOP_MS);
    // One second of vibration, then one of rest: 1000 ms out of every 2000.
    vibrating = setInterval(() => vibrate(VIBRATE_LOOP_MS), VIBRATE_EVERY_MS);
  }
  if (askNative && context) {
    VrelCall.showIncoming(context).catch((error) => diagLog(`call: showIncoming failed ${error}`, 'warn'));
  }
}

async function readRinger(): Promise<Pick<RingSituation, 'ringer' | 'nativeRinging'>> {
  const [ringer, ringingRoom] = await Promise.all([
    VrelCall.getRingerMode().catch(() => undefined),
    nativeRingingRoomId(),
  ]);
  // A ringer mode that cannot be read counts as "normal", so the call is heard rather than missed.
  return { ringer: ringer?.mode ?? 'normal', nativeRinging: ringingRoom !== null };
}

function evaluate(): void {
  evaluation += 1;
  const current = evaluation;
  const decide = (ringer: Pick<RingSituation, 'ringer' | 'nativeRinging'>) => {
    // For example, "incoming" starts evaluation 1 and "off" raises the counter to 2 before the
    // ringer is read: the late answer finds 1 !== 2 and rings nothing.
    if (current !== evaluation) return;
    // Visibility and `mode` are read after the wait, as they may have changed meanwhile.
    const foreground = document.visibilityState === 'visible';
    apply(decideRingPolicy({ mode, foreground, androidShell: isAndroidShell, ...ringer }));
  };
  if (isAndroidShell) void readRinger().then(decide);
  else decide({ ringer: 'normal', nativeRinging: false });
}

function watchVisibility(): void {
  if (isWatchingVisibility) return;
  isWatchingVisibility = true;
  document.addEventListener('visibilitychange', () => {
    if (mode === 'incoming') evaluate();
  });
}

/** Makes a call heard: by the page, or by the phone while the app is in the background. */
export function setRingMode(next: RingMode, incoming?: IncomingContext): void {
  watchVisibility();
  mode = next;
  if (incoming) context = incoming;
  if (next === 'off') {
    context = null;
    // Outdates a ringer reading still under way, which could otherwise start the tone again after
    // the call.
    evaluation += 1;
    apply({ askNative: false });
  } else {
    evaluate();
  }
}
