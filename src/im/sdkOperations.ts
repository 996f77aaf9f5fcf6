/*
 * Describes, in types alone, the operations of the core with their arguments and results. An
 * operation takes one argument or none, then an optional operation ID, and promises an
 * `ImSdkResult`. The interfaces before `SdkOperations` give the larger arguments and results their
 * shape. Nothing here is checked at run time: `sdkMethodOf` looks an operation up by its name, so
 * names and field spellings have to match what the core knows.
 */
import type {
  AtUserInfo,
  CardElem,
  CustomElem,
  GroupInfoChange,
  ImBlockedUser,
  ImConversation,
  ImFriend,
  ImFriendApplication,
  ImGroup,
  ImGroupApplication,
  ImGroupMember,
  ImMessage,
  ImPicture,
  ImSdkResult,
  ImUser,
} from './types';

/** An operation with an argument; the operation ID is made up when absent. */
type Call<Argument, Data = unknown> = (argument: Argument, operationID?: string) => Promise<ImSdkResult<Data>>;
/** `knownSeq`: of the newest message that the person knew of; a core that does not ask for it deletes all. */
type ClearHistory = (conversationID: string, operationID?: string, knownSeq?: number) => Promise<ImSdkResult<unknown>>;
/** An operation without an argument. */
type Ask<Data = unknown> = (operationID?: string) => Promise<ImSdkResult<Data>>;

/**
 * Only the user and the token are required. The platform, addresses and log settings recur as
 * required fields in `SdkInit`, so a runtime that is not initialised apart can receive them here.
 */
export interface SdkLogin {
  userID: string;
  token: string;
  platformID?: number;
  apiAddr?: string;
  wsAddr?: string;
  logLevel?: number;
  isLogStandardOutput?: boolean;
}

/** Only the shells' runtimes are initialised apart from the login. */
interface SdkInit {
  platformID: number;
  apiAddr: string;
  wsAddr: string;
  /**
   * Unlike the addresses, the two paths have no counterpart in `SdkLogin`; they can be given
   * through `initSDK` only.
   */
  dataDir: string;
  logFilePath: string;
  logLevel: number;
  isLogStandardOutput: boolean;
  systemType: 'android' | 'electron';
}

export interface HistoryQuery {
  conversationID: string;
  /** '' = from the newest end */
  startClientMsgID: string;
  count: number;
  /**
   * The literal type admits no other value, and the field is not optional, so a query has to write
   * it out.
   */
  viewType: 0;
}

export interface HistoryPage {
  /** oldest first */
  messageList: ImMessage[];
  /**
   * Tells whether another page is worth asking for. With the list oldest first, paging towards
   * older messages goes on from the first message of the list, not from the last.
   */
  isEnd: boolean;
}

interface SearchMessagesQuery {
  /** '' = all conversations */
  conversationID: string;
  keywordList: string[];
  messageTypeList: number[];
  /** seconds */
  searchTimePosition: number;
  searchTimePeriod?: number;
  pageIndex: number;
  count: number;
}

/**
 * An absent `isLacking` is not the same as `false`: the core may simply not say, so a reader
 * cannot conclude from it that the search is complete.
 */
interface SearchMessagesResult {
  /** Older messages are still being fetched; not every core tells. */
  isLacking?: boolean;
  /**
   * Hits are grouped by conversation, and an item carries only these four fields of it; anything
   * else about the conversation has to be fetched separately.
   */
  searchResultItems: (Pick<ImConversation, 'conversationID' | 'conversationType' | 'showName' | 'faceURL'> & {
    messageList: ImMessage[];
  })[];
}

export interface OfflinePushInfo {
  title: string;
  desc: string;
  ex: string;
  iOSPushSound: string;
  iOSBadgeCount: boolean;
}

/**
 * Three picture descriptions go with a single `file`. Structured cloning can copy a `File`, so it
 * can be posted to a core in a worker, where a function in the argument would fail the call.
 */
