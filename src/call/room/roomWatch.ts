const LOOK_EVERY_MS = 500;
/** A gap this long is no hiccup. */
const STANDSTILL_MS = 1000;
/** A new connection may take this long to find its way. */
const FIRST_PACKETS_MS = 5000;
const RESTART_EVERY_MS = 3000;
/** What restarts could not mend gets a new connection. */
const RENEW_AFTER_MS = 8000;

/** The way on which the other side's sound and picture come. */
export interface WatchedLine {
  /** a kind is missing while nothing of it is sent */
  countPackets(): Promise<{ audio?: number; video?: number }>;
  isDown(): boolean;
}

interface WatchOptions<Line> {
  /** nothing while the other side is not there */
  connection(): Line | undefined;
  /** whether the other side sends anything */
  isPeerSending(): boolean;
  /** whether the server has answered since then; undefined while that is not known */
  isServerAnswering(since: number): boolean | undefined;
  onSelfDown(isDown: boolean): void;
  onPeerLost?(isLost: boolean): void;
  restart?(connection: Line): void;
  renew?(): void;
}

/**
 * Notices within a second or two that nothing arrives any more, finds out whose line is down, and has it mended.
 * The browser itself takes fifteen seconds to call a connection failed, and does not say whose fault it is.
 */
export function createRoomWatch<Line extends WatchedLine>(options: WatchOptions<Line>) {
  let packets = 0;
  /** the standstill has lasted since then; 0 = something moves */
  let since = 0;
  let connectedAt = 0;
  let restartedAt = 0;
  let isSelfDown = false;
  let isPeerLost = false;
  let isLooking = false;
  let isStopped = false;

  const tell = (selfDown: boolean, peerLost: boolean) => {
    if (selfDown !== isSelfDown) options.onSelfDown(selfDown);
    if (peerLost !== isPeerLost) options.onPeerLost?.(peerLost);
    isSelfDown = selfDown;
    isPeerLost = peerLost;
  };

  const hasMoved = async (connection: Line) => {
    const { audio = 0, video = 0 } = await connection.countPackets();
    const moved = audio + video !== packets;
    packets = audio + video;
    return moved || (!options.isPeerSending() && !connection.isDown());
  };

  const look = async () => {
    const connection = options.connection();
    if (!connection) return;
    const moved = await hasMoved(connection);
    if (isStopped || connection !== options.connection()) return;
    if (moved) {
      since = 0;
      return tell(false, false);
    }
    const now = Date.now();
    since ||= now;
    const isStarting = packets === 0 && now - connectedAt < FIRST_PACKETS_MS;
    if (isStarting || now - since < STANDSTILL_MS) return;
    const isAnswering = options.isServerAnswering(since);
    if (isAnswering === undefined) return;
    tell(!isAnswering, isAnswering);
    if (!isAnswering) return;
    if (now - since > RENEW_AFTER_MS) {
      since = now;
      options.renew?.();
    } else if (now - restartedAt > RESTART_EVERY_MS) {
      restartedAt = now;
      options.restart?.(connection);
    }
  };

  const timer = setInterval(() => {
    if (isLooking) return;
    isLooking = true;
    // A connection that closes meanwhile has no figures.
    look()
      .catch(() => {})
      .finally(() => {
        isLooking = false;
      });
  }, LOOK_EVERY_MS);

  return {
    isMoving: () => packets > 0 && since === 0,
    /** There is a new connection, or none. */
    begin() {
      packets = 0;
      connectedAt = Date.now();
    },
    stop() {
      isStopped = true;
      clearInterval(timer);
    },
  };
}
