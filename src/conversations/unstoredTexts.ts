import { getUserID } from '@/api/credentials';
import { randomUuid } from '@/base/ids';
import { isRecord, parseRecord } from '@/base/records';
import { localKeysLike, readLocal, removeLocal, writeLocal } from '@/base/storage';
import type { ImMessage } from '@/im/types';
import type { SendTarget, TextInput } from './buildMessages';
import { leftByEndedPages, PAGE_ID } from './endedPages';

/** A text that was sent and that the IM core has not written down yet: it would go with the page. */
export interface UnstoredText {
  id: string;
  /** the page that it was written on */
  pageID: string;
  sentAt: number;
  target: SendTarget;
  input: TextInput;
  /** as the core has built it; sent again it stays one message */
  message?: ImMessage;
}

export interface HeldText {
  builtAs(message: ImMessage): void;
  /** The core has it, or the person. */
  release(): void;
}

/** An entry for each text: windows that write one list at the same time would lose each other's. */
const keyOf = (id: string) => `vrel:unstoredtexts:${getUserID()}:${id}` as const;

const keep = (text: UnstoredText) => writeLocal(keyOf(text.id), JSON.stringify(text));
const forget = (id: string) => removeLocal(keyOf(id));

const isUnstoredText = (value: unknown): value is UnstoredText => isRecord(value) && typeof value.id === 'string';

/** Keeps a text beyond the page until the core does. */
export function holdText(target: SendTarget, input: TextInput): HeldText {
  const text: UnstoredText = { id: randomUuid(), pageID: PAGE_ID, sentAt: Date.now(), target, input };
  keep(text);
  return {
    builtAs: (message) => keep({ ...text, message }),
    release: () => forget(text.id),
  };
}

const readAll = (): UnstoredText[] =>
  localKeysLike(keyOf('*'))
    .map((key): unknown => parseRecord(readLocal(key)))
    .filter(isUnstoredText);

/** What earlier pages have left, oldest first. */
export const leftTexts = (): Promise<UnstoredText[]> => leftByEndedPages(readAll);
export const forgetLeftText = ({ id }: UnstoredText): void => forget(id);
