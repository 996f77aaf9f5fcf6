import { readErrCode } from '@/api/errorText';
import { createTurns } from '@/base/singleFlight';
import { deleteConversation } from '@/conversations/conversationActions';
import { describeError, diagLog } from '@/diagnostics/diagLog';
import { IMSDK } from '@/im/imsdk';
import type { ImFriendApplication } from '@/im/types';
import { findFriend, useContactStore } from '@/store/useContactStore';
import { useConversationStore } from '@/store/useConversationStore';

/* Every operation fails with the error of the core; who started it reports that. */

const ALREADY_HANDLED = 1305;

/** Whatever one changes between oneself and another person comes in the order in which it was asked for. */
const inTurn = createTurns();
const contacts = () => useContactStore.getState();

const friendOf = (userID: string) => findFriend(contacts().friendList, userID);

function dropFriend(userID: string): void {
  const friend = friendOf(userID);
  if (friend) contacts().updateFriend(friend, true);
}

export const blockUser = (userID: string): Promise<void> =>
  inTurn(userID, 'block', async () => {
    await IMSDK.addBlack({ toUserID: userID });
    await contacts().getBlackListByReq();
    dropFriend(userID);
  });

export const unblockUser = (userID: string): Promise<void> =>
  inTurn(userID, 'unblock', async () => {
    await IMSDK.removeBlack(userID);
    await contacts().getBlackListByReq();
    // Who was a friend before the block comes back into the list.
    void contacts().getFriendListByReq();
  });

async function deleteChatWith(userID: string): Promise<void> {
  const { conversationList } = useConversationStore.getState();
  const chat = conversationList.find((conversation) => conversation.userID === userID && !conversation.groupID);
  if (!chat) return;
  try {
    await deleteConversation(chat);
  } catch (error) {
    diagLog(`unfriend: delete conversation failed: ${describeError(error)}`, 'warn');
  }
}

/** Removes a friend together with the chat. */
export const unfriendUser = (userID: string): Promise<void> =>
  inTurn(userID, 'unfriend', async () => {
    await IMSDK.deleteFriend(userID);
    dropFriend(userID);
    await deleteChatWith(userID);
  });

/** A blank text takes the remark away. */
export const setFriendRemark = (userID: string, text: string): Promise<void> =>
  inTurn(userID, { remark: text }, async () => {
    const remark = text.trim();
    await IMSDK.updateFriends({ friendUserIDs: [userID], remark });
    const friend = friendOf(userID);
    if (friend) contacts().updateFriend({ ...friend, remark });
  });

export const sendFriendApplication = (userID: string, message: string): Promise<void> =>
  inTurn(userID, { application: message }, async () => {
    await IMSDK.addFriend({ toUserID: userID, reqMsg: message });
    contacts()
      .getSendFriendApplicationListByReq()
      .catch((error) => diagLog(`refresh send applications failed: ${describeError(error)}`, 'warn'));
  });

/** Reads the requests again; the lists that are shown stay when that fails. */
export async function reloadFriendApplicationsSilently(): Promise<void> {
  try {
    await Promise.all([contacts().getRecvFriendApplicationListByReq(), contacts().getSendFriendApplicationListByReq()]);
    useContactStore.setState({ friendApplicationLoadState: 'ready' });
  } catch (error) {
    diagLog(`reloadFriendApplicationsSilently failed: ${describeError(error)}`, 'warn');
    const { recvFriendApplicationList, sendFriendApplicationList } = contacts();
    if (recvFriendApplicationList.length + sendFriendApplicationList.length === 0) {
      useContactStore.setState({ friendApplicationLoadState: 'error' });
    }
    throw error;
  }
}

const answerApplication = ({ fromUserID }: ImFriendApplication, accepted: boolean): Promise<void> =>
  inTurn(fromUserID, { accepted }, async () => {
    const answer = { toUserID: fromUserID, handleMsg: '' };
    try {
      await (accepted ? IMSDK.acceptFriendApplication(answer) : IMSDK.refuseFriendApplication(answer));
    } catch (error) {
      // Answered on another device: the lists catch up in the background and log their own failure.
      if (readErrCode(error) === ALREADY_HANDLED) reloadFriendApplicationsSilently().catch(() => {});
      throw error;
    }
    const stored = contacts().recvFriendApplicationList.find((request) => request.fromUserID === fromUserID);
    if (stored) contacts().updateRecvFriendApplication({ ...stored, handleResult: accepted ? 1 : -1 });
  });

export const approveFriendApplication = (request: ImFriendApplication) => answerApplication(request, true);
export const declineFriendApplication = (request: ImFriendApplication) => answerApplication(request, false);
