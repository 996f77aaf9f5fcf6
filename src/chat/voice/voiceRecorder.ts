import { createListeners } from '@/base/emitter';
import { stopStream } from '@/call/mediaDevices';
import { type MicFailure, probeMicrophone } from '@/call/micProbe';
import { describeError, diagLog } from '@/diagnostics/diagLog';
import { VOICE_BAR_COUNT, VOICE_MAX_SECONDS, voiceFile, voiceSecondsOf } from './voiceRules';
import { startVoiceTake, type VoiceTake } from './voiceTake';

const MIN_MS = 1000;
const LEVEL_SAMPLE_MS = 50;
/** The bars are drawn at every second measurement. */
const SAMPLES_A_BAR = 2;

interface Recording {
  file: File;
  /** whole seconds */
  duration: number;
  /** the loudness, from 0 to 1, every 50 ms */
  levels: number[];
}

export type VoiceFailure = MicFailure | 'record-error' | 'empty';

export interface RecorderEvents {
  onComplete: (recording: Recording) => void;
  onTooShort: () => void;
  onFailure: (failure: VoiceFailure) => void;
  /** The person has answered the system's question, and let go of the button for it: nothing was recorded. */
  onPermissionJustGranted: () => void;
}

export interface RecorderSnapshot {
  phase: 'idle' | 'requesting' | 'recording';
  elapsedMs: number;
  /** the latest levels, the newest last */
  live: readonly number[];
}

const IDLE: RecorderSnapshot = { phase: 'idle', elapsedMs: 0, live: [] };

interface Running {
  take: VoiceTake;
  startedAt: number;
  levels: number[];
  timer: ReturnType<typeof setInterval>;
}

/** Records while it is pressed. Without a listener it does nothing, and what was begun is dropped. */
export class VoiceRecorder {
  private snapshot = IDLE;
  private running?: Running;
  /** Raised by every press and release: the microphone may open when the finger has long gone. */
  private presses = 0;
  /** Told when the button is let go of: the finger that lifts would close an explanation. */
  private failure?: VoiceFailure;
  private events?: RecorderEvents;
  private readonly changes = createListeners();
  private readonly probe;
  private readonly startTake;

  constructor({ probe = probeMicrophone, startTake = startVoiceTake } = {}) {
    this.probe = probe;
    this.startTake = startTake;
  }

  subscribe = this.changes.listen;
  getSnapshot = (): RecorderSnapshot => this.snapshot;

  listen(events: RecorderEvents): () => void {
    this.events = events;
    return () => {
      this.events = undefined;
      this.release({ cancel: true });
    };
  }

  async press(): Promise<void> {
    if (!this.events || this.snapshot.phase !== 'idle') return;
    this.presses += 1;
    const press = this.presses;
    this.show({ ...IDLE, phase: 'requesting' });
    const probe = await this.probe();
    this.show(IDLE);
    if (probe.status !== 'granted') {
      this.failure = probe.status;
      if (press !== this.presses) this.tellFailure();
    } else if (this.events && !probe.prompted && press === this.presses) {
      this.begin(probe.stream);
    } else {
      stopStream(probe.stream);
      if (probe.prompted) this.events?.onPermissionJustGranted();
    }
  }

  release({ cancel = false } = {}): void {
    this.presses += 1;
    this.tellFailure();
    void this.end(cancel);
  }

  private tellFailure(): void {
    const { failure } = this;
    this.failure = undefined;
    if (failure) this.events?.onFailure(failure);
  }

  private begin(stream: MediaStream): void {
    const onBroken = () => {
      this.release({ cancel: true });
      this.events?.onFailure('record-error');
    };
    try {
      const take = this.startTake(stream, { onBroken, onInterrupted: () => this.release() });
      const timer = setInterval(() => this.tick(), LEVEL_SAMPLE_MS);
      this.running = { take, timer, startedAt: performance.now(), levels: [] };
      this.show({ ...IDLE, phase: 'recording' });
    } catch (error) {
      diagLog(`voice: not recorded ${describeError(error)}`, 'warn');
      stopStream(stream);
      this.events?.onFailure('record-error');
    }
  }

  private tick(): void {
    if (!this.running) return;
    const { take, startedAt, levels } = this.running;
    levels.push(take.loudness() ?? 0);
    const elapsedMs = Math.floor(performance.now() - startedAt);
    if (elapsedMs >= VOICE_MAX_SECONDS * 1000) {
      void this.end(false);
    } else if (levels.length % SAMPLES_A_BAR === 0) {
      const live = [...this.snapshot.live, levels.at(-1) ?? 0].slice(-VOICE_BAR_COUNT);
      this.show({ phase: 'recording', elapsedMs, live });
    }
  }

  private async end(isCancelled: boolean): Promise<void> {
    // The screen may go away before the file is whole: what was let go of is sent all the same.
    const { running, events } = this;
    if (!running) return;
    this.running = undefined;
    clearInterval(running.timer);
    const durationMs = performance.now() - running.startedAt;
    this.show(IDLE);
    const blob = await running.take.finish();
    if (isCancelled) return;
    if (durationMs < MIN_MS) events?.onTooShort();
    else if (blob.size === 0) events?.onFailure('empty');
    else {
      events?.onComplete({
        file: voiceFile(blob),
        duration: voiceSecondsOf(durationMs),
        levels: running.levels,
      });
    }
  }

  private show(snapshot: RecorderSnapshot): void {
    this.snapshot = snapshot;
    this.changes.tell();
  }
}
