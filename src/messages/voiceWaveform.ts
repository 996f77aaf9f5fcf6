import { createListeners } from '@/base/emitter';
import { clamp } from '@/base/numbers';
import { parseRecord } from '@/base/records';
import { writeLocal } from '@/base/storage';
import { useLocal } from '@/base/useLocal';
import type { ImMessage } from '@/im/types';

/** A voice message carries its loudness as symbols in `ex`, so that everybody draws the same bars. */

const ALPHABET = '0123456789abcdefghijklmnopqrstuv';
export const WAVEFORM_MAX_SYMBOL = ALPHABET.length - 1;
const SYMBOL_COUNT = 64;
const FORMAT_VERSION = 1;
const READABLE = /^[0-9a-v]{8,256}$/;
const SILENCE_DB = -50;

/** The part of a list that one of `count` bars stands for, at least one value. */
function spanOf<T>(list: readonly T[], bar: number, count: number): T[] {
  const start = Math.floor((bar * list.length) / count);
  return list.slice(start, Math.max(start + 1, Math.floor(((bar + 1) * list.length) / count)));
}

const bars = <T>(count: number, valueAt: (bar: number) => T) => Array.from({ length: count }, (_, bar) => valueAt(bar));

/** From 0 (silence) to 1 (full scale), on the scale of hearing. */
export function peakLevelOf(samples: ArrayLike<number>): number {
  let peak = 0;
  for (let index = 0; index < samples.length; index += 1) peak = Math.max(peak, Math.abs(samples[index] ?? 0));
  const decibels = 20 * Math.log10(peak);
  if (!Number.isFinite(decibels) || decibels <= SILENCE_DB) return 0;
  return decibels >= 0 ? 1 : 1 - decibels / SILENCE_DB;
}

const clampLevel = (level: number) => (Number.isFinite(level) ? clamp(level, 0, 1) : 0);

/** Nothing for a recording without any sound. */
export function encodeWaveform(levels: readonly number[]): string | undefined {
  if (levels.length === 0) return undefined;
  const means = bars(SYMBOL_COUNT, (bar) => {
    const span = spanOf(levels, bar, SYMBOL_COUNT);
    return span.reduce((sum, level) => sum + clampLevel(level), 0) / span.length;
  });
  const loudest = Math.max(...means);
  if (!(loudest > 0)) return undefined;
  return means.map((mean) => ALPHABET[Math.round((mean / loudest) * WAVEFORM_MAX_SYMBOL)]).join('');
}

export const withVoiceWaveform = (symbols: string, ex: string): string =>
  JSON.stringify({ ...parseRecord(ex), voiceWaveform: { v: FORMAT_VERSION, data: symbols } });

/** Values from 0 to `WAVEFORM_MAX_SYMBOL`. */
export function parseVoiceWaveform(ex: string): number[] | undefined {
  const waveform = parseRecord(ex)?.voiceWaveform as { v?: unknown; data?: unknown } | null | undefined;
  if (waveform?.v !== FORMAT_VERSION || typeof waveform.data !== 'string' || !READABLE.test(waveform.data)) {
    return undefined;
  }
  return Array.from(waveform.data, (symbol) => ALPHABET.indexOf(symbol));
}

export const waveformBars = (values: readonly number[] | undefined, count: number): number[] =>
  bars(count, (bar) => (values?.length ? Math.max(0, ...spanOf(values, bar, count)) : 0));

// Which voice messages the user has listened to

const playedKey = (clientMsgID: string) => `vrel_voice_played_${clientMsgID}` as const;

const plays = createListeners<[clientMsgID: string]>();
/** Calls back with each voice message that is listened to. */
export const onVoicePlayed = plays.listen;

export function markVoicePlayed({ clientMsgID }: Pick<ImMessage, 'clientMsgID'>): void {
  if (!clientMsgID) return;
  writeLocal(playedKey(clientMsgID), '1');
  plays.tell(clientMsgID);
}

export const useVoicePlayed = (clientMsgID: string): boolean => useLocal(playedKey(clientMsgID)) === '1';
