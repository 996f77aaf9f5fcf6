/*
 * Describes, one row per SDK operation, how a call with a single input becomes a call with
 * positional arguments. `nativeInvoke` reads a row in a fixed order: `prepare` swaps files for
 * paths, `args` lays out what follows the operation ID, `progressKey` names the progress channel,
 * and `finish` completes the decoded answer. Small builders such as `fields`, `asJson` and
 * `jsonOr` cover the common shapes; rows that handle files spread a builder and add their own
 * steps.
 */
import { fieldsOf, isRecord } from '@/base/records';
import {
  fileNameWithExtension,
  fillEmptyFields,
  isBlobLike,
  mergeNonEmpty,
  normalizeBlockUsers,
  requireBlob,
  toJson,
  toJsonText,
  toText,
} from './bridgeArgs';
import { DEFAULT_OFFLINE_PUSH_INFO } from './guardCreateMessage';
import type { SdkOperations } from './sdkOperations';

/**
 * Values stay `unknown`, so each row decides what it converts with `toText`, `numberOf` or
 * `Boolean` and what it passes on untouched.
 */
type Fields = Record<string, unknown>;
/** Copies a file to where the phone's core can read it; gives its path there. */
export type StageFile = (file: Blob, name: string) => Promise<string>;

/** How one SDK operation becomes a call of the phone's core. */
export interface NativeMethod {
  /** the phone's name, when it is another one */
  method?: string;
  /** an operation without argument has its operation ID first */
  hasNoArgument?: true;
  /** the positional arguments after the operation ID */
  args(input: never): unknown[];
  /** replaces files by the paths of their copies */
  prepare?(input: Fields, stage: StageFile): Promise<Fields>;
  /** completes what the phone's core left out of its answer */
  finish?(data: unknown, input: Fields): unknown;
  /** under which key the phone's core reports progress */
  progressKey?(input: Fields, operationID: string): string;
}

/**
 * Never gives NaN: `'12'` becomes 12, while null, undefined and `'abc'` all become 0.
 */
const numberOf = (value: unknown) => Number(value ?? 0) || 0;

/**
 * `hasNoArgument` matters beyond the empty list: it makes `nativeInvoke` look for the operation ID
 * in the first argument.
 */
const nothing: NativeMethod = { hasNoArgument: true, args: () => [] };
/**
 * The input is the one positional argument, in its own type; use `asJson` where the core expects
 * text.
 */
const asGiven: NativeMethod = { args: (input: unknown) => [input] };
const asJson: NativeMethod = { args: (input: unknown) => [toJson(input)] };
/**
 * Lets a row pick its positional arguments out of the input by name. The order of the returned
 * list is what the core sees, so it must not be rearranged.
 */
const fields = (args: (input: Fields) => unknown[]): NativeMethod => ({
  args: (input: unknown) => args(fieldsOf(input)),
});
/**
 * The fallback stands in for a null or undefined input as a whole. It is not merged: an input with
 * only some of the fields is sent as it is.
 */
const jsonOr = (fallback: Fields): NativeMethod => ({ args: (input: unknown) => [toJson(input ?? fallback)] });
/**
 * Several operations share the core's `setConversation`, each sending just the field it changes.
 * `pinConversation` with `{conversationID: 'c1', isPinned: true}` sends `'c1'` and the JSON of
 * `{isPinned: true}`.
 */
const asConversationChange = (change: (input: Fields) => Fields): NativeMethod => ({
  ...fields((input) => [input.conversationID, toJson(change(input))]),
  method: 'setConversation',
});

/**
 * Gives the element itself, not a copy: the `finish` steps write into it and then return the
 * surrounding `data`. Null when the answer has no such record, in which case they leave the answer
 * as it came.
 */
const elementOf = (data: unknown, name: string): Fields | null => {
  const element = fieldsOf(data)[name];
  return isRecord(element) ? element : null;
};

const ALL_GROUP_APPLICATIONS = { groupIDs: [], handleResults: [], offset: 0, count: 0 };

/**
 * The key type makes the compiler demand a row for every operation of `SdkOperations`, so a new
 * operation cannot be forgotten here.
 */
