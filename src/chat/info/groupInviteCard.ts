/*
 * Sends a group's invitation as a custom message to a list of people and groups. It first obtains
 * the token of the invite link, then reads the group's name and picture for the card, and then
 * goes through the targets one by one. Without a token nothing is sent, whereas missing group
 * details or a failed target are only logged.
 */
import { readErrCode } from '@/api/errorText';
import { describeError, diagLog } from '@/diagnostics/diagLog';
import { IMSDK } from '@/im/imsdk';
import { CUSTOM_MESSAGE_TYPE } from '@/messages/customTypes';
import { enableGroupInviteLink, getGroupInviteLink } from '@/store/inviteLinks';

/** A person or a group. */
export type InviteTarget = { userID: string } | { groupID: string };

type SendOutcome = 'sent' | 'noPermission' | 'failed';

const NO_PERMISSION = 1002;

/**
 * Uses the token of a link that is already enabled; otherwise enabling the link supplies one.
 */
async function openInviteLink(groupID: string): Promise<string> {
  const link = await getGroupInviteLink(groupID);
  return link.enabled ? link.token : (await enableGroupInviteLink(groupID)).token;
}

/** What the group is called and looks like when the card goes out. */
async function readGroupFace(groupID: string): Promise<{ groupName: string; faceURL: string }> {
  try {
    // An empty answer leaves `group` undefined, and the card goes out with a blank name and
    // picture, as it does after an error.
    const [group] = (await IMSDK.getSpecifiedGroupsInfo([groupID])).data;
    return { groupName: group?.groupName ?? '', faceURL: group?.faceURL ?? '' };
  } catch (error) {
    diagLog(`邀请卡取群资料失败: ${describeError(error)}`, 'warn');
    return { groupName: '', faceURL: '' };
  }
}

/** Sends the group's invitation to each target; one that arrives is a success. Fails when there is no link to send. */
export async function sendGroupInviteCards(
  groupID: string,
  targets: readonly InviteTarget[],
  description: string,
): Promise<SendOutcome> {
  let token: string;
  try {
    token = await openInviteLink(groupID);
  } catch (error) {
    // Only this code becomes an outcome of its own; other errors go to the caller, which reports
    // them as "failed".
    if (readErrCode(error) === NO_PERMISSION) return 'noPermission';
    throw error;
  }
  const card = { customType: CUSTOM_MESSAGE_TYPE.GroupInviteCard, data: { token, ...(await readGroupFace(groupID)) } };
  let sent = 0;
  // The try block is inside the loop, so one failure does not stop the rest: with three targets
  // and one failure the result is still "sent".
  for (const target of targets) {
    try {
      const { data: message } = await IMSDK.createCustomMessage({
        data: JSON.stringify(card),
        extension: '',
        description,
      });
      // Both IDs start blank and the target fills in one: `{ groupID: 'g' }` gives an empty recvID
      // and groupID "g".
      await IMSDK.sendMessage({
        recvID: '',
        groupID: '',
        ...('userID' in target ? { recvID: target.userID } : target),
        message,
      });
      sent += 1;
    } catch (error) {
      diagLog(`群邀请卡发送失败: ${describeError(error)}`, 'warn');
    }
  }
  // An empty target list also ends as "failed"; sendInviteCards returns before calling when nobody
  // was picked.
  return sent > 0 ? 'sent' : 'failed';
}
