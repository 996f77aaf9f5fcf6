import type { ImMessage } from '@/im/types';
import type { DbResult } from '@/localdb/dbResult';
import type { MethodName } from '@/localdb/methods';
import type { MessageFiles } from './attachments';

/** What the core needs from the place where it runs; tests bring their own. */

export interface Socket {
  send(text: string): void;
  close(): void;
}

export interface SocketHandlers {
  onOpen(): void;
  onText(text: string): void;
  onClose(): void;
}

/** The answer of a database method: `data` is JSON text for records and lists. */
export interface DatabaseChannel {
  call(method: MethodName, params: unknown[]): Promise<DbResult>;
  /** Ends a database that failed to open; the next call starts afresh. */
  restart(): void;
}

/** A database file that no other tab writes until `release`. */
export interface DatabaseClaim {
  prefix: string;
  /** the browser keeps nothing for this site: to try again is no use */
  isBlocked?: boolean;
  /** the prefixes of the files before this one that did not answer */
  silent?: string[];
  release(): void;
}

export interface Upload {
  url: string;
  token: string;
  uuid: string;
  name: string;
  file: Blob;
  onProgress?(sentBytes: number, totalBytes: number): void;
}

export interface StoredFiles {
  clientMsgID: string;
  conversationID: string;
  storedAt: number;
  /** missing with a text that could not be sent */
  files?: MessageFiles;
  /** missing when an earlier release wrote this */
  message?: ImMessage;
}

/** Keeps unsent messages and their files beyond the page, apart for each owner. */
export interface FileStorage {
  read(owner: string): Promise<StoredFiles[]>;
  write(owner: string, entry: StoredFiles): Promise<void>;
  remove(owner: string, clientMsgID: string): Promise<void>;
}

export interface CoreEnvironment {
  now(): number;
  /** Runs something later; the result cancels it. */
  after(ms: number, run: () => void): () => void;
  openSocket(url: string, handlers: SocketHandlers): Socket;
  database: DatabaseChannel;
  claimDatabase(userID: string): Promise<DatabaseClaim>;
  /** For files beside the user's own. `restart` ends it. */
  openSecondDatabase(): DatabaseChannel;
  /** The files of the user that no tab uses any more, beside the first one. */
  claimLeftDatabases(userID: string): Promise<DatabaseClaim[]>;
  deleteFilesOfOthers(userID: string): Promise<void>;
  files: FileStorage;
  /** Gives the absolute URL of the stored file. */
  upload(upload: Upload): Promise<string>;
  emit(event: string, data?: unknown, failure?: { errCode: number; errMsg: string }): void;
  logError(text: string, error: unknown): void;
}
