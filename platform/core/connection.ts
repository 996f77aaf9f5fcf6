import {
  type ByeFrame,
  type ClientFrame,
  type EventFrame,
  FRAME_MAX,
  type HelloFrame,
  type ImRequests,
  type RequestName,
  type ResponseFrame,
  type ServerFrame,
  type WelcomeFrame,
} from '@platform/wire';
import { randomUuid } from '@/base/ids';
import type { Lane } from '@/base/lane';
import { CODE, CoreError, noConnection } from './coreError';
import type { CoreEnvironment, Socket } from './environment';

const RETRY_SECONDS = [0, 1, 2, 4, 8, 15, 30];
/** No longer while somebody waits for it: a text would be given up although the server has come back. */
const AWAITED_RETRY_SECONDS = 4;
/** How long an attempt may take, longer after every failure: slow networks need it. */
const attemptLimitMs = (failures: number) => Math.min(5000 * (failures + 1), 20_000);
const PING_EVERY_MS = 25_000;
const PONG_WITHIN_MS = 10_000;
const WAKE_PONG_WITHIN_MS = 3000;
const ANSWER_WITHIN_MS = 10_000;
/** Enough to find out that a connection leads nowhere, and to ask again over the next one. */
const REPEATED_ANSWER_WITHIN_MS = 20_000;

/** Called in the lane, one after another, in the order of the frames. None may wait for a server's answer. */
interface ConnectionHandlers {
  hello(): HelloFrame;
  connecting(): void;
  welcomed(frame: WelcomeFrame): Promise<void>;
  /** Frames that arrived together. */
  events(frames: EventFrame[]): Promise<void>;
  /** The server closes for good; the connection has stopped. */
  refused(frame: ByeFrame): Promise<void>;
  /** An attempt that brought no welcome. */
  failed(): void;
  /** A login or a message waits for the next connection. */
  isAwaited(): boolean;
}

interface RequestOptions<D, R> {
  /** Does the database work of the answer, in its place among the other frames. */
  apply?(answer: D): Promise<R> | R;
  /** null: as long as the connection holds */
  withinMs?: number | null;
  /** The answer is here, and waits for the work before it. */
  heard?(): void;
  /** Finds out whether it does: phones change networks without a word, and the old connection leads nowhere. */
  isProbing?: boolean;
  /** When the connection breaks before the answer, nobody knows whether it was done: `repeat` asks again. */
  isRepeated?: boolean;
}

export interface Connection {
  start(): void;
  stop(): void;
  isOnline(): boolean;
  /** The network may have changed: makes sure of the connection, or tries at once. */
  check(): void;
  /** Gives up a connection that has gone quiet; the next attempt follows. */
  drop(): void;
  /** All that came over this connection is stored. */
  settled(): void;
  /** Asks again what the connection before has left unanswered. */
  repeat(): void;
  request<M extends RequestName, R = ImRequests[M]['d']>(
    name: M,
    argument: ImRequests[M]['p'],
    options?: RequestOptions<ImRequests[M]['d'], R>,
  ): Promise<R>;
}

const send = (socket: Socket | null, frame: ClientFrame) => socket?.send(JSON.stringify(frame));

/** A character takes three bytes at most. */
const isTooLong = (text: string) => text.length * 3 > FRAME_MAX && new TextEncoder().encode(text).length > FRAME_MAX;

interface Pending {
  asked: Pick<Extract<ClientFrame, { t: 'req' }>, 'm' | 'p' | 'once'>;
  answer(frame: ResponseFrame): Promise<void>;
  fail(error: CoreError): void;
  stopTimer(): void;
  heard?(): void;
  /** Where it waits for its answer. */
  leave(): void;
}

interface Link {
  socket: Socket | null;
  welcomed: boolean;
  closed: boolean;
  requests: number;
  pending: Map<number, Pending>;
  heardAt: number;
  stopTimer(): void;
}

type Arrival = { link: Link; frame: ServerFrame | null };

const endsSession = (code: number) => code !== CODE.BadArgument;

