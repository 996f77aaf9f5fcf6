/*
 * Plays voice messages through one lazily created audio element and tells subscribers how far they
 * are. A request becomes the current message and is shown as loading; from then on the element's
 * own events move the status, while an animation frame loop moves the progress. Ending, stopping
 * and failing all clear the current message, and failed ids are remembered apart from it.
 * Components read their message's slice through a hook on the shared player.
 */
import { useSyncExternalStore } from 'react';
import { createListeners } from '@/base/emitter';
import { useCallStore } from '@/call/useCallStore';
import { isDeletedMessage } from '@/messages/messageOrder';
import { useMessageStore } from '@/messages/useMessageStore';

/**
 * Progress is rounded down to 64ths, so a message of 10 seconds causes an update about every 0.16
 * seconds instead of every frame.
 */
const PROGRESS_STEPS = 64;

export interface VoicePlayback {
  status: 'idle' | 'loading' | 'playing' | 'paused' | 'error';
  /** 0 to 1 */
  progress: number;
}

interface VoiceRequest {
  /** the message */
  id: string;
  url: string;
  /** for a recording that does not say so itself */
  durationSec: number;
}

/**
 * Shared constants, because useSyncExternalStore compares snapshots by identity: a new object on
 * each read would render without end.
 */
const VOICE_PLAYBACK_IDLE: VoicePlayback = { status: 'idle', progress: 0 };
const VOICE_PLAYBACK_ERROR: VoicePlayback = { status: 'error', progress: 0 };

/** Plays one voice message at a time, through one audio element for the whole app. */
export class VoicePlayer {
  private audio?: HTMLAudioElement;
  private current?: VoiceRequest;
  private playback = VOICE_PLAYBACK_IDLE;
  private frame = 0;
  /**
   * Ids stay here after the current message is cleared, until they are played again or clearError
   * is called.
   */
  private readonly failed = new Set<string>();
  private readonly changes = createListeners();
  private readonly createAudio: () => HTMLAudioElement;

  constructor(createAudio = () => new Audio()) {
    this.createAudio = createAudio;
  }

  /**
   * Has to stand below changes, as fields are initialised in order.
   */
  subscribe = this.changes.listen;

  sliceOf(id: string): VoicePlayback {
    if (this.current?.id === id) return this.playback;
    return this.failed.has(id) ? VOICE_PLAYBACK_ERROR : VOICE_PLAYBACK_IDLE;
  }

  toggle(request: VoiceRequest): void {
    if (this.current?.id !== request.id) this.play(request);
    else if (this.playback.status === 'playing' || this.playback.status === 'loading') this.audio?.pause();
    else this.start();
  }

  play(request: VoiceRequest): void {
    const audio = this.ownAudio();
    this.failed.delete(request.id);
    // Fails before the element is touched, so another message that is playing goes on.
    if (!request.url) {
      this.fail(request.id);
      return;
    }
    cancelAnimationFrame(this.frame);
    // The old message is paused before current changes. Its 'pause' event may come later, when the
    // new one already plays; the handler therefore checks audio.paused.
    audio.pause();
    this.current = request;
    this.update({ status: 'loading', progress: 0 });
    audio.src = request.url;
    audio.currentTime = 0;
    this.start();
  }

  stop(): void {
    cancelAnimationFrame(this.frame);
    if (!this.current) return;
    // Clears current first, so the 'pause' event that follows finds no message to mark as paused.
    // Without its src the element's 'error' event is ignored too.
    this.finish();
    this.audio?.pause();
    this.audio?.removeAttribute('src');
    this.audio?.load();
  }

  clearError(id: string): void {
    if (this.failed.delete(id)) this.announce();
  }

