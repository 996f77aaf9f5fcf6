import { joinFirstNames, MAX_LISTED_NAMES } from '@/format/names';
import type { NamedPerson } from '@/store/displayNames';

type TextValues = Record<string, unknown>;

/** One line of text for a message, before it is translated: a key with its values, or a ready text. */
export interface SummaryDescriptor {
  key?: string;
  params?: TextValues;
  /** puts the text between [ and ] */
  bracket?: boolean;
  text?: string;
  /** a wrapped message and who wrote it */
  inner?: { who: string; summary: SummaryDescriptor };
}

export interface SummaryContext {
  /** '' while nobody is signed in */
  selfUserID: string;
  nameOf(user: NamedPerson): string;
  /** stands for somebody without a usable name */
  unknownUser: string;
  t(key: string, params?: TextValues): string;
  locale: string;
  /** the title of an official notice by its data */
  noticeTitle?(data: Record<string, unknown>): string;
}

/** A name in the middle of a sentence, where "You" is "you". */
export function nameWithin(user: NamedPerson, { nameOf, selfUserID, locale }: SummaryContext): string {
  const name = nameOf(user);
  return selfUserID && user.userID === selfUserID ? name.toLocaleLowerCase(locale) : name;
}

/** A notice that names several people: the first three of them, and how many there are. */
export function namesSummary(
  keys: { all: string; more: string; names: string },
  operator: NamedPerson,
  users: readonly NamedPerson[] | undefined,
  context: SummaryContext,
): SummaryDescriptor {
  const list = users ?? [];
  const names = list.slice(0, MAX_LISTED_NAMES).map((user) => nameWithin(user, context));
  const params = { operator: context.nameOf(operator), [keys.names]: joinFirstNames(names, context.locale) };
  return list.length > MAX_LISTED_NAMES
    ? { key: keys.more, params: { ...params, count: list.length } }
    : { key: keys.all, params };
}