export function createConnection(
  env: CoreEnvironment,
  lane: Lane,
  url: () => string,
  handlers: ConnectionHandlers,
): Connection {
  let running = false;
  let link: Link | null = null;
  /** attempts without a welcome */
  let failures = 0;
  /** connections that were given up although they worked, because what came over them did not */
  let drops = 0;
  let stopRetryTimer = () => {};
  const unanswered = new Set<Pending>();
  /** What one turn in the lane handles, and that turn. */
  let batch: Arrival[] = [];
  let turn: Promise<void> | null = null;

  /** Frames share a turn until other work is put behind it: the answer to that work must not come before it. */
  function arrive(arrival: Arrival) {
    if (!turn || !lane.endsWith(turn)) {
      const opened: Arrival[] = [];
      batch = opened;
      turn = lane(() => handleAll(opened));
    }
    batch.push(arrival);
  }

  async function handleAll(arrivals: Arrival[]) {
    for (let next = 0; next < arrivals.length; ) {
      const events = eventsFrom(arrivals, next);
      const arrival = arrivals[next];
      next += Math.max(events.length, 1);
      try {
        if (events.length > 0) await handlers.events(events);
        else if (arrival) await handle(arrival);
      } catch (error) {
        env.logError('im: a frame could not be handled', error);
      }
    }
    if (arrivals === batch) turn = null;
  }

  /** The events from this place on, up to the first frame of another kind; none once the connection was stopped. */
  function eventsFrom(arrivals: Arrival[], start: number): EventFrame[] {
    const events: EventFrame[] = [];
    for (let index = start; running; index += 1) {
      const frame = arrivals[index]?.frame;
      if (frame?.t !== 'ev') break;
      events.push(frame);
    }
    return events;
  }

  async function handle({ link: from, frame }: Arrival) {
    if (frame === null) return ended(from);
    if (!running) return;
    if (frame.t === 'res') {
      const pending = from.pending.get(frame.id);
      from.pending.delete(frame.id);
      return pending?.answer(frame);
    }
    if (from.closed) return;
    if (frame.t === 'welcome') {
      from.welcomed = true;
      failures = 0;
      from.stopTimer();
      from.stopTimer = env.after(PING_EVERY_MS, () => keepAlive(from));
      return handlers.welcomed(frame);
    }
    if (frame.t === 'bye' && endsSession(frame.code)) {
      stop();
      return handlers.refused(frame);
    }
    if (frame.t === 'bye') close(from);
  }

  function ended(from: Link) {
    for (const pending of from.pending.values()) {
      if (running && pending.asked.once) {
        unanswered.add(pending);
        pending.leave = () => unanswered.delete(pending);
        continue;
      }
      pending.stopTimer();
      pending.fail(noConnection());
    }
    from.pending.clear();
    if (!running || from !== link) return;
    link = null;
    if (!from.welcomed) handlers.failed();
    if (running) retryLater();
  }

  function retryLater() {
    const pause = RETRY_SECONDS[Math.min(Math.max(failures, drops), RETRY_SECONDS.length - 1)] ?? 30;
    const seconds = handlers.isAwaited() || unanswered.size > 0 ? Math.min(pause, AWAITED_RETRY_SECONDS) : pause;
    failures += 1;
    stopRetryTimer = env.after(seconds * 1000 * (0.8 + Math.random() * 0.4), attempt);
  }

  function attempt() {
    stopRetryTimer();
    const opened: Link = {
      socket: null,
      welcomed: false,
      closed: false,
      requests: 0,
      pending: new Map(),
      heardAt: env.now(),
      stopTimer: env.after(attemptLimitMs(failures), () => close(opened)),
    };
    link = opened;
    handlers.connecting();
    try {
      opened.socket = env.openSocket(url(), {
        onOpen: () => send(opened.socket, handlers.hello()),
        onText: (text) => hear(opened, text),
        onClose: () => close(opened),
      });
    } catch (error) {
      env.logError('im: the websocket cannot be opened', error);
      close(opened);
    }
  }

  function hear(from: Link, text: string) {
    if (from.closed) return;
    from.heardAt = env.now();
    let frame: ServerFrame;
    try {
      frame = JSON.parse(text);
    } catch (error) {
      env.logError('im: unreadable frame', error);
      return;
    }
    if (frame.t === 'pong') return;
    // The answer is here: how long the work before it takes is no reason to give it up.
    if (frame.t === 'res') {
      const pending = from.pending.get(frame.id);
      pending?.stopTimer();
      pending?.heard?.();
    }
    arrive({ link: from, frame });
  }

  function close(from: Link) {
    if (from.closed) return;
    from.closed = true;
    from.stopTimer();
    from.socket?.close();
    arrive({ link: from, frame: null });
  }

  function stop() {
    running = false;
    stopRetryTimer();
    if (link) close(link);
    link = null;
    for (const pending of unanswered) {
      pending.stopTimer();
      pending.fail(noConnection());
    }
    unanswered.clear();
  }

  function ask(through: Link, pending: Pending) {
    through.requests += 1;
    const id = through.requests;
    const frame: ClientFrame = { t: 'req', id, ...pending.asked };
    const text = JSON.stringify(frame);
    if (isTooLong(text)) {
      pending.stopTimer();
      pending.fail(new CoreError(CODE.TooLarge, `${frame.m}: too large`));
      return;
    }
    through.pending.set(id, pending);
    pending.leave = () => through.pending.delete(id);
    through.socket?.send(text);
  }

  function keepAlive(from: Link) {
    if (from.closed) return;
    from.stopTimer = env.after(PING_EVERY_MS, () => keepAlive(from));
    probe(from, PONG_WITHIN_MS);
  }

  function probe(from: Link, withinMs: number) {
    const askedAt = env.now();
    from.heardAt = Math.min(from.heardAt, askedAt - 1);
    send(from.socket, { t: 'ping', n: askedAt });
    env.after(withinMs, () => {
      if (from.heardAt < askedAt) close(from);
    });
  }

  const isOnline = () => !!link?.welcomed && !link.closed;

  return {
    start() {
      if (running) return;
      running = true;
      failures = 0;
      drops = 0;
      attempt();
    },
    stop,
    isOnline,
    check() {
      if (!running) return;
      if (link && isOnline()) probe(link, WAKE_PONG_WITHIN_MS);
      else if (!link) attempt();
    },
    drop() {
      drops += 1;
      // What is only being opened is the next one already.
      if (link?.welcomed) close(link);
    },
    settled() {
      drops = 0;
    },
    repeat() {
      if (!link || !isOnline()) return;
      const left = [...unanswered];
      unanswered.clear();
      for (const pending of left) ask(link, pending);
    },
    request(name, argument, { apply, withinMs, heard, isProbing = false, isRepeated = false } = {}) {
      const through = link;
      if (!through || !isOnline()) return Promise.reject(noConnection());
      return new Promise((resolve, reject) => {
        const limit = withinMs === undefined ? (isRepeated ? REPEATED_ANSWER_WITHIN_MS : ANSWER_WITHIN_MS) : withinMs;
        const giveUp = () => {
          pending.leave();
          reject(new CoreError(CODE.NoConnection, `${name}: no answer in time`));
        };
        const pending: Pending = {
          asked: { m: name, p: argument, ...(isRepeated && { once: randomUuid() }) },
          leave() {},
          stopTimer: limit === null ? () => {} : env.after(limit, giveUp),
          fail: reject,
          heard,
          async answer({ d, err }) {
            if (err) return reject(new CoreError(err.errCode, err.errMsg));
            try {
              // The wire's types say which answer belongs to which request.
              resolve((apply ? await apply(d as never) : d) as never);
            } catch (error) {
              reject(error);
            }
          },
        };
        ask(through, pending);
        if (isProbing || isRepeated) probe(through, PONG_WITHIN_MS);
      });
    },
  };
}