export interface ImageMessageFile {
  sourcePicture: ImPicture;
  bigPicture: ImPicture;
  snapshotPicture: ImPicture;
  sourcePath: string;
  file: File;
}

/**
 * Two files travel together, each with its own UUID, size, URL and type. The pairs must not be
 * mixed: `videoSize` belongs to `videoFile`, `snapshotSize` to `snapshotFile`.
 */
export interface VideoMessageFile {
  videoPath: string;
  duration: number;
  videoType: string;
  snapshotPath: string;
  videoUUID: string;
  videoUrl: string;
  videoSize: number;
  snapshotUUID: string;
  snapshotSize: number;
  snapshotUrl: string;
  snapshotWidth: number;
  snapshotHeight: number;
  /**
   * Written with a capital S, unlike the other snapshot fields; the spelling is part of what the
   * core receives.
   */
  snapShotType: string;
  videoFile: File;
  snapshotFile: File;
}

export interface SoundMessageFile {
  uuid: string;
  soundPath: string;
  sourceUrl: string;
  /**
   * The same notion is called `fileSize` for files and `videoSize` for videos, so these shapes
   * cannot stand in for one another.
   */
  dataSize: number;
  duration: number;
  soundType: string;
  file: File;
}

export interface FileMessageFile {
  filePath: string;
  fileName: string;
  file: File;
  uuid: string;
  fileType: string;
  fileSize: number;
  sourceUrl: string;
}

/**
 * Both receiver fields are required by the type, so the one that is not in use still has to be
 * written out.
 */
export interface SendMessageArgument {
  /** '' to a group */
  recvID: string;
  /** '' to a person */
  groupID: string;
  message: ImMessage;
  isOnlineOnly?: boolean;
  offlinePushInfo?: OfflinePushInfo;
}

interface GroupUsers {
  groupID: string;
  userIDList: string[];
}

/**
 * One shape for adding and removing people; the direction lies only in the operation,
 * `inviteUserToGroup` or `kickGroupMember`.
 */
interface GroupUsersChange extends GroupUsers {
  reason: string;
}

/**
 * Mixed into the answers to friend and group applications. Acceptance or refusal lies in the
 * operation that is called, not in this text.
 */
interface ApplicationAnswer {
  handleMsg: string;
}

/** Every operation of the IM core that the app calls, in whatever runtime the core lives. */
export interface SdkOperations {
  initSDK: Call<SdkInit>;
  login: Call<SdkLogin>;
  /**
   * Without an argument the operation ID moves to the first place, as in `logout('op-1')`.
   */
  logout: Ask;
  getLoginStatus: Ask<number>;
  getSelfUserInfo: Ask<ImUser>;
  /**
   * The result promises four fields of a user only; code that needs more of `ImUser` must not
   * expect it from here.
   */
  getUsersInfo: Call<string[], Pick<ImUser, 'userID' | 'nickname' | 'faceURL' | 'ex'>[]>;
  setAppBackgroundStatus: Call<boolean>;
  networkStatusChanged: Ask;
  subscribeUsersStatus: Call<string[], { userID: string; status: number }[]>;
  unsubscribeUsersStatus: Call<string[]>;
  /** native runtime only */
  updateFcmToken: Call<{ fcmToken: string; expireTime: number }>;
  /** native runtime only */
  uploadLogs: Call<{ line: number; ex: string }>;

