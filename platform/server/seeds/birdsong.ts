const RATE = 16_000;

/** Start, length in seconds, first and last pitch and loudness of each call. */
const CALLS: [start: number, length: number, from: number, to: number, loudness: number][] = [0, 2.3, 4.4].flatMap(
  (start) => [
    [start + 0.2, 0.09, 2600, 3900, 0.5],
    [start + 0.36, 0.09, 2600, 3900, 0.7],
    [start + 0.55, 0.22, 3900, 2500, 1],
    [start + 0.95, 0.06, 3300, 4100, 0.45],
    [start + 1.06, 0.06, 3300, 4100, 0.6],
    [start + 1.17, 0.3, 3000, 3600, 0.85],
  ],
);

/** A few seconds of a bird, as a WAV file. */
export function singBirdsong(seconds: number): Buffer {
  const samples = new Int16Array(seconds * RATE);
  for (const [start, length, from, to, loudness] of CALLS) {
    let phase = 0;
    const count = Math.round(length * RATE);
    for (let index = 0; index < count; index += 1) {
      const share = index / count;
      const at = Math.round(start * RATE) + index;
      if (at >= samples.length) break;
      phase += (2 * Math.PI * (from + (to - from) * share + 120 * Math.sin(share * 40))) / RATE;
      samples[at] = loudness * 11_000 * Math.sin(Math.PI * share) ** 2 * Math.sin(phase);
    }
  }
  const header = Buffer.alloc(44);
  header.write('RIFF', 0);
  header.writeUInt32LE(36 + samples.byteLength, 4);
  header.write('WAVEfmt ', 8);
  header.writeUInt32LE(16, 16);
  header.writeUInt16LE(1, 20);
  header.writeUInt16LE(1, 22);
  header.writeUInt32LE(RATE, 24);
  header.writeUInt32LE(RATE * 2, 28);
  header.writeUInt16LE(2, 32);
  header.writeUInt16LE(16, 34);
  header.write('data', 36);
  header.writeUInt32LE(samples.byteLength, 40);
  return Buffer.concat([header, Buffer.from(samples.buffer)]);
}

/** How loud the song is over its length, in the 64 letters that the app draws a voice message from. */
export function waveformOf(wav: Buffer): string {
  const samples = new Int16Array(wav.buffer.slice(wav.byteOffset + 44, wav.byteOffset + wav.length));
  const part = Math.floor(samples.length / 64);
  return Array.from({ length: 64 }, (_, index) => {
    let peak = 0;
    for (const sample of samples.subarray(index * part, (index + 1) * part)) peak = Math.max(peak, Math.abs(sample));
    return Math.round((peak / 11_000) * 31).toString(32);
  }).join('');
}
