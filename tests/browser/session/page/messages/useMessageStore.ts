/** No chat is open in the test page. */
export const useMessageStore = { getState: () => ({ activeConversationID: undefined }) };
export const getMessageShard = () => ({ messageList: [] });
export const currentPushMark = () => 0;
export const pushStoredMessage = () => {};
export const updateStoredMessage = () => {};
export const dropDeletedStoredMessage = () => {};
