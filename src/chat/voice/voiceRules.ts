/** Bars of every drawing of a voice. */
export const VOICE_BAR_COUNT = 32;

/** Whole seconds of a recording, at least one. */
export const voiceSecondsOf = (ms: number): number =>
  ms > 0 && Number.isFinite(ms) ? Math.max(1, Math.floor(ms / 1000)) : 1;
