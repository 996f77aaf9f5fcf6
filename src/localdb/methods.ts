import { completeHistoryMethods } from './completeHistories';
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
  ...completeHistoryMethods,
};

type Methods = typeof methods;
export type MethodName = keyof Methods;

/** The methods take records and lists as their JSON text; the caller gives them as they are. */
type Given<Value> = string extends Value ? string | object : Value;
type GivenAll<Values extends unknown[]> = { [Index in keyof Values]: Given<Values[Index]> };

/** The name of a method, and what it takes. */
export type DatabaseCall = { [Name in MethodName]: [method: Name, ...GivenAll<Parameters<Methods[Name]>>] }[MethodName];
