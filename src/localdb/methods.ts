import { conversationMethods } from './conversationMethods';
import { getMessageList, getMessageListNoTime } from './historyPaging';
import { messageMethods } from './messageMethods';
import { close, initDB, setSqlWasmPath } from './openDatabase';

/** All that the IM core can ask for, by name. */
export const methods = {
  setSqlWasmPath,
  initDB,
  close,
  getMessageList,
  getMessageListNoTime,
  ...messageMethods,
  ...conversationMethods,
};
