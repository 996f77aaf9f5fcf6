/** Bars of every drawing of a voice. */
export const VOICE_BAR_COUNT = 32;
/** A longer recording is sent by itself. */
export const VOICE_MAX_SECONDS = 60;

/** Whole seconds of a recording, at least one. */
export const voiceSecondsOf = (ms: number): number =>
  ms > 0 && Number.isFinite(ms) ? Math.max(1, Math.floor(ms / 1000)) : 1;

/** Loudness comes on the scale of hearing, where speech hardly moves: its square shows the words. */
export const barHeightOf = (level: number): string => `${Math.round(level ** 2 * 100)}%`;

/** Some browsers call sound alone a video. */
const VOICE_TYPES: Readonly<Record<string, [type: string, extension: string]>> = {
  'audio/mp4': ['audio/mp4', 'm4a'],
  'video/mp4': ['audio/mp4', 'm4a'],
  'audio/x-m4a': ['audio/mp4', 'm4a'],
  'audio/ogg': ['audio/ogg', 'ogg'],
};

export function voiceFile(blob: Blob): File {
  const recorded = blob.type.split(';', 1).join('').trim().toLowerCase();
  const [type, extension] = VOICE_TYPES[recorded] ?? ['audio/webm', 'webm'];
  return new File([blob], `voice.${extension}`, { type });
}
