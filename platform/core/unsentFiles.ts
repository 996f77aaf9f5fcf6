import type { ImMessage } from '@/im/types';
import type { MessageFiles } from './attachments';
import type { CoreEnvironment, StoredFiles } from './environment';

const KEPT_MS = 7 * 24 * 60 * 60_000;
const KEPT_BYTES = 300 * 1024 * 1024;

/** The picked files of messages that are not sent yet. Those of messages that stand in a chat outlive the page. */
export interface UnsentFiles {
  /** For a message that was built just now. */
  hold(clientMsgID: string, files: MessageFiles): void;
  get(clientMsgID: string): MessageFiles | undefined;
  /** The message stands in its chat: from now on it can be sent after a reload too. */
  store(message: ImMessage): void;
  /** What earlier pages have stored, the oldest first. */
  load(): Promise<StoredFiles[]>;
  forget(clientMsgID: string): void;
  forgetChat(conversationID: string): void;
  /** The session ends. */
  close(): void;
}

const sizeOf = ({ main, cover }: MessageFiles) => main.file.size + (cover?.file.size ?? 0);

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

  return {
    hold: (clientMsgID, files) => held.set(clientMsgID, files),
    get: (clientMsgID) => held.get(clientMsgID),
    store({ clientMsgID, conversationID = '' }) {
      const files = held.get(clientMsgID);
      if (!files || stored.has(clientMsgID)) return;
      const size = sizeOf(files);
      const total = [...stored.values()].reduce((sum, entry) => sum + entry.size, size);
      if (total > KEPT_BYTES) return;
      stored.set(clientMsgID, { conversationID, size });
      env.files.write(owner, { clientMsgID, conversationID, storedAt: env.now(), files }).catch(logFailure);
    },
    async load() {
      const entries = await env.files.read(owner).catch((error): StoredFiles[] => {
        logFailure(error);
        return [];
      });
      for (const { clientMsgID, conversationID, storedAt, files } of entries) {
        stored.set(clientMsgID, { conversationID, size: sizeOf(files) });
        if (env.now() - storedAt > KEPT_MS) forget(clientMsgID);
        else held.set(clientMsgID, files);
      }
      return entries.filter(({ clientMsgID }) => held.has(clientMsgID));
    },
    forget,
    forgetChat(conversationID) {
      for (const [clientMsgID, entry] of stored) if (entry.conversationID === conversationID) forget(clientMsgID);
    },
    close: () => held.clear(),
  };
}
