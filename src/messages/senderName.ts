import { t } from '@/i18n/i18n';
import type { ImMessage } from '@/im/types';
import { knownNameOf } from '@/store/displayNames';

/** A name in the group may only be known at a later call: `useNamesVersion` tells when. */
export const senderNameOrEmpty = ({ sendID, senderNickname, groupID }: ImMessage): string =>
  knownNameOf({ userID: sendID, nickname: senderNickname, groupID }) ?? '';

export const senderDisplayName = (message: ImMessage): string =>
  senderNameOrEmpty(message) || t('placeholder.unknownUser');
