import { getUserID } from '@/api/credentials';
import { randomUuid } from '@/base/ids';
import { createBriefStore } from '@/base/indexedDb';
import { localKeysLike, readLocalList, removeLocal, writeLocal } from '@/base/storage';
import { describeError, diagLog } from '@/diagnostics/diagLog';
import { UNSENT_FILES_DATABASE } from '@/im/sdkConfig';
import type { ImMessage } from '@/im/types';
import type { SendTarget } from './buildMessages';
import { leftByEndedPages, PAGE_ID } from './endedPages';
import type { MediaInput } from './mediaMessages';

/** Photos, files and the like that were sent and that the IM core has not stored yet. */
export interface UnstoredMedia {
  id: string;
  /** the page that they were sent on */
  pageID: string;
  sentAt: number;
  target: SendTarget;
  input: MediaInput;
}

interface BuiltMessage extends Pick<ImMessage, 'clientMsgID' | 'ex'> {
  isDeleted?: boolean;
}

export interface HeldMedia {
  /** The core is about to get them. */
  builtAs(messages: readonly BuiltMessage[]): void;
  /** The core has them, or the person. */
  release(): Promise<void>;
}

const withFiles = createBriefStore(UNSENT_FILES_DATABASE);
const owner = () => `sent by ${getUserID()}`;
/** Noted at once: a page that ends in the next moment must not send them a second time. */
const builtKey = (id: string) => `vrel:builtmedia:${id}` as const;

/** A browser that stores no files still sends them, as long as the page lives. */
const logFailure = (error: unknown) => diagLog(`messages: media to be sent not kept ${describeError(error)}`, 'warn');

function handleOf(id: string, kept: Promise<unknown>): HeldMedia {
  const key = [owner(), id];
  return {
    builtAs: (messages) => {
      const built = messages.map(({ clientMsgID, ex, isDeleted }) => ({ clientMsgID, ex, isDeleted }));
      writeLocal(builtKey(id), JSON.stringify(built));
    },
    async release() {
      await kept;
      await withFiles('readwrite', (files) => files.delete(key)).catch(logFailure);
      removeLocal(builtKey(id));
    },
  };
}

/** Keeps them beyond the page until the core does. */
export function holdMedia(target: SendTarget, input: MediaInput): HeldMedia {
  const media: UnstoredMedia = { id: randomUuid(), pageID: PAGE_ID, sentAt: Date.now(), target, input };
  const key = [owner(), media.id];
  return handleOf(media.id, withFiles('readwrite', (files) => files.put(media, key)).catch(logFailure));
}

const readAll = (): Promise<UnstoredMedia[]> =>
  withFiles('readonly', (files) => files.getAll(IDBKeyRange.bound([owner()], [owner(), []])));

/** How many messages of all tabs stand beside their databases: what failed in the last days, and media on their way. */
export const countKeptMessages = (): Promise<number> => withFiles('readonly', (files) => files.count());

/** What earlier pages have left, oldest first. */
export const leftMedia = (): Promise<UnstoredMedia[]> => leftByEndedPages(readAll);
export const holdLeftMedia = ({ id }: UnstoredMedia): HeldMedia => handleOf(id, Promise.resolve());
/** The messages that were made of them, if the page came so far. */
export const builtOf = ({ id }: UnstoredMedia) => readLocalList(builtKey(id)) as BuiltMessage[];

/** Its sender has deleted the message: the next page makes no new one of the file. */
export function noteDeletedMedia(clientMsgID: string): void {
  for (const key of localKeysLike(builtKey('*'))) {
    const built = readLocalList(key) as BuiltMessage[];
    const deleted = built.find((message) => message.clientMsgID === clientMsgID);
    if (!deleted) continue;
    deleted.isDeleted = true;
    writeLocal(key, JSON.stringify(built));
  }
}
