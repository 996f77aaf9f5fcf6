import { getUserID } from '@/api/credentials';
import { randomUuid } from '@/base/ids';
import { isRecord, parseRecord } from '@/base/records';
import { localKeysLike, readLocal, removeLocal, writeLocal } from '@/base/storage';
import { raceWithDefault } from '@/base/timers';
import { IMSDK } from '@/im/imsdk';
import { type ImMessage, MESSAGE_STATUS } from '@/im/types';
import type { SendTarget, TextInput } from './buildMessages';
import { leftByEndedPages, PAGE_ID } from './endedPages';
import { countKeptMessages } from './unstoredMedia';

/** A core that does not answer keeps nobody from signing out. */
const COUNTED_WITHIN_MS = 1000;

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
  /** what stands in the chat for it while it is not built */
  placeholderID?: string;
}

export interface HeldText {
  standsAs(placeholderID: string): void;
  /** Gives what is to be sent. */
  builtAs(message: ImMessage): ImMessage;
  /** The core has it, or the person. */
  release(): void;
}

/** An entry for each text: windows that write one list at the same time would lose each other's. */
const keyOf = (id: string, userID = getUserID()) => `vrel:unstoredtexts:${userID}:${id}` as const;

const keep = (text: UnstoredText) => writeLocal(keyOf(text.id), JSON.stringify(text));
const forget = (id: string) => removeLocal(keyOf(id));

const isUnstoredText = (value: unknown): value is UnstoredText => isRecord(value) && typeof value.id === 'string';

function hold(text: UnstoredText): HeldText {
  keep(text);
  return {
    standsAs: (placeholderID) => keep({ ...text, placeholderID }),
    builtAs(message) {
      keep({ ...text, message });
      return message;
    },
    release: () => forget(text.id),
  };
}

/** Keeps a text beyond the page until the core does. */
export const holdText = (target: SendTarget, input: TextInput): HeldText =>
  hold({ id: randomUuid(), pageID: PAGE_ID, sentAt: Date.now(), target, input });
/**
 * It keeps the time that it was written at, and so its place among the others if this page ends too. Windows that a browser
 * restores together may all send it: under the same ID it stays one message.
 */
export function holdLeftText(left: UnstoredText): HeldText {
  const held = hold({ ...left, pageID: PAGE_ID });
  return { ...held, builtAs: (message) => held.builtAs({ ...message, clientMsgID: left.id }) };
}

/** The IM core's messages are about to be deleted: what it could not send waits here until this person is back. */
export async function keepUnsentTexts(userID: string): Promise<void> {
  const held = new Set(readAll(userID).map(({ message }) => message?.clientMsgID));
  for (const message of (await IMSDK.getUnsentMessages()).data) {
    const { clientMsgID, conversationID = '', recvID, groupID, textElem, atTextElem, quoteElem } = message;
    const text = textElem?.content || atTextElem?.text || quoteElem?.text;
    if (!text || held.has(clientMsgID)) continue;
    const kept: UnstoredText = {
      id: clientMsgID,
      pageID: PAGE_ID,
      // What has failed is sent by nobody but its writer.
      sentAt: message.status === MESSAGE_STATUS.sending ? message.createTime : 0,
      target: { conversationID, userID: recvID, groupID },
      input: {
        ...{ kind: 'text', text, quote: quoteElem?.quoteMessage },
        atUsers: atTextElem?.atUsersInfo?.map(({ atUserID, groupNickname }) => ({
          userID: atUserID,
          name: groupNickname,
        })),
      },
      message,
    };
    writeLocal(keyOf(clientMsgID, userID), JSON.stringify(kept));
  }
}

const readAll = (userID = getUserID()): UnstoredText[] =>
  localKeysLike(keyOf('*', userID))
    .map((key): unknown => parseRecord(readLocal(key)))
    .filter(isUnstoredText);

const countInTime = (counting: Promise<number>) => raceWithDefault(counting, COUNTED_WITHIN_MS, 0).catch(() => 0);

/** How many messages would be lost with what this device has stored. The core knows those of its own tab only. */
export async function countUnsentMessages(): Promise<number> {
  const ofThisTab = IMSDK.getUnsentMessages().then(({ data }) => data.length);
  return Math.max(...(await Promise.all([ofThisTab, countKeptMessages()].map(countInTime))));
}

/** Whether a text waits that an earlier page has left, or that could not be built yet. */
export const isTextWaiting = (conversationID: string): boolean =>
  readAll().some(
    ({ target, pageID, message }) => target.conversationID === conversationID && (pageID !== PAGE_ID || !message),
  );

/** Of what has failed only its message tells. */
const writtenAt = ({ message, sentAt }: UnstoredText) => sentAt || (message?.createTime ?? 0);

/** What earlier pages have left, oldest first. */
export const leftTexts = async (): Promise<UnstoredText[]> =>
  (await leftByEndedPages(() => readAll())).sort((a, b) => writtenAt(a) - writtenAt(b));
export const keepLeftText = (left: UnstoredText) => keep(left);
export const forgetLeftText = ({ id }: UnstoredText): void => forget(id);
/** Another window may have taken care of it meanwhile. */
export const isStillLeft = ({ id, pageID }: UnstoredText): boolean =>
  parseRecord(readLocal(keyOf(id)))?.pageID === pageID;

/** Its writer has deleted what stood in the chat. */
export function forgetDeletedText(clientMsgID: string): void {
  for (const { id, placeholderID, message } of readAll()) {
    if (clientMsgID === placeholderID || clientMsgID === message?.clientMsgID) forget(id);
  }
}
