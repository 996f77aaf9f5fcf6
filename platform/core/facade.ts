/*
 * Builds the object through which the app reaches a core: one async function for each name in the
 * argument table, and a small event emitter beside them. A call picks out its operation ID, waits
 * for a login under way if its name asks for that, looks the operation up in the core at that
 * moment, and returns the result or throws the failure together with the ID. Events travel the
 * other way: the core gets a callback that wraps what it emits and passes it to the registered
 * handlers.
 */
import { randomUuid } from '@/base/ids';
import type { Operations } from './account';
import { CODE, CoreError, failureOf } from './coreError';
import type { Core } from './createCore';
import type { CoreEnvironment } from './environment';
import type { Sdk, SdkEventHandler, SdkEventPayload, SdkOperation } from './sdkTypes';

/** How many arguments each operation takes before the operation ID. What only this core understands comes after that. */
const ARGUMENTS: Record<keyof Operations | 'login' | 'logout' | 'getUnsentMessages', 0 | 1> = {
  logout: 0,
  getUnsentMessages: 0,
  networkStatusChanged: 0,
  getSelfUserInfo: 0,
  getAllConversationList: 0,
  getBlackList: 0,
  getFriendApplicationListAsRecipient: 0,
  getFriendApplicationListAsApplicant: 0,
  getGroupApplicationListAsRecipient: 0,
  getGroupApplicationListAsApplicant: 0,
  login: 1,
  getUsersInfo: 1,
  setAppBackgroundStatus: 1,
  subscribeUsersStatus: 1,
  unsubscribeUsersStatus: 1,
  getConversationListSplit: 1,
  getOneConversation: 1,
  getMultipleConversation: 1,
  markConversationMessageAsRead: 1,
  setConversationDraft: 1,
  changeInputStates: 1,
  setConversation: 1,
  pinConversation: 1,
  setConversationRecvMessageOpt: 1,
  resetConversationGroupAtType: 1,
  hideConversation: 1,
  clearConversationAndDeleteAllMsg: 1,
  deleteConversationAndDeleteAllMsg: 1,
  getAdvancedHistoryMessageList: 1,
  getAdvancedHistoryMessageListReverse: 1,
  findMessageList: 1,
  searchLocalMessages: 1,
  deleteMessage: 1,
  createTextMessage: 1,
  createTextAtMessage: 1,
  createQuoteMessage: 1,
  createCustomMessage: 1,
  createCardMessage: 1,
  createForwardMessage: 1,
  createMergerMessage: 1,
  createImageMessageByFile: 1,
  createVideoMessageByFile: 1,
  createSoundMessageByFile: 1,
  createFileMessageByFile: 1,
  sendMessage: 1,
  insertSingleMessageToLocalStorage: 1,
  insertGroupMessageToLocalStorage: 1,
  uploadFile: 1,
  getFriendListPage: 1,
  getSpecifiedFriendsInfo: 1,
  searchFriends: 1,
  addFriend: 1,
  acceptFriendApplication: 1,
  refuseFriendApplication: 1,
  deleteFriend: 1,
  updateFriends: 1,
  addBlack: 1,
  removeBlack: 1,
  getJoinedGroupListPage: 1,
  getSpecifiedGroupsInfo: 1,
  getSpecifiedGroupMembersInfo: 1,
  getGroupMemberList: 1,
  searchGroupMembers: 1,
  getUsersInGroup: 1,
  createGroup: 1,
  joinGroup: 1,
  inviteUserToGroup: 1,
  kickGroupMember: 1,
  quitGroup: 1,
  dismissGroup: 1,
  transferGroupOwner: 1,
  setGroupInfo: 1,
  changeGroupMute: 1,
  changeGroupMemberMute: 1,
  setGroupMemberInfo: 1,
  searchGroups: 1,
  acceptGroupApplication: 1,
  refuseGroupApplication: 1,
};

/**
 * These wait for a login that is under way. All others fail at once; the app shows a text that it could not send yet,
 * while a picture or a voice message that is not built would be lost.
 */
const WAITING = /^(get|find|mark|create(?!Group|Text|Quote))/;

/**
 * An empty text is refused too, so a caller that passes one as operation ID gets a random ID
 * instead.
 */
const isText = (value: unknown): value is string => typeof value === 'string' && value !== '';

/** The object that the app's host wraps: one function for each operation, and the events. */
export function createFacade(createCoreWith: (emit: CoreEnvironment['emit']) => Core): Sdk {
  // `on` and `off` store a new array and leave the old one as it was, so an emit that is running
  // finishes the list it began with, even when a handler removes itself.
  const handlers = new Map<string, SdkEventHandler[]>();

  // Without a prototype only real operations can be called by name.
  const sdk: Sdk = Object.assign(Object.create(null), {
    on(event: string, handler: SdkEventHandler) {
      handlers.set(event, [...(handlers.get(event) ?? []), handler]);
    },
    off(event: string, handler: SdkEventHandler) {
      const registered = [...(handlers.get(event) ?? [])];
      const index = registered.indexOf(handler);
      // For an unknown handler the index is -1, and splice(-1, 1) would remove the one registered
      // last. A handler registered twice loses its first entry and stays registered once.
      if (index >= 0) registered.splice(index, 1);
      handlers.set(event, registered);
    },
    emit(event: string, payload: SdkEventPayload) {
      for (const handler of handlers.get(event) ?? []) handler(payload);
    },
    started: Promise.resolve(true),
    exited: new Promise<void>(() => {}),
  });

  // The spread comes last, so that the fields of a failure replace the zero code and the empty
  // text. The sdk object exists before the core is made, so an event emitted that early finds it.
  const core = createCoreWith((event, data, failure) =>
    sdk.emit(event, { errCode: 0, errMsg: '', data, operationID: '', ...failure }),
  );
  const { login, logout, getUnsentMessages } = core;

  function operationOf(name: string): SdkOperation {
    return async (...args) => {
      const count = ARGUMENTS[name as keyof typeof ARGUMENTS];
      // With a count of 1, the arguments (params, 'op7', file) give the ID 'op7', and the
      // operation is called with (params, file). With a count of 0 the ID is the first argument.
      // What stands in that place is never passed on, even if it is no text.
      const operationID = [args[count]].find(isText) ?? randomUuid();
      try {
        // 'createImageMessageByFile' waits here, 'createTextMessage' and 'createGroup' do not.
        // 'login' does not match either, so it never waits for itself.
        const opening = WAITING.test(name) ? core.opening() : null;
        if (opening) await opening;
        // Read on each call and after the wait, so that a login finished meanwhile counts. If
        // `operations()` gives null, the spread adds nothing, and any name but these three ends in
        // the error below.
        const operations: Record<string, unknown> = { ...core.operations(), login, logout, getUnsentMessages };
        const operation = operations[name];
        if (typeof operation !== 'function') throw new CoreError(CODE.NotLoggedIn, 'not logged in');
        // The await has to stay inside the try: a promise returned as it is would reject past the
        // catch, without the operation ID.
        return { data: await operation(...args.slice(0, count), ...args.slice(count + 1)), operationID };
      } catch (error) {
        throw { ...failureOf(error), operationID };
      }
    };
  }

  // The table decides what can be called: an operation without an entry there gets no function,
  // though its type then fails to compile.
  for (const name of Object.keys(ARGUMENTS)) sdk[name] = operationOf(name);
  return sdk;
}
