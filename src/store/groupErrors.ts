import { errorTextKey, FALLBACK_TEXT_KEY } from '@/api/errorText';

/** Raised by a group operation before anything was sent. */
export interface GroupOperationError {
  errCode: number;
  errMsg: string;
}

export const ALREADY_IN_GROUP = 90001;

/** Keys of the `mobile` texts for what can go wrong with groups and relations. */
const GROUP_ERROR_KEYS: Readonly<Record<number, string>> = {
  1002: 'errCodeNoPermission',
  1003: 'groupNicknameTaken',
  1201: 'errCodeGroupNotFound',
  1202: 'errCodeGroupAlreadyExists',
  1203: 'errCodeNotInGroup',
  1204: 'errCodeGroupDismissed',
  1205: 'errCodeGroupTypeNotSupported',
  1206: 'groupRequestHandled',
  [ALREADY_IN_GROUP]: 'uirInviteAlreadyInGroup',
  1301: 'errCodeCannotAddYourself',
  1303: 'errCodeNotFriendYet',
  1304: 'errCodeAlreadyFriends',
  1305: 'errCodeRequestAlreadyHandled',
  1402: 'errCodeMutedInGroup',
  20501: 'inviteLinkInvalid',
  20502: 'groupJoinDisabled',
  10013: 'canNotAddFriends',
  10100: 'errCodeUserNotFound',
};

/** For whatever gives a name that the server may refuse, such as that of the service itself. */
export const NAME_ERROR_KEYS = { 1001: 'uirNameRefused' } as const;

export const RELATION_ACTION_FALLBACK_KEYS = {
  add: 'addFailed',
  accept: 'acceptFailed',
  reject: 'rejectFailed',
  send: 'sendFailed',
  unblock: 'uirBlacklistRemoveFailed',
} as const;

export const groupErrorKey = (
  error: unknown,
  fallback: string = FALLBACK_TEXT_KEY,
  overrides: Readonly<Record<number, string>> = {},
): string => errorTextKey(error, GROUP_ERROR_KEYS, { fallback, extra: overrides });