  getAllConversationList: Ask<ImConversation[]>;
  getConversationListSplit: Call<{ offset: number; count: number }, ImConversation[]>;
  getOneConversation: Call<{ sourceID: string; sessionType: number }, ImConversation>;
  getMultipleConversation: Call<string[], ImConversation[]>;
  markConversationMessageAsRead: Call<string>;
  setConversationDraft: Call<{ conversationID: string; draftText: string; draftTextTime?: number }>;
  changeInputStates: Call<{ conversationID: string; focus: boolean }>;
  /**
   * The ID is required and each setting optional, so a change can name just what it touches, such
   * as `{ conversationID, isPinned: true }`.
   */
  setConversation: Call<
    { conversationID: string } & Partial<Pick<ImConversation, 'ex' | 'isPinned' | 'recvMsgOpt' | 'groupAtType'>>
  >;
  pinConversation: Call<{ conversationID: string; isPinned: boolean }>;
  /**
   * Only 0 and 2 compile; a plain `number` has to be narrowed before it is passed.
   */
  setConversationRecvMessageOpt: Call<{ conversationID: string; opt: 0 | 2 }>;
  resetConversationGroupAtType: Call<string>;
  hideConversation: Call<string>;
  /**
   * `knownSeq` comes after the operation ID, so a caller that has no ID passes `undefined` in
   * between.
   */
  clearConversationAndDeleteAllMsg: ClearHistory;
  deleteConversationAndDeleteAllMsg: ClearHistory;

  getAdvancedHistoryMessageList: Call<HistoryQuery, HistoryPage>;
  getAdvancedHistoryMessageListReverse: Call<HistoryQuery, HistoryPage>;
  /**
   * Message IDs are asked for by conversation, and the result is grouped the same way.
   * `findResultItems` can be `null`, so test it before looping.
   */
  findMessageList: Call<
    { conversationID: string; clientMsgIDList: string[] }[],
    { findResultItems: { conversationID: string; messageList: ImMessage[] }[] | null }
  >;
  /** One's own of all chats that no server has; only our core knows them. */
  getUnsentMessages: Ask<ImMessage[]>;
  searchLocalMessages: Call<SearchMessagesQuery, SearchMessagesResult>;
  deleteMessage: Call<{ conversationID: string; clientMsgID: string }>;
  createTextMessage: Call<string, ImMessage>;
  createTextAtMessage: Call<
    { text: string; atUserIDList: string[]; atUsersInfo: AtUserInfo[]; message?: ImMessage },
    ImMessage
  >;
  /**
   * The quoted message goes in as a string here, whereas forwarding and merging take message
   * objects.
   */
  createQuoteMessage: Call<{ text: string; message: string }, ImMessage>;
  createCustomMessage: Call<CustomElem, ImMessage>;
  createCardMessage: Call<CardElem, ImMessage>;
  createForwardMessage: Call<ImMessage, ImMessage>;
  createMergerMessage: Call<{ messageList: ImMessage[]; title: string; summaryList: string[] }, ImMessage>;
  createImageMessageByFile: Call<ImageMessageFile, ImMessage>;
  createVideoMessageByFile: Call<VideoMessageFile, ImMessage>;
  createSoundMessageByFile: Call<SoundMessageFile, ImMessage>;
  createFileMessageByFile: Call<FileMessageFile, ImMessage>;
  /** The `FromFullPath` builders exist in the desktop and native shells only. */
  createImageMessageFromFullPath: Call<string, ImMessage>;
  createVideoMessageFromFullPath: Call<
    { videoPath: string; videoType: string; duration: number; snapshotPath: string },
    ImMessage
  >;
  createSoundMessageFromFullPath: Call<{ soundPath: string; duration: number }, ImMessage>;
  createFileMessageFromFullPath: Call<{ filePath: string; fileName: string }, ImMessage>;
  sendMessage: Call<SendMessageArgument, ImMessage>;
  /**
   * Unlike `SendMessageArgument`, this names the sender as well. The receiving side depends on the
   * operation: `recvID` here, `groupID` in the next one.
   */
  insertSingleMessageToLocalStorage: Call<{ message: ImMessage; recvID: string; sendID: string }, ImMessage>;
  insertGroupMessageToLocalStorage: Call<{ message: ImMessage; groupID: string; sendID: string }, ImMessage>;
  /**
   * The compiler accepts a call with neither `file` nor `filepath`; giving a source is left to the
   * caller.
   */
  uploadFile: Call<
    { name: string; contentType: string; uuid: string; cause: string; file?: Blob; filepath?: string },
    { url: string }
  >;

