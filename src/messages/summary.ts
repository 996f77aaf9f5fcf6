import { useMemo } from 'react';
import { useTranslation } from 'react-i18next';
import { truncateGraphemes } from '@/format/graphemes';
import { TEXT_MAX } from '@/format/text';
import { i18n, MOBILE_NS, type TextValues, t } from '@/i18n/i18n';
import type { ImFriend, ImMessage } from '@/im/types';
import { displayNameOf } from '@/store/displayNames';
import { useGroupMemberNamesVersion } from '@/store/groupMemberNames';
import { useContactStore } from '@/store/useContactStore';
import { selfUserID, useSelfUserID } from '@/store/useUserStore';
import { resolveOfficialNotice } from './noticeTexts';
import { messageTypeEntryOf } from './registry';
import { senderNameFor } from './senderName';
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
  return (inner ? own + inner.who + whoSeparator(context.locale) + textOfSummary(inner.summary, context) : own).trim();
}

/** A message as plain text, no longer than one can be. */
export const renderMessageSummary = (message: ImMessage, context: SummaryContext): string =>
  truncateGraphemes(textOfSummary(messageSummaryOf(message, context), context), TEXT_MAX, 'codepoint');

/** More than any line shows. */
const PREVIEW_MAX = 300;

/** For a line of a list or a notification. */
export const renderMessagePreview = (message: ImMessage, context: SummaryContext): string =>
  truncateGraphemes(renderMessageSummary(message, context), PREVIEW_MAX, 'codepoint');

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
    nameOf: ({ userID = '', nickname = '' }) => {
      if (userID && userID === selfUserID) return translate('you');
      const name = displayNameOf({ userID, nickname });
      return name === unknownUser && userID ? senderNameFor(userID, nickname, '') : name;
    },
    noticeTitle: (data) => resolveOfficialNotice(data, locale).title,
  };
}

/** For code that is no component. */
export const summaryContext = (): SummaryContext => buildSummaryContext(selfUserID());

export function useSummaryContext(): SummaryContext {
  // its function changes with the language and when the texts arrive
  const { t: translation } = useTranslation();
  const selfUserID = useSelfUserID();
  // biome-ignore lint/correctness/useExhaustiveDependencies: new texts need a new context
  return useMemo(() => buildSummaryContext(selfUserID), [translation, selfUserID]);
}

/** Changes when people may have got other names; screens then write their summaries anew. */
export function useFriendListVersion(): readonly [friends: ImFriend[], groupNames: number] {
  const friends = useContactStore(({ friendList }) => friendList);
  const groupNames = useGroupMemberNamesVersion(({ version }) => version);
  return useMemo(() => [friends, groupNames], [friends, groupNames]);
}
