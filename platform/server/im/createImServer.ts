import type { PublicUser } from '@platform/wire';
import type Database from 'libsql';
import type { WebSocket } from 'ws';
import type { HostPort, ImPort } from '../ports';

export interface ImServerOptions {
  /** Opened by the business side; the IM side makes and keeps the tables named `im_…` in it. */
  db: Database.Database;
  host: HostPort;
  now?: () => number;
}

export interface ImServer {
  port: ImPort;
  /**
   * One synchronous transaction for everything that `work` does, in both halves of the server; a throw undoes it all.
   * Nested calls become savepoints. What the IM side has to tell devices leaves after the outermost commit.
   */
  atomically<T>(work: () => T): T;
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
