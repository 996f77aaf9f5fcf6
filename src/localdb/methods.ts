import { conversationMethods } from './conversationMethods';
import { fileMethods } from './fileMethods';
import { groupMethods } from './groupMethods';
import { getMessageList, getMessageListNoTime } from './historyPaging';
import { maintenanceMethods } from './maintenanceMethods';
import { memberMethods } from './memberMethods';
import { messageMethods } from './messageMethods';
import { close, deleteDB, initDB, setSqlWasmPath } from './openDatabase';
import { relationMethods } from './relationMethods';

/** All that the IM core can ask for, by name. */
export const methods = {
  setSqlWasmPath,
  initDB,
  close,
  deleteDB,
  getMessageList,
  getMessageListNoTime,
  ...messageMethods,
  ...conversationMethods,
  ...fileMethods,
  ...relationMethods,
  ...groupMethods,
  ...memberMethods,
  ...maintenanceMethods,
};
