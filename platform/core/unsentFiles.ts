import { DAY_MS } from '@/base/durations';
import { type ImMessage, MESSAGE_STATUS } from '@/im/types';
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
  const stored = new Map<string, Omit<StoredFiles, 'clientMsgID'>>();

  /** A browser that stores no files still sends them, as long as the page lives. */
  const logFailure = (error: unknown) => env.logError('im: the files of an unsent message are not stored', error);

  function forget(clientMsgID: string) {
    held.delete(clientMsgID);
    if (stored.delete(clientMsgID)) env.files.remove(owner, clientMsgID).catch(logFailure);
  }

  function write(message: ImMessage, files?: MessageFiles): Promise<void> {
    const { clientMsgID, conversationID = '' } = message;
    const entry = { conversationID, storedAt: env.now(), files, message };
    stored.set(clientMsgID, entry);
    return env.files.write(owner, { clientMsgID, ...entry }).catch(logFailure);
  }

  return {
    hold: (clientMsgID, files) => held.set(clientMsgID, files),
    get: (clientMsgID) => held.get(clientMsgID),
    store(message) {
      const { clientMsgID } = message;
      const files = held.get(clientMsgID);
      if (!files || stored.has(clientMsgID)) return undefined;
      const total = [...stored.values()].reduce((sum, entry) => sum + sizeOf(entry.files), sizeOf(files));
      if (total > KEPT_BYTES) return undefined;
      // A storage that does not answer holds no message back.
      const late = new Promise<void>((resolve) => env.after(STORED_WITHIN_MS, resolve));
      return Promise.race([write(message, files), late]);
    },
    storeFailed(message) {
      const entry = stored.get(message.clientMsgID);
      // What still says "sending" would go out by itself.
      if (entry?.message?.status !== MESSAGE_STATUS.failed) void write(message, entry?.files);
    },
    async load() {
      const entries = await env.files.read(owner).catch((error): StoredFiles[] => {
        logFailure(error);
        return [];
      });
      for (const { clientMsgID, ...entry } of entries) {
        stored.set(clientMsgID, entry);
        if (env.now() - entry.storedAt > KEPT_MS) forget(clientMsgID);
        else if (entry.files) held.set(clientMsgID, entry.files);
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