  private start(): void {
    const { current } = this;
    if (!current || !this.audio) return;
    this.update({ ...this.playback, status: 'loading' });
    this.audio.play().catch((error: unknown) => {
      // A pause or a new source interrupts a pending play() with an AbortError, which is no
      // failure. The comparison by identity drops a rejection that belongs to an earlier request.
      const isAbort = error instanceof DOMException && error.name === 'AbortError';
      if (!isAbort && this.current === current) this.fail(current.id);
    });
  }

  /** A hidden page plays nothing, nor does a deleted message, and a call wants silence. */
  private ownAudio(): HTMLAudioElement {
    // The listeners below are added once, together with the element, and are never removed.
    if (this.audio) return this.audio;
    const audio = this.createAudio();
    this.audio = audio;
    audio.preload = 'auto';
    document.addEventListener('visibilitychange', () => {
      if (document.visibilityState === 'hidden') this.stop();
    });
    window.addEventListener('pagehide', () => this.stop());
    // Media events do not bubble, so only the capture phase brings a video's 'play' to the
    // document.
    document.addEventListener('play', ({ target }) => target instanceof HTMLVideoElement && this.stop(), true);
    useCallStore.subscribe(({ ui }, { ui: former }) => {
      if (ui && !former) this.stop();
    });
    // nothing is left by which it could be paused
    useMessageStore.subscribe(() => isDeletedMessage(this.current?.id ?? '') && this.stop());

    audio.addEventListener('playing', () => {
      if (!this.current) return;
      this.update({ ...this.playback, status: 'playing' });
      this.followProgress();
    });
    audio.addEventListener('waiting', () => {
      if (this.playback.status === 'playing') this.update({ ...this.playback, status: 'loading' });
    });
    audio.addEventListener('pause', () => {
      // That of the message before, which this one has followed: some browsers report it, others don't.
      if (!audio.paused) return;
      cancelAnimationFrame(this.frame);
      // Browsers pause an element at its end before they report 'ended'; without this check the
      // message would briefly show as paused.
      if (this.current && !audio.ended) this.update({ ...this.playback, status: 'paused' });
    });
    audio.addEventListener('ended', () => this.finish());
    audio.addEventListener('error', () => {
      if (this.current && audio.hasAttribute('src')) this.fail(this.current.id);
    });
    return audio;
  }

  private followProgress(): void {
    // Keeps a single loop, as 'playing' comes again after each wait for data.
    cancelAnimationFrame(this.frame);
    const { audio, current } = this;
    if (!audio || !current || audio.paused) return;
    const { duration, currentTime } = audio;
    // A recorded file may report NaN or Infinity. With 10 seconds as the total, a currentTime of
    // 3.3 gives 21.12 steps, rounded down to 21/64, about 0.328.
    const total = Number.isFinite(duration) && duration > 0 ? duration : current.durationSec;
    if (total > 0) {
      const progress = Math.floor(Math.min(1, currentTime / total) * PROGRESS_STEPS) / PROGRESS_STEPS;
      this.update({ ...this.playback, progress });
    }
    this.frame = requestAnimationFrame(() => this.followProgress());
  }

  private finish(): void {
    cancelAnimationFrame(this.frame);
    this.current = undefined;
    this.playback = VOICE_PLAYBACK_IDLE;
    this.announce();
  }

  private fail(id: string): void {
    this.failed.add(id);
    if (this.current?.id !== id) {
      this.announce();
      return;
    }
    // As in stop, current is cleared before the pause, so the error is not overwritten by
    // 'paused'.
    this.finish();
    this.audio?.pause();
  }

  private update(next: VoicePlayback): void {
    // Keeps the object's identity while nothing changes, so frames within one step cause no
    // render.
    if (next.status === this.playback.status && next.progress === this.playback.progress) return;
    this.playback = next;
    this.announce();
  }

  private announce(): void {
    this.changes.tell();
  }
}

export const voicePlayer = new VoicePlayer();

/** How far one voice message has been played. */
export const useVoicePlayback = (id: string): VoicePlayback =>
  useSyncExternalStore(voicePlayer.subscribe, () => voicePlayer.sliceOf(id));
