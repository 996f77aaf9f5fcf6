/** Makes the app's three sounds from soft sine tones: `npx tsx scripts/makeSounds.ts`. The files are committed. */
import { mkdirSync, writeFileSync } from 'node:fs';
import { Mp3Encoder } from '@breezystack/lamejs';

const SAMPLE_RATE = 44_100;
const KBPS = 64;
const FRAME = 1152;

interface Tone {
  /** seconds from the start */
  at: number;
  length: number;
  hertz: number[];
  volume: number;
  /** seconds in which the tone swells and dies away */
  fadeIn: number;
  fadeOut: number;
}

const tone = (at: number, length: number, hertz: number[], fadeOut = length * 0.8): Tone => ({
  at,
  length,
  hertz,
  volume: 0.45,
  fadeIn: 0.012,
  fadeOut,
});

/** Loops end in silence, so that the joint cannot be heard. */
const SOUNDS: Record<string, { seconds: number; tones: Tone[] }> = {
  message: { seconds: 0.5, tones: [tone(0, 0.2, [783.99]), tone(0.11, 0.36, [1174.66])] },
  dial: { seconds: 4, tones: [tone(0, 1, [425], 0.05)] },
  ring: {
    seconds: 3.2,
    tones: [
      tone(0, 0.45, [659.25, 1318.5]),
      tone(0.22, 0.45, [783.99, 1567.98]),
      tone(0.44, 0.7, [987.77, 1975.53]),
      tone(1.0, 0.45, [659.25, 1318.5]),
      tone(1.22, 0.45, [783.99, 1567.98]),
      tone(1.44, 0.9, [987.77, 1975.53]),
    ],
  },
};

/** Half a cosine, so that neither end of a fade clicks. */
const ease = (share: number) => (1 - Math.cos(Math.PI * Math.min(1, Math.max(0, share)))) / 2;

function sampleAt(seconds: number, tones: Tone[]): number {
  return tones.reduce((sum, { at, length, hertz, volume, fadeIn, fadeOut }) => {
    const time = seconds - at;
    if (time < 0 || time > length) return sum;
    const loudness = volume * ease(time / fadeIn) * ease((length - time) / fadeOut);
    // Each further tone is an overtone at a quarter of the loudness of the one before.
    return sum + hertz.reduce((wave, pitch, n) => wave + Math.sin(2 * Math.PI * pitch * time) / 4 ** n, 0) * loudness;
  }, 0);
}

const folder = new URL('../public/sounds/', import.meta.url);
mkdirSync(folder, { recursive: true });
for (const [name, { seconds, tones }] of Object.entries(SOUNDS)) {
  const samples = Int16Array.from({ length: seconds * SAMPLE_RATE }, (_, index) => {
    const level = sampleAt(index / SAMPLE_RATE, tones);
    return Math.round(Math.min(1, Math.max(-1, level)) * 32_767);
  });
  const encoder = new Mp3Encoder(1, SAMPLE_RATE, KBPS);
  const parts: Uint8Array[] = [];
  for (let start = 0; start < samples.length; start += FRAME) {
    parts.push(new Uint8Array(encoder.encodeBuffer(samples.subarray(start, start + FRAME))));
  }
  parts.push(new Uint8Array(encoder.flush()));
  writeFileSync(new URL(`${name}.mp3`, folder), Buffer.concat(parts));
}
