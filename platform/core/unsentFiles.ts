import { DAY_MS } from '@/base/durations';
import type { ImMessage } from '@/im/types';
import type { MessageFiles } from './attachments';
import type { CoreEnvironment, StoredFiles } from './environment';

const KEPT_MS = 7 * DAY_MS;
const KEPT_BYTES = 300 * 1024 * 1024;
const STORED_WITHIN_MS = 10_000;

/** The picked files of messages that are not sent yet. Those of messages that stand in a chat outlive the page. */
export interface UnsentFiles {
  /** For a message that was built just now. */
  hold(clientMsgID: string, files: MessageFiles): void;
  get(clientMsgID: string): MessageFiles | undefined;
  /** For a message that is about to stand in its chat; ends when it can be sent after a reload too, or never can. */
  store(message: ImMessage): Promise<void> | undefined;
  /** For a message that could not be sent: a database that does not answer any more keeps no text from its writer. */
  storeFailed(message: ImMessage): void;
  /** What earlier pages have stored, the oldest first. */
  load(): Promise<StoredFiles[]>;
  forget(clientMsgID: string): void;
  forgetChat(conversationID: string): void;
  /** The session ends. */
  close(): void;
}

const sizeOf = (files?: MessageFiles) => (files?.main.file.size ?? 0) + (files?.cover?.file.size ?? 0);

/** `owner` is the database that the messages are in. */
export function createUnsentFiles(env: CoreEnvironment, owner: string): UnsentFiles {
  const held = new Map<string, MessageFiles>();
  const stored = new Map<string, { conversationID: string; size: number }>();

  /** A browser that stores no files still sends them, as long as the page lives. */
  const logFailure = (error: unknown) => env.logError('im: the files of an unsent message are not stored', error);

  function forget(clientMsgID: string) {
    held.delete(clientMsgID);
    if (stored.delete(clientMsgID)) env.files.remove(owner, clientMsgID).catch(logFailure);
  }

  function write(message: ImMessage, files?: MessageFiles): Promise<void> {
    const { clientMsgID, conversationID = '' } = message;
    stored.set(clientMsgID, { conversationID, size: sizeOf(files) });
    return env.files
      .write(owner, { clientMsgID, conversationID, storedAt: env.now(), files, message })
      .catch(logFailure);
  }

  return {
    hold: (clientMsgID, files) => held.set(clientMsgID, files),
    get: (clientMsgID) => held.get(clientMsgID),
    store(message) {
      const { clientMsgID } = message;
      const files = held.get(clientMsgID);
      if (!files || stored.has(clientMsgID)) return undefined;
      const size = sizeOf(files);
      const total = [...stored.values()].reduce((sum, entry) => sum + entry.size, size);
      if (total > KEPT_BYTES) return undefined;
      // A storage that does not answer holds no message back.
      const late = new Promise<void>((resolve) => env.after(STORED_WITHIN_MS, resolve));
      return Promise.race([write(message, files), late]);
    },
    storeFailed(message) {
      if (!stored.has(message.clientMsgID)) void write(message);
    },
    async load() {
      const entries = await env.files.read(owner).catch((error): StoredFiles[] => {
        logFailure(error);
        return [];
      });
      for (const { clientMsgID, conversationID, storedAt, files } of entries) {
        stored.set(clientMsgID, { conversationID, size: sizeOf(files) });
        if (env.now() - storedAt > KEPT_MS) forget(clientMsgID);
        else if (files) held.set(clientMsgID, files);
      }
      return entries.filter(({ clientMsgID }) => stored.has(clientMsgID));
    },
    forget,
    forgetChat(conversationID) {
      for (const [clientMsgID, entry] of stored) if (entry.conversationID === conversationID) forget(clientMsgID);
    },
    close: () => held.clear(),
  };
}
