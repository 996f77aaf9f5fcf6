import { useMemo } from 'react';
import { useTranslation } from 'react-i18next';
import { truncateGraphemes } from '@/format/graphemes';
import { TEXT_MAX } from '@/format/text';
import { i18n, MOBILE_NS, type TextValues, t } from '@/i18n/i18n';
import type { ImMessage } from '@/im/types';
import { knownNameOf, type NamedPerson, useKnowing, useNamesVersion } from '@/store/displayNames';
import { selfUserID, useSelfUserID } from '@/store/useUserStore';
import { resolveOfficialNotice } from './noticeTexts';
import { messageTypeEntryOf } from './registry';
import type { SummaryContext, SummaryDescriptor } from './summaryDescriptor';

/** Between a name and what that person says. */
export const whoSeparator = (locale: string): string => (/^en/i.test(locale) ? ': ' : '：');

/** The summary of a message that cannot be read is a text too. */
function messageSummaryOf(message: ImMessage, context: SummaryContext): SummaryDescriptor {
  try {
    return messageTypeEntryOf(message).summary(message, context);
  } catch {
    return { key: 'messageDescription.catchMessage' };
  }
}

function textOfSummary({ key, params, bracket, text = '', inner }: SummaryDescriptor, context: SummaryContext): string {
  const translated = key ? context.t(key, params) : text;
  const own = key && bracket ? `[${translated}]` : translated;
  if (!inner) return own.trim();
  const separator = whoSeparator(context.locale);
  const gap = separator.endsWith(' ') ? ' ' : '';
  return (own + gap + inner.who + separator + textOfSummary(inner.summary, context)).trim();
}

/** A message as plain text, no longer than one can be. */
export const renderMessageSummary = (message: ImMessage, context: SummaryContext): string =>
  truncateGraphemes(textOfSummary(messageSummaryOf(message, context), context), TEXT_MAX, 'codepoint');

/** More than any line shows. */
const PREVIEW_MAX = 300;

/** For a line of a list or a notification. */
export const renderMessagePreview = (message: ImMessage, context: SummaryContext): string =>
  truncateGraphemes(renderMessageSummary(message, context), PREVIEW_MAX, 'codepoint');

/** The sender, and whoever else the summary of a message names. */
export function peopleNamedIn(message: ImMessage): NamedPerson[] {
  const people: NamedPerson[] = [{ userID: message.sendID, nickname: message.senderNickname }];
  const nameOf = (person: NamedPerson) => {
    people.push(person);
    return '';
  };
  messageSummaryOf(message, { ...summaryContext(), nameOf });
  return people;
}

/** Summaries name texts of both packs. */
const translate = (key: string, params?: TextValues): string => t(key, { ...params, ns: [MOBILE_NS, 'translation'] });

function buildSummaryContext(selfUserID: string): SummaryContext {
  const locale = i18n.language || 'en';
  const unknownUser = translate('placeholder.unknownUser');
  return {
    selfUserID,
    unknownUser,
    locale,
    t: translate,
    nameOf: (person) =>
      person.userID && person.userID === selfUserID ? translate('you') : (knownNameOf(person) ?? unknownUser),
    noticeTitle: (data) => resolveOfficialNotice(data, locale).title,
  };
}

/** For code that is no component. */
export const summaryContext = (): SummaryContext => buildSummaryContext(selfUserID());

/** Another one whenever people may have got other names: what is made with it is written anew. */
export function useSummaryContext(): SummaryContext {
  // its function changes with the language and when the texts arrive
  const { t: translation } = useTranslation();
  const selfUserID = useSelfUserID();
  const names = useNamesVersion();
  // biome-ignore lint/correctness/useExhaustiveDependencies: new texts and names need a new context
  return useMemo(() => buildSummaryContext(selfUserID), [translation, selfUserID, names]);
}

/** What a message in a chat says, under the names that people have now. */
export function useMessageSummary(message: ImMessage | undefined): string {
  const context = useSummaryContext();
  useKnowing(useMemo(() => (message ? peopleNamedIn(message) : []), [message]));
  return message ? renderMessageSummary(message, context) : '';
}
