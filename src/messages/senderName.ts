import { isBlankName } from '@/format/text';
import { t } from '@/i18n/i18n';
import type { ImMessage } from '@/im/types';
import { ensureGroupMemberName, getGroupMemberName, setGroupMemberNamesOwner } from '@/store/groupMemberNames';
import { findFriend, useContactStore } from '@/store/useContactStore';
import { useUserStore } from '@/store/useUserStore';

const firstName = (...names: (string | undefined)[]) => names.find((name) => !isBlankName(name))?.trim();

function knownName(userID: string, nickname: string, groupID: string): string {
  const { selfInfo } = useUserStore.getState();
  const friend = findFriend(useContactStore.getState().friendList, userID);
  const isSelf = userID !== '' && userID === selfInfo.userID;
  if (isBlankName(nickname) && !friend && !isSelf) {
    setGroupMemberNamesOwner(selfInfo.userID);
    ensureGroupMemberName(groupID, userID);
  }
  const personal = friend ? friend.remark || friend.nickname : isSelf ? selfInfo.nickname : undefined;
  return firstName(nickname, personal, getGroupMemberName(groupID, userID)?.name) ?? '';
}

/** The name that came with a message wins; a nickname in the group may only be known at a later call. */
export const senderNameFor = (userID: string, nickname: string, groupID: string): string =>
  knownName(userID, nickname, groupID) || t('placeholder.unknownUser');

export const senderNameOrEmpty = ({ sendID, senderNickname, groupID }: ImMessage): string =>
  knownName(sendID ?? '', senderNickname, groupID ?? '');

export const senderDisplayName = (message: ImMessage): string =>
  senderNameOrEmpty(message) || t('placeholder.unknownUser');
