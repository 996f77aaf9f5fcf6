import { resolveAssetUrl } from '@/base/config';

const GESTURES = ['click', 'keydown', 'touchstart'] as const;
const VOLUME = 0.6;

/** Plays the sound of a new message. A browser lets a page play only after the first touch or key. */
export class MessageSoundPlayer {
  private audio: HTMLAudioElement | null = null;
  private isArmed = false;
  private isUnlocked = false;

  arm(): void {
    if (this.isArmed || typeof window === 'undefined') return;
    this.isArmed = true;
    if (!this.isUnlocked) for (const gesture of GESTURES) window.addEventListener(gesture, this.unlock);
  }

  disarm(): void {
    if (!this.isArmed) return;
    this.isArmed = false;
    this.stopWaitingForGesture();
    if (this.audio) this.rewind(this.audio);
  }

  play(): void {
    if (!this.isArmed) return;
    const audio = this.element();
    if (!audio) return;
    // In a busy group the next message would cut it off, again and again.
    const isHeard = !audio.muted && !audio.paused && !audio.ended;
    if (isHeard) return;
    audio.muted = false;
    audio.volume = VOLUME;
    audio.currentTime = 0;
    audio.play().catch(() => undefined);
  }

  private readonly unlock = () => {
    this.stopWaitingForGesture();
    this.isUnlocked = true;
    const audio = this.element();
    if (!audio) return;
    audio.muted = true;
    audio.play().then(
      () => this.rewind(audio),
      () => undefined,
    );
  };

  private rewind(audio: HTMLAudioElement): void {
    audio.pause();
    audio.currentTime = 0;
    audio.muted = true;
  }

  private stopWaitingForGesture(): void {
    for (const gesture of GESTURES) window.removeEventListener(gesture, this.unlock);
  }

  private element(): HTMLAudioElement | null {
    if (this.audio) return this.audio;
    try {
      this.audio = new Audio(resolveAssetUrl('sounds/message.mp3'));
      this.audio.preload = 'auto';
      this.audio.muted = true;
    } catch {
      // Without sound output the app stays silent.
    }
    return this.audio;
  }
}

export const messageSoundPlayer = new MessageSoundPlayer();
