/*
 * Changes chats on behalf of the app: settings, drafts, cleared histories, and messages that exist
 * on this device alone. What the server has to know is requested first, and the local rows follow
 * once it has agreed; drafts, hiding and local messages go straight to the database. Database work
 * is handed to the shared lane, and afterwards the conversation held in memory is reread or
 * stored, so that the chat list and the row tell the same. Messages live in the tables and the
 * preview in the conversation, so whatever touches the newest message has to update both.
 */
import type { Lane } from '@/base/lane';
import { type ImConversation, type ImMessage, MESSAGE_STATUS } from '@/im/types';
import type { DatabaseCall } from '@/localdb/methods';
import type { Connection } from './connection';
import { parseLatest } from './conversationState';
import type { Conversations } from './conversations';
import type { LocalDatabase } from './localDatabase';
import type { MessageTables } from './messageTables';
import type { OpenConversation, Target } from './openConversation';
import type { UnsentFiles } from './unsentFiles';

interface ChatActionParts {
  db: LocalDatabase;
  lane: Lane;
  conversations: Conversations;
  tables: MessageTables;
  openConversation: OpenConversation;
  unsentFiles: UnsentFiles;
  request: Connection['request'];
  /**
   * Dates a draft that comes without a time of its own.
   */
  serverNow(): number;
}

type ConversationSettings = { conversationID: string } & Partial<
  Pick<ImConversation, 'ex' | 'isPinned' | 'recvMsgOpt' | 'groupAtType'>
>;

/** The chat holds no message, and was hidden until something was typed in it: then both times are the same. */
const isShownForDraft = (conversation: ImConversation | undefined) =>
  conversation?.latestMsg === '' && conversation.latestMsgSendTime === conversation.draftTextTime;

