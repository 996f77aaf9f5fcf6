import type { RelationKind } from '@/store/contactViews';

export interface ProfileFacts {
  kind: RelationKind;
  /** the account is gone */
  deleted: boolean;
  canAddFriend: boolean;
}

export interface ProfileParts {
  /** the way to change the profile */
  edit: boolean;
  /** the menu to recommend, block or remove; of strangers only to block */
  menu: boolean;
  /** the picture opens in full */
  picture: boolean;
  userID: boolean;
  /** the button that sets the user's own status */
  ownStatus: boolean;
  status: boolean;
  signature: boolean;
  phone: boolean;
  remark: boolean;
  organisation: boolean;
  action: 'message' | 'addFriend' | undefined;
}

/** What a profile offers whom. */
export function profileParts({ kind, deleted, canAddFriend }: ProfileFacts): ProfileParts {
  const isSelf = kind === 'self';
  const isFriend = kind === 'friend';
  const isOfficial = kind === 'official';
  return {
    edit: isSelf,
    menu: isFriend || (kind === 'stranger' && !deleted),
    picture: !deleted && !isOfficial,
    userID: !isOfficial,
    ownStatus: isSelf,
    status: !isSelf && !deleted,
    signature: !deleted,
    phone: isSelf,
    remark: isFriend,
    organisation: !deleted && !isOfficial,
    action: isFriend ? 'message' : canAddFriend ? 'addFriend' : undefined,
  };
}

interface ProfileNames {
  /** the name under which the app shows the person everywhere */
  displayName: string;
  nickname: string;
  /** that the friend list knows */
  remark?: string;
  /** of a blocked friend, whom the friend list leaves out */
  blockedRemark?: string;
}

/** The name in large letters, the remark, and the nickname where the remark hides it. */
export function profileNames(
  { kind, deleted }: Pick<ProfileFacts, 'kind' | 'deleted'>,
  { displayName, nickname, remark: friendRemark, blockedRemark = '' }: ProfileNames,
): { shownName: string; remark: string; nicknameLine: string } {
  const remark = friendRemark || blockedRemark;
  const isHidden = kind === 'friend' && !deleted && remark !== '' && remark !== nickname;
  return {
    shownName: blockedRemark.trim() || displayName,
    remark,
    nicknameLine: isHidden ? nickname : '',
  };
}
