import { resolveAssetUrl } from '@/base/config';

type Tone = 'dial' | 'ring';

const VOLUMES: Record<Tone, number> = { dial: 0.5, ring: 0.7 };

/** One tone at a time, over and over. */
export class TonePlayer {
  private playing: HTMLAudioElement | null = null;

  startDialTone = () => this.start('dial');
  startRingTone = () => this.start('ring');

  stop(): void {
    if (!this.playing) return;
    this.playing.pause();
    this.playing.currentTime = 0;
    this.playing = null;
  }

  private start(tone: Tone): void {
    this.stop();
    const audio = new Audio(resolveAssetUrl(`sounds/${tone}.mp3`));
    audio.loop = true;
    audio.volume = VOLUMES[tone];
    this.playing = audio;
    // A page that nobody has touched may not play: the screen shows the call.
    audio.play().catch(() => {});
  }
}