export function createChatActions(parts: ChatActionParts) {
  const { db, lane, conversations, tables, openConversation, unsentFiles, request, serverNow } = parts;

  /** A database method that changes a conversation's row by itself. */
  const changeRow = (...change: DatabaseCall) =>
    lane(async () => {
      await db.run(...change);
      // The argument after the method's name must be the conversation's ID: of
      // ['unPinConversation', 'si_a_b', 0] it takes 'si_a_b'.
      await conversations.reread(String(change[1]));
    });

  // The server is asked before anything goes here: if the request fails, the error leaves
  // messages, files and row as they were.
  async function deleteHistory(
    operation: 'clearConversationAndDeleteAllMsg' | 'deleteConversationAndDeleteAllMsg',
    conversationID: string,
    knownSeq: number | undefined,
  ) {
    // A given 0 counts as given; a chat that is not in memory falls back to 0.
    const seq = knownSeq ?? conversations.get(conversationID)?.maxSeq ?? 0;
    await request(operation, { conversationID, seq }, { isRepeated: true });
    await lane(() => tables.clear(conversationID, seq, true));
    unsentFiles.forgetChat(conversationID);
    const latest = parseLatest(conversations.get(conversationID)?.latestMsg ?? '');
    // With seq 5, a newest message of seq 6 is spared, and so the row keeps its preview and unread
    // count. One inserted locally has seq 0 and does not hold the clearing up.
    if (latest && latest.seq > seq) return;
    const isCleared = operation === 'clearConversationAndDeleteAllMsg';
    await changeRow(isCleared ? 'clearConversation' : 'resetConversation', conversationID);
    conversations.announceUnread();
  }

  // Puts a message into a chat as if it had been sent, without asking the server. It gets seq 0,
  // and the conversation is opened first because its ID goes into the message.
  async function insertLocally(target: Target, sendID: string, message: ImMessage): Promise<ImMessage> {
    const { conversationID } = await openConversation(target);
    const inserted: ImMessage = {
      ...message,
      sendID,
      recvID: target.userID,
      groupID: target.groupID,
      sessionType: target.groupID ? 3 : 1,
      status: MESSAGE_STATUS.sent,
      seq: 0,
      conversationID,
    };
    await lane(async () => {
      const conversation = conversations.get(conversationID);
      // The message's own seq of 0 gives it no place among the others, so the chat's highest seq
      // goes along.
      await tables.insert(inserted, conversation?.maxSeq ?? 0);
      // Without a conversation in memory the message is stored all the same; there is just no
      // preview to renew.
      if (!conversation) return;
      // An older message does not move the chat down: sendTime 100 in a chat at 200 leaves 200,
      // though the preview becomes the inserted one.
      const latestMsgSendTime = Math.max(conversation.latestMsgSendTime, inserted.sendTime);
      await conversations.store([{ ...conversation, latestMsg: JSON.stringify(inserted), latestMsgSendTime }]);
    });
    return inserted;
  }

  /** Settings travel by the server; its event has changed the row before the answer comes. */
  const setConversation = (settings: ConversationSettings) =>
    request('setConversation', settings, { isRepeated: true });

  return {
    setConversation,
    async pinConversation({ conversationID, isPinned }: { conversationID: string; isPinned: boolean }) {
      await setConversation({ conversationID, isPinned });
      // Taking the pin away also changes the row here, after the server has agreed; for pinning
      // the server's event is enough.
      if (!isPinned) await changeRow('unPinConversation', conversationID, 0);
    },
    setConversationRecvMessageOpt: ({ conversationID, opt }: { conversationID: string; opt: 0 | 1 | 2 }) =>
      setConversation({ conversationID, recvMsgOpt: opt }),
    resetConversationGroupAtType: (conversationID: string) => setConversation({ conversationID, groupAtType: 0 }),
    setConversationDraft: (given: { conversationID: string; draftText: string; draftTextTime?: number }) => {
      const { conversationID, draftText, draftTextTime = serverNow() } = given;
      return lane(async () => {
        // The draft that showed it takes it away again.
        if (isShownForDraft(conversations.get(conversationID))) await db.run('resetConversation', conversationID);
        // The conversation is reread once, after both steps, so the memory does not take over the
        // reset row between two keystrokes.
        await (draftText
          ? db.run('setConversationDraft', conversationID, draftText, draftTextTime)
          : db.run('removeConversationDraft', conversationID, ''));
        await conversations.reread(conversationID);
      });
    },
    // No request goes out and no message is removed; this device's row alone is reset.
    hideConversation: (conversationID: string) => changeRow('resetConversation', conversationID),
    /** `knownSeq`: of the newest message that the person knew of when they decided it. */
    clearConversationAndDeleteAllMsg: (conversationID: string, knownSeq?: number) =>
      deleteHistory('clearConversationAndDeleteAllMsg', conversationID, knownSeq),
    deleteConversationAndDeleteAllMsg: (conversationID: string, knownSeq?: number) =>
      deleteHistory('deleteConversationAndDeleteAllMsg', conversationID, knownSeq),
    insertSingleMessageToLocalStorage: (given: { message: ImMessage; recvID: string; sendID: string }) =>
      insertLocally({ userID: given.recvID, groupID: '' }, given.sendID, given.message),
    insertGroupMessageToLocalStorage: (given: { message: ImMessage; groupID: string; sendID: string }) =>
      insertLocally({ userID: '', groupID: given.groupID }, given.sendID, given.message),
    /** Only for messages that the server never had. */
    deleteMessage: ({ conversationID, clientMsgID }: { conversationID: string; clientMsgID: string }) =>
      lane(async () => {
        await db.runOnMessages('deleteConversationMsgs', conversationID, [clientMsgID]);
        // From here on the picked files of this message can no longer be sent.
        unsentFiles.forget(clientMsgID);
        const conversation = conversations.get(conversationID);
        // A message that is not the preview leaves the row alone.
        if (!conversation || parseLatest(conversation.latestMsg)?.clientMsgID !== clientMsgID) return;
        const latest = await tables.newest(conversationID);
        // If no message is left, the old time stays, so the emptied chat keeps its place in the
        // list instead of dropping out at 0.
        const latestMsgSendTime = latest?.sendTime ?? conversation.latestMsgSendTime;
        const latestMsg = latest ? JSON.stringify(latest) : '';
        await conversations.store([{ ...conversation, latestMsg, latestMsgSendTime }]);
      }),
  };
}