  getFriendListPage: Call<{ offset: number; count: number; filterBlack?: boolean }, ImFriend[]>;
  getSpecifiedFriendsInfo: Call<{ friendUserIDList: string[]; filterBlack?: boolean }, ImFriend[]>;
  searchFriends: Call<
    { keywordList: string[]; isSearchUserID: boolean; isSearchNickname: boolean; isSearchRemark: boolean },
    ImFriend[]
  >;
  addFriend: Call<{ toUserID: string; reqMsg: string }>;
  acceptFriendApplication: Call<{ toUserID: string } & ApplicationAnswer>;
  refuseFriendApplication: Call<{ toUserID: string } & ApplicationAnswer>;
  deleteFriend: Call<string>;
  /**
   * One `remark` stands for the whole list, so different remarks need separate calls. The list is
   * named `friendUserIDs` here, but `friendUserIDList` in `getSpecifiedFriendsInfo`.
   */
  updateFriends: Call<{ friendUserIDs: string[]; remark: string }>;
  getBlackList: Ask<ImBlockedUser[]>;
  addBlack: Call<{ toUserID: string; ex?: string }>;
  removeBlack: Call<string>;
  getFriendApplicationListAsRecipient: Ask<ImFriendApplication[]>;
  getFriendApplicationListAsApplicant: Ask<ImFriendApplication[]>;

  getJoinedGroupListPage: Call<{ offset: number; count: number }, ImGroup[]>;
  getSpecifiedGroupsInfo: Call<string[], ImGroup[]>;
  getSpecifiedGroupMembersInfo: Call<GroupUsers, ImGroupMember[]>;
  getGroupMemberList: Call<{ groupID: string; filter: number; offset: number; count: number }, ImGroupMember[]>;
  searchGroupMembers: Call<
    {
      groupID: string;
      keywordList: string[];
      isSearchUserID: boolean;
      isSearchMemberNickname: boolean;
      offset: number;
      count: number;
    },
    ImGroupMember[]
  >;
  /**
   * Takes the same argument as `getSpecifiedGroupMembersInfo` but answers with bare user IDs.
   */
  getUsersInGroup: Call<GroupUsers, string[]>;
  createGroup: Call<
    {
      /**
       * Name and type must be given; other group fields may come along but are not required.
       */
      groupInfo: Pick<ImGroup, 'groupName' | 'groupType'> & Partial<ImGroup>;
      memberUserIDs: string[];
      adminUserIDs?: string[];
    },
    ImGroup
  >;
  joinGroup: Call<{ groupID: string; reqMsg: string; joinSource: number; ex?: string }>;
  inviteUserToGroup: Call<GroupUsersChange>;
  kickGroupMember: Call<GroupUsersChange>;
  quitGroup: Call<string>;
  dismissGroup: Call<string>;
  transferGroupOwner: Call<{ groupID: string; newOwnerUserID: string }>;
  setGroupInfo: Call<GroupInfoChange>;
  changeGroupMute: Call<{ groupID: string; isMute: boolean }>;
  /**
   * The length is in seconds, so an hour is 3600.
   */
  changeGroupMemberMute: Call<{ groupID: string; userID: string; mutedSeconds: number }>;
  setGroupMemberInfo: Call<{ groupID: string; userID: string; nickname: string }>;
  searchGroups: Call<{ keywordList: string[]; isSearchGroupID: boolean; isSearchGroupName: boolean }, ImGroup[]>;
  acceptGroupApplication: Call<{ groupID: string; fromUserID: string } & ApplicationAnswer>;
  refuseGroupApplication: Call<{ groupID: string; fromUserID: string } & ApplicationAnswer>;
  getGroupApplicationListAsRecipient: Ask<ImGroupApplication[]>;
  getGroupApplicationListAsApplicant: Ask<ImGroupApplication[]>;
}
