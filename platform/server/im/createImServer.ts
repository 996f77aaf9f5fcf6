import type { Db } from '@platform/server/database';
import type { HostPort, ImPort } from '@platform/server/ports';
import type { PublicUser } from '@platform/wire';
import type { WebSocket } from 'ws';

export interface ImServerOptions {
  /** The IM side makes and keeps the tables named `im_…` in it. */
  db: Db;
  host: HostPort;
  now?: () => number;
}

export interface ImServer {
  port: ImPort;
  /** Takes every connection to `/ws`. */
  accept(socket: WebSocket): void;
  /** The two IM REST answers: `data` of the envelope, or a thrown `ImError`. The token is the request's header. */
  rest: {
    getUsersInfo(imToken: string, body: unknown): { usersInfo: PublicUser[] };
    getReadAndMaxSeqs(imToken: string, body: unknown): { seqs: Record<string, { hasReadSeq: number; maxSeq: number }> };
  };
  /** Closes all connections and ends all timers; the database stays open. */
  close(): void;
}

export declare function createImServer(options: ImServerOptions): ImServer;
