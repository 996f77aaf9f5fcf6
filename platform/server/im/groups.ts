import { groupConversationID } from '@/im/conversationIds';
import { GROUP_STATUS, type ImGroup, type ImGroupMember, ROLE_LEVEL } from '@/im/types';
import { CODE } from './codes';
import type { Im } from './im';
import { ImError } from './imError';

export type GroupRow = Omit<ImGroup, 'groupType' | 'ex'> & { memberVer: number; ver: number };
/** 1 = left by himself, 2 = removed by somebody else */
type Gone = 0 | 1 | 2;
export type MemberRow = Omit<ImGroupMember, 'operatorUserID' | 'ex'> & { gone: Gone };

/** A member without a name of his own in the group goes by the name of his account. */
export const MEMBERS = `select m.groupID, m.userID, coalesce(nullif(m.nickname, ''), u.nickname) as nickname, m.roleLevel,
  m.joinTime, m.joinSource, m.inviterUserID, m.muteEndTime, m.gone, u.faceURL from im_group_members m join im_users u on u.userID = m.userID`;

export const groupRecord = ({ memberVer: _, ver: __, ...row }: GroupRow): ImGroup => ({ ...row, groupType: 2, ex: '' });

/** A group as outsiders may see it: what it announces is for its members, and who was in it knows it as it was then. */
export function outsidersRecord(im: Im, row: GroupRow, userID: string): ImGroup {
  const left = im.db.get<{ endName: string | null; endFace: string | null }>(
    'select endName, endFace from im_user_conversations where userID = ? and conversationID = ?',
    userID,
    groupConversationID(row.groupID),
  );
  return {
    ...groupRecord(row),
    groupName: left?.endName ?? row.groupName,
    faceURL: left?.endFace ?? row.faceURL,
    notification: '',
    notificationUserID: '',
    notificationUpdateTime: 0,
  };
}

export const memberRecord = ({ gone: _, ...row }: MemberRow): ImGroupMember => ({ ...row, operatorUserID: '', ex: '' });

export const groupRow = (im: Im, groupID: string) =>
  im.db.get<GroupRow>('select * from im_groups where groupID = ?', groupID);

/** The row of a current member. */
export const memberRow = (im: Im, groupID: string, userID: string) =>
  im.db.get<MemberRow>(`${MEMBERS} where m.groupID = ? and m.userID = ? and m.gone = 0`, groupID, userID);

export const wasRemoved = (im: Im, groupID: string, userID: string): boolean =>
  im.db.get('select 1 from im_group_members where groupID = ? and userID = ? and gone = 2', groupID, userID) !==
  undefined;

export const memberRows = (im: Im, groupID: string) =>
  im.db.all<MemberRow>(
    `${MEMBERS} where m.groupID = ? and m.gone = 0 order by m.roleLevel desc, m.joinTime, m.userID`,
    groupID,
  );

export const memberIDs = (im: Im, groupID: string) =>
  im.db
    .all<{ userID: string }>('select userID from im_group_members where groupID = ? and gone = 0', groupID)
    .map(({ userID }) => userID);

export const managerIDs = (im: Im, groupID: string) =>
  im.db
    .all<{ userID: string }>(
      'select userID from im_group_members where groupID = ? and gone = 0 and roleLevel >= 60',
      groupID,
    )
    .map(({ userID }) => userID);

export const isManager = (member: Pick<MemberRow, 'roleLevel'>) => member.roleLevel >= ROLE_LEVEL.admin;

export function requireGroup(im: Im, groupID: string): GroupRow {
  const group = groupRow(im, groupID);
  if (!group) throw new ImError(CODE.noGroup, 'no such group');
  if (group.status === GROUP_STATUS.dismissed) throw new ImError(CODE.dismissed, 'the group was dismissed');
  return group;
}

export function requireMember(im: Im, groupID: string, userID: string): MemberRow {
  const member = memberRow(im, groupID, userID);
  if (!member) throw new ImError(CODE.notMember, 'not a member of the group');
  return member;
}

export function requireManager(im: Im, groupID: string, userID: string): MemberRow {
  const member = requireMember(im, groupID, userID);
  if (!isManager(member)) throw new ImError(CODE.noPermission, 'only owner and admins may do this');
  return member;
}