export const NATIVE_SDK_METHODS: Record<keyof SdkOperations, NativeMethod> = {
  initSDK: asGiven,
  login: fields(({ userID, token }) => [userID, token]),
  logout: nothing,
  getLoginStatus: nothing,
  setAppBackgroundStatus: { args: (isBackground: unknown) => [Boolean(isBackground)] },
  networkStatusChanged: nothing,
  updateFcmToken: {
    // Accepts a record with token and expiry time or the bare token, which is sent with the time
    // 0.
    args: (input: unknown) =>
      isRecord(input) ? [toText(input.fcmToken), numberOf(input.expireTime)] : [toText(input), 0],
  },
  getSelfUserInfo: nothing,
  getUsersInfo: asJson,
  subscribeUsersStatus: asJson,
  unsubscribeUsersStatus: asJson,
  uploadLogs: {
    ...fields(({ line, ex }) => [numberOf(line), toText(ex)]),
    // The key is the operation ID that the call itself carries, since `nativeInvoke` passes the
    // same one to both.
    progressKey: (_, operationID) => operationID,
  },

  getAllConversationList: nothing,
  getConversationListSplit: fields(({ offset, count }) => [offset, count]),
  getOneConversation: fields(({ sessionType, sourceID }) => [sessionType, sourceID]),
  getMultipleConversation: asJson,
  markConversationMessageAsRead: asGiven,
  setConversationDraft: fields(({ conversationID, draftText }) => [conversationID, draftText]),
  changeInputStates: fields(({ conversationID, focus }) => [conversationID, Boolean(focus)]),
  setConversation: fields((input) => [input.conversationID, toJson(input)]),
  pinConversation: asConversationChange(({ isPinned }) => ({ isPinned })),
  setConversationRecvMessageOpt: asConversationChange(({ opt }) => ({ recvMsgOpt: opt })),
  resetConversationGroupAtType: {
    method: 'setConversation',
    // The input is the bare conversation ID, not a record, so `asConversationChange`, which reads
    // fields, does not fit.
    args: (conversationID: unknown) => [conversationID, toJson({ groupAtType: 0 })],
  },
  hideConversation: asGiven,
  clearConversationAndDeleteAllMsg: asGiven,
  deleteConversationAndDeleteAllMsg: asGiven,

  getAdvancedHistoryMessageList: asJson,
  getAdvancedHistoryMessageListReverse: asJson,
  findMessageList: asJson,
  getUnsentMessages: nothing,
  searchLocalMessages: asJson,
  deleteMessage: fields(({ conversationID, clientMsgID }) => [conversationID, clientMsgID]),
  createTextMessage: asGiven,
  createTextAtMessage: fields(({ text, atUserIDList, atUsersInfo, message }) => [
    text,
    toJson(atUserIDList),
    toJson(atUsersInfo),
    message ? toJson(message) : '',
  ]),
  createCustomMessage: fields(({ data, extension, description }) => [data, extension, description]),
  createCardMessage: asJson,
  createQuoteMessage: fields(({ text, message }) => [text, toJsonText(message)]),
  createForwardMessage: asJson,
  createMergerMessage: fields(({ messageList, title, summaryList }) => [
    toJson(messageList),
    title,
    toJson(summaryList),
  ]),
  insertSingleMessageToLocalStorage: fields(({ message, recvID, sendID }) => [
    toJson(message),
    toText(recvID),
    toText(sendID),
  ]),
  insertGroupMessageToLocalStorage: fields(({ message, groupID, sendID }) => [
    toJson(message),
    toText(groupID),
    toText(sendID),
  ]),
  sendMessage: {
    ...fields(({ message, recvID, groupID, offlinePushInfo, isOnlineOnly }) => [
      toJson(message),
      recvID || '',
      groupID || '',
      toJson(offlinePushInfo ?? DEFAULT_OFFLINE_PUSH_INFO),
      Boolean(isOnlineOnly),
    ]),
    // Progress is reported under the message's own ID, the value that `OnProgress` events carry as
    // `clientMsgID`.
    progressKey: ({ message }) => toText(fieldsOf(message).clientMsgID),
  },
  createImageMessageByFile: {
    ...fields(({ path }) => [path]),
    method: 'createImageMessageFromFullPath',
    // `path` does not exist in the caller's input. It is added here for `args`, which runs
    // afterwards and reads nothing else.
    prepare: async (input, stage) => {
      const file = requireBlob(input.file, 'createImageMessageByFile.file');
      // The declared picture type is handed on for choosing the extension; without a
      // `sourcePicture` record it is empty.
      const type = isRecord(input.sourcePicture) ? toText(input.sourcePicture.type) : '';
      return { ...input, path: await stage(file, fileNameWithExtension(file, 'image', type)) };
    },
    // Completes the picture element in place with what the caller already knew about the picture.
    finish: (data, input) => {
      const element = elementOf(data, 'pictureElem');
      if (!element) return data;
      for (const size of ['sourcePicture', 'bigPicture', 'snapshotPicture']) {
        // A size that the caller did not describe borrows the description of the source picture.
        // With `sourcePicture` alone in the input, all three sizes are completed from it.
        element[size] = mergeNonEmpty(element[size], input[size] ?? input.sourcePicture);
      }
      return data;
    },
  },
  createVideoMessageByFile: {
    ...fields(({ path, videoType, duration, coverPath }) => [path, toText(videoType), numberOf(duration), coverPath]),
    method: 'createVideoMessageFromFullPath',
    // Both files are checked before either is copied, so a missing cover is noticed before a large
    // video has crossed the bridge. The copies are made one after the other, video first.
    prepare: async (input, stage) => {
      const video = requireBlob(input.videoFile, 'createVideoMessageByFile.videoFile');
      const cover = requireBlob(input.snapshotFile, 'createVideoMessageByFile.snapshotFile');
      const path = await stage(video, fileNameWithExtension(video, 'video', toText(input.videoType)));
      const coverPath = await stage(cover, fileNameWithExtension(cover, 'cover', toText(input.snapShotType)));
      return { ...input, path, coverPath };
    },
    finish: (data, { snapShotType, snapshotFile, videoUrl, snapshotUrl, snapshotWidth, snapshotHeight }) => {
      // The caller's type goes first, then the type of the cover file, then an empty text. The
      // input spells the field `snapShotType`, the element `snapshotType`; this line is where the
      // two meet.
      const snapshotType = snapShotType || (isBlobLike(snapshotFile) ? snapshotFile.type : '');
      const element = elementOf(data, 'videoElem');
      // Nothing is added when the answer lacks a `videoElem`; the same holds for the sound and
      // file rows below.
      if (element) {
        fillEmptyFields(element, { snapshotType, videoUrl, snapshotUrl, snapshotWidth, snapshotHeight });
      }
      return data;
    },
  },
  createSoundMessageByFile: {
    ...fields(({ path, duration }) => [path, numberOf(duration)]),
    method: 'createSoundMessageFromFullPath',
    prepare: async (input, stage) => {
      const file = requireBlob(input.file, 'createSoundMessageByFile.file');
      // The sound type only influences the name of the copy here; `args` sends just path and
      // duration, and `finish` brings the type into the element.
      return { ...input, path: await stage(file, soundFileName(file, toText(input.soundType))) };
    },
    finish: (data, { soundType, dataSize, sourceUrl }) => {
      const element = elementOf(data, 'soundElem');
      // Type, size and address come from the caller's input, because the call to the core carries
      // none of them.
      if (element) fillEmptyFields(element, { soundType, dataSize, sourceUrl });
      return data;
    },
  },
  createFileMessageByFile: {
    ...fields(({ path, fileName }) => [path, toText(fileName)]),
    method: 'createFileMessageFromFullPath',
    prepare: async (input, stage) => {
      const file = requireBlob(input.file, 'createFileMessageByFile.file');
      // A name given by the caller goes before the file's own, while the type is that of the file.
      // With `fileName` `'report.pdf'` and a file called `'blob'`, the copy is named after
      // `'report.pdf'`.
      const named = { name: toText(input.fileName) || file.name, type: file.type };
      return { ...input, path: await stage(file, fileNameWithExtension(named, 'file')) };
    },
    // `fileName` is absent here because it already went to the core as an argument.
    finish: (data, { fileType, sourceUrl, fileSize }) => {
      const element = elementOf(data, 'fileElem');
      if (element) fillEmptyFields(element, { fileType, sourceUrl, fileSize });
      return data;
    },
  },
  createImageMessageFromFullPath: asGiven,
  createVideoMessageFromFullPath: fields(({ videoPath, videoType, duration, snapshotPath }) => [
    videoPath,
    toText(videoType),
    numberOf(duration),
    snapshotPath,
  ]),
  createSoundMessageFromFullPath: fields(({ soundPath, duration }) => [soundPath, numberOf(duration)]),
  createFileMessageFromFullPath: fields(({ filePath, fileName }) => [filePath, toText(fileName)]),
  uploadFile: {
    ...fields(({ filepath, name, contentType, cause, uuid }) => [
      toJson({ filepath, name, contentType, cause: cause || '', uuid }),
    ]),
    // A file in the input wins over a `filepath` given beside it, which the staged path replaces.
    // With only a `filepath` nothing is copied. With neither, the error makes `nativeInvoke`
    // answer with `BRIDGE_FAILED` before the core is called.
    prepare: async (input, stage) => {
      const { file, name, contentType, filepath } = input;
      if (isBlobLike(file)) {
        // Name and type are the ones declared in the input, not those of the file, since a plain
        // Blob has no name.
        const named = { name: toText(name), type: toText(contentType) };
        return { ...input, filepath: await stage(file, fileNameWithExtension(named, 'upload')) };
      }
      if (filepath) return input;
      throw new Error('native bridge: uploadFile needs a File/Blob or filepath');
    },
    // The caller's `uuid` is also sent in the arguments, so progress and upload go by the same
    // key.
    progressKey: ({ uuid }) => toText(uuid),
  },

  getSpecifiedFriendsInfo: fields(({ friendUserIDList, filterBlack }) => [
    toJson(friendUserIDList),
    Boolean(filterBlack),
  ]),
  getFriendListPage: fields(({ offset, count, filterBlack }) => [offset, count, Boolean(filterBlack)]),
  getBlackList: { ...nothing, finish: normalizeBlockUsers },
  addFriend: asJson,
  deleteFriend: asGiven,
  updateFriends: asJson,
  searchFriends: asJson,
  addBlack: fields(({ toUserID, ex }) => [toUserID, toText(ex)]),
  removeBlack: asGiven,
  acceptFriendApplication: asJson,
  refuseFriendApplication: asJson,
  getFriendApplicationListAsRecipient: jsonOr({ handleResults: [], offset: 0, count: 0 }),
  getFriendApplicationListAsApplicant: jsonOr({ offset: 0, count: 0 }),

  getSpecifiedGroupsInfo: asJson,
  getJoinedGroupListPage: fields(({ offset, count }) => [offset, count]),
  getSpecifiedGroupMembersInfo: fields(({ groupID, userIDList }) => [groupID, toJson(userIDList)]),
  getGroupMemberList: fields(({ groupID, filter, offset, count }) => [groupID, filter, offset, count]),
  getUsersInGroup: fields(({ groupID, userIDList }) => [groupID, toJson(userIDList)]),
  createGroup: asJson,
  joinGroup: fields(({ groupID, reqMsg, joinSource, ex }) => [groupID, toText(reqMsg), joinSource, toText(ex)]),
  inviteUserToGroup: fields(({ groupID, reason, userIDList }) => [groupID, toText(reason), toJson(userIDList)]),
  kickGroupMember: fields(({ groupID, reason, userIDList }) => [groupID, toText(reason), toJson(userIDList)]),
  changeGroupMemberMute: fields(({ groupID, userID, mutedSeconds }) => [groupID, userID, mutedSeconds]),
  changeGroupMute: fields(({ groupID, isMute }) => [groupID, Boolean(isMute)]),
  transferGroupOwner: fields(({ groupID, newOwnerUserID }) => [groupID, newOwnerUserID]),
  dismissGroup: asGiven,
  quitGroup: asGiven,
  setGroupInfo: asJson,
  setGroupMemberInfo: asJson,
  searchGroups: asJson,
  searchGroupMembers: asJson,
  acceptGroupApplication: fields(({ groupID, fromUserID, handleMsg }) => [groupID, fromUserID, toText(handleMsg)]),
  refuseGroupApplication: fields(({ groupID, fromUserID, handleMsg }) => [groupID, fromUserID, toText(handleMsg)]),
  getGroupApplicationListAsRecipient: jsonOr(ALL_GROUP_APPLICATIONS),
  getGroupApplicationListAsApplicant: jsonOr(ALL_GROUP_APPLICATIONS),
};

/** A recording without an extension of its own gets its sound type. */
function soundFileName(file: File, soundType: string): string {
  // An unchanged name shows that the file already had a usable extension, so `memo.m4a` stays as
  // it is if the helper returns it untouched.
  const name = fileNameWithExtension(file, 'voice');
  // If the helper had to alter `memo` and the sound type is `mp3`, its guess is discarded for
  // `memo.mp3`. A file without a name becomes `voice.mp3`. Without a sound type the helper's name
  // stands.
  return !soundType || name === file.name ? name : `${file.name || 'voice'}.${soundType}`;
}
