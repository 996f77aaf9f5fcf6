import { getUserID } from '@/api/credentials';
import { isRecord, parseRecord } from '@/base/records';
import { readLocal, removeLocal, writeLocal } from '@/base/storage';
import type { ImMessage } from '@/im/types';
import { draftTextOf } from './draftSaver';

export interface Mention {
  userID: string;
  /** stands in the text after the "@" */
  name: string;
}

/** What an unsent text does not say itself. It lives as long as the draft does, beyond the page. */
interface DraftContext {
  mentions: Mention[];
  replyTo?: ImMessage;
}

const keyOf = (conversationID: string) => `vrel:draftcontext:${getUserID()}:${conversationID}` as const;

const isMention = (value: unknown): value is Mention =>
  isRecord(value) && typeof value.userID === 'string' && typeof value.name === 'string';
const isMessage = (value: unknown): value is ImMessage => isRecord(value) && typeof value.clientMsgID === 'string';

function contextOf(conversationID: string): DraftContext {
  const { mentions, replyTo } = parseRecord(readLocal(keyOf(conversationID))) ?? {};
  return {
    mentions: Array.isArray(mentions) ? mentions.filter(isMention) : [],
    replyTo: isMessage(replyTo) ? replyTo : undefined,
  };
}

function changeContext(conversationID: string, change: Partial<DraftContext>): void {
  const context = { ...contextOf(conversationID), ...change };
  if (context.mentions.length === 0 && !context.replyTo) removeLocal(keyOf(conversationID));
  else writeLocal(keyOf(conversationID), JSON.stringify(context));
}

/** Whom the draft mentions: a name alone does not say who is meant. */
export const mentionsOf = (conversationID: string): readonly Mention[] => contextOf(conversationID).mentions;

export function addMentions(conversationID: string, mentions: readonly Mention[]): void {
  if (mentions.length > 0) changeContext(conversationID, { mentions: [...mentionsOf(conversationID), ...mentions] });
}

/** For a text that was sent or emptied. */
export const forgetMentions = (conversationID: string): void => changeContext(conversationID, { mentions: [] });

/** The message that the draft answers; undefined: none any more. */
export const noteReply = (conversationID: string, replyTo: ImMessage | undefined): void =>
  changeContext(conversationID, { replyTo });

export function replyOfDraft(conversationID: string): ImMessage | undefined {
  // The text may have been sent from another device.
  if (!draftTextOf(conversationID)) removeLocal(keyOf(conversationID));
  return contextOf(conversationID).replyTo;
}
