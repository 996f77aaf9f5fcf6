import { parseRecord } from '@/base/records';
import { isBlankName } from './text';

export const OFFICIAL_ACCOUNT_ID = '10000';

/** Text keys of the names for accounts that show no name of their own. */
export const DISPLAY_NAME_FALLBACK_KEYS = {
  official: 'placeholder.officialAccountName',
  deleted: 'chatGone.deletedAccountName',
  unknown: 'placeholder.unknownUser',
} as const;

export const MAX_LISTED_NAMES = 3;

// People

export interface NamedUser {
  userID?: string;
  remark?: string;
  groupNickname?: string;
  nickname?: string;
  deleted?: boolean;
  showName?: string;
  ex?: string;
}

export const isDeletedUserName = (name: string | undefined) => name?.trim().toLowerCase() === 'usernotfound';

export function isDeletedUser({ deleted, showName, ex }: Pick<NamedUser, 'deleted' | 'showName' | 'ex'>): boolean {
  if (deleted || isDeletedUserName(showName)) return true;
  return Boolean(ex?.trim().startsWith('{')) && parseRecord(ex)?.vrelDeleted === true;
}

export const isSystemAdminUser = ({ userID, nickname }: Pick<NamedUser, 'userID' | 'nickname'>) =>
  userID === 'imAdmin' || nickname?.trim().toLowerCase() === 'superadmin';

/** The name to show for a person; `texts` are those of `DISPLAY_NAME_FALLBACK_KEYS`. */
export function resolveDisplayName(
  user: NamedUser,
  texts: { official: string; deleted: string; unknown: string },
): string {
  if (user.userID === OFFICIAL_ACCOUNT_ID) return texts.official;
  if (isDeletedUser(user)) return texts.deleted;
  const name = [user.remark, user.groupNickname, user.nickname].find((candidate) => !isBlankName(candidate));
  return name?.trim() ?? texts.unknown;
}

export const senderNicknameOf = ({ senderNickname }: { senderNickname?: string }) =>
  isBlankName(senderNickname) ? '' : (senderNickname ?? '').trim();

// Lists of names

const separatorOf = (language: string) => (/^zh/i.test(language) ? '、' : ', ');

export const joinFirstNames = (names: string[], language: string, count = MAX_LISTED_NAMES) =>
  names.slice(0, count).filter(Boolean).join(separatorOf(language));

/** How many names a list shows before "and N more". */
export const listedNameCount = (count: number) => (count <= MAX_LISTED_NAMES ? count : 2);

/** "Ann, Ben, and 3 others": `moreText` words the rest of `total`. */
export function formatNameList(
  names: string[],
  total: number,
  language: string,
  moreText: (count: number) => string,
): string {
  const listed = names.filter(Boolean);
  const parts = total > listed.length ? [...listed, moreText(total - listed.length)] : listed;
  if (typeof Intl === 'undefined' || !('ListFormat' in Intl)) return parts.join(separatorOf(language));
  return new Intl.ListFormat(language, { style: 'long', type: 'conjunction' }).format(parts);
}

// The notice that a group was dismissed

const GROUP_DISMISSED = 1511;

function dismissNoticeOf(messageJson: string) {
  const message = parseRecord(messageJson);
  return message?.contentType === GROUP_DISMISSED ? message : undefined;
}

export const isGroupDismissedNotice = (messageJson: string) => dismissNoticeOf(messageJson) !== undefined;

/** The name that the notice carries, once the group itself is gone. */
export function groupNameFromDismissNotice(messageJson: string): string | undefined {
  const elem = dismissNoticeOf(messageJson)?.notificationElem as { detail?: unknown } | null | undefined;
  const group = parseRecord(elem?.detail)?.group as { groupName?: unknown } | null | undefined;
  return typeof group?.groupName === 'string' ? group.groupName.trim() || undefined : undefined;
}
