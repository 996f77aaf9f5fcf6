import { raceWithDefault } from '@/base/timers';

const READ_WATERMARK_WAIT_MS = 1500;

interface Answer {
  outcome: 'ok' | 'invalid' | 'error' | 'timeout';
  seq: number | null;
}
type LogSink = (line: string, isEmpty: boolean) => void;

const reads = new Map<string, Promise<number | null>>();
let log: LogSink | null = null;

export function setReadWatermarkLogger(sink: LogSink): void {
  log = sink;
}

export function forgetReadWatermark(key: string): void {
  reads.delete(key);
}

/** One shared, time-limited read per key; a good result stays until it is forgotten, an empty one is tried again. */
export function readWatermark(
  key: string,
  fetchSeq: (key: string) => Promise<unknown>,
  limitMs = READ_WATERMARK_WAIT_MS,
): Promise<number | null> {
  if (!key) return Promise.resolve(null);
  const known = reads.get(key);
  if (known) return known;
  const read = readOnce(key, fetchSeq, limitMs);
  reads.set(key, read);
  read.then((seq) => {
    if (seq === null && reads.get(key) === read) reads.delete(key);
  });
  return read;
}

async function readOnce(key: string, fetchSeq: (key: string) => Promise<unknown>, limitMs: number) {
  const startedAt = Date.now();
  const late: Answer = { outcome: 'timeout', seq: null };
  const { outcome, seq } = await raceWithDefault(fetchOutcome(key, fetchSeq), limitMs, late);
  log?.(`readWatermark ${key.slice(-12)} ${outcome} seq=${seq} ms=${Date.now() - startedAt}`, seq === null);
  return seq;
}

async function fetchOutcome(key: string, fetchSeq: (key: string) => Promise<unknown>): Promise<Answer> {
  try {
    const seq = await fetchSeq(key);
    return typeof seq === 'number' && Number.isFinite(seq) && seq >= 0
      ? { outcome: 'ok', seq: Math.floor(seq) }
      : { outcome: 'invalid', seq: null };
  } catch {
    return { outcome: 'error', seq: null };
  }
}
