/*
 * Checks and runs what a caller asks for: a table gives each request name a schema for its
 * argument and a function that carries it out. A request is parsed first, then refused if its
 * parsed value is too large, and only then run within a transaction, so the functions work on
 * parsed values alone. Who acts is taken from the caller, not from the argument. A name from
 * outside has to pass isRequestName beforehand, because runRequest looks it up without testing it.
 */
import { answerOnce } from '@platform/server/answers';
import { isDrawable } from '@platform/server/drawable';
import { groupNameField, groupNicknameField } from '@platform/server/names';
import type { ImRequests, OutgoingMessage, RequestAnswer, RequestName } from '@platform/wire';
import { z } from 'zod';
import { isLongerThan } from '@/format/graphemes';
import type { Caller } from './caller';
import { CODE } from './codes';
import { clearConversation, markRead, setConversation, tellTyping } from './conversationActions';
import { addBlack, addFriend, answerFriendRequest, deleteFriend, removeBlack, updateFriends } from './friendActions';
import {
  createGroup,
  dismissGroup,
  inviteToGroup,
  kickMembers,
  membersFor,
  muteGroup,
  muteMember,
  quitGroup,
  setGroupInfo,
  setOwnNickname,
  transferGroup,
} from './groupActions';
import { answerGroupRequest, joinGroup } from './groupRequests';
import { groupRecord, groupRow, memberRow, outsidersRecord } from './groups';
import type { Im } from './im';
import { ImError } from './imError';
import { history } from './messages';
import type { Presence } from './presence';
import { sendMessage } from './sending';
import { sync } from './sync';
import { publicUser, requireUser } from './users';

/**
 * The caller may have no device; operations that concern a connection have to cope with that.
 */
interface Context {
  im: Im;
  presence: Presence;
  caller: Caller;
}

/**
 * M ties the two together: the schema must yield what `run` takes, and the answer must fit the
 * same request name.
 */
interface Operation<M extends RequestName> {
  argument: z.ZodType<ImRequests[M]['p']>;
  run(argument: ImRequests[M]['p'], context: Context): RequestAnswer<M>;
}

/** For an argument of which parts may be missing: what its schema does not name is dropped, and answered as if done. */
type Body<M extends RequestName> = Record<keyof ImRequests[M]['p'], z.ZodType>;

/** in graphemes */
const ANNOUNCEMENT_MAX = 300;

/**
 * Refuses the empty string, so among the IDs only the two receivers of sendMessage, which are
 * plain strings, can arrive empty.
 */
const id = z.string().min(1).max(64);
const ids = z.array(id).max(10_000);
/** Pages of the version before name only the conversation. */
const clearedHistory = z.union([
  z.object({ conversationID: id, seq: z.int().nonnegative() }),
  id.transform((conversationID) => ({ conversationID, seq: Number.MAX_SAFE_INTEGER })),
]);
/** a hundred years: the moment at which somebody may speak again stays one that a device can read */
const MUTE_MAX_SECONDS = 3_153_600_000;
/** IDs in one look-up */
export const LOOK_UP_MAX = 200;
const lookUp = z.array(id).max(LOOK_UP_MAX);
/**
 * A missing note becomes an empty string; null is refused, since a default stands in only for
 * undefined.
 */
const note = z.string().max(10_000).default('');
/**
 * Only the length is tested here, not whether the text parses.
 */
const json = z.string().max(100_000);
/**
 * Whole numbers up to 2^53 - 1, beyond which JavaScript no longer tells neighbouring integers
 * apart.
 */
const count = z.number().int().min(0).max(Number.MAX_SAFE_INTEGER);
/**
 * Both limits hold. One grapheme can consist of many code units, as some emoji do, so 300
 * graphemes alone would not bound the size of the text.
 */
const announcement = json.refine((text) => !isLongerThan(text, ANNOUNCEMENT_MAX));
/**
 * A number, not a boolean: true and false are refused.
 */
const flag = z.number().int().min(0).max(1);
const atType = z.union([z.literal(0), z.literal(1), z.literal(2), z.literal(3), z.literal(4)]);

/**
 * Loose, so fields not named here are kept and passed on, where z.object would drop them.
 * createTime ends at 8.64e15 ms, the last moment a JavaScript Date can hold.
 */
const outgoing: z.ZodType<OutgoingMessage> = z.looseObject({
  // Devices keep a message under it, without the signs that no database takes: then two would be one.
  clientMsgID: id.regex(/^[ -~]+$/),
  contentType: z.number().int(),
  createTime: count.max(8.64e15).optional(),
  ex: json.optional(),
});

const choice = z.object({ groupID: id, reason: note, userIDList: ids });
const groupAnswer = z.object({ groupID: id, fromUserID: id, handleMsg: note });
const friendAnswer = z.object({ toUserID: id, handleMsg: note });

/**
 * The mapped type demands an entry for every RequestName: a name added to the wire types does not
 * compile until it has a schema and a function here.
 */
const OPERATIONS: { [M in RequestName]: Operation<M> } = {
  getUsersInfo: {
    argument: lookUp,
    // One ID that requireUser refuses fails the whole look-up, whereas getSpecifiedGroupsInfo
    // leaves unknown groups out.
    run: (userIDs, { im }) => userIDs.map((userID) => publicUser(requireUser(im, userID))),
  },
  setAppBackgroundStatus: {
    argument: z.boolean(),
    // Either value has the same effect: the session is marked as seen. Without a device there is
    // no session to mark.
    run: (_, { im, caller }) => {
      if (caller.device) im.host.seen(caller.device.sessionID);
    },
  },
  subscribeUsersStatus: {
    argument: ids,
    // Events go to a device, so a caller without one follows nobody and gets an empty list.
    run: (userIDs, { presence, caller }) => (caller.device ? presence.follow(caller.device, userIDs) : []),
  },
  unsubscribeUsersStatus: {
    argument: ids,
    run: (userIDs, { caller }) => {
      for (const userID of userIDs) caller.device?.follows.delete(userID);
    },
  },

  sync: {
    argument: z.object({
      part: z.enum([
        'friends',
        'blacks',
        'friendRequests',
        'groups',
        'groupRequests',
        'adminRequests',
        'conversations',
        'changes',
        'reads',
        'signals',
      ]),
      since: count,
      offset: count,
    }),
    run: (query, { im, caller }) => sync(im, caller.userID, query),
  },
  history: {
    argument: z
      .object({ conversationID: id, count: count.min(1) })
      .and(z.union([z.object({ before: count }), z.object({ after: count })])),
    // One of `before` and `after` is required. If both are sent, the first branch of the union
    // matches and drops `after`, so `before` wins.
    run: (query, { im, caller }) => history(im, caller.userID, query),
  },
  sendMessage: {
    argument: z.object({
      recvID: z.string().max(64).default(''),
      groupID: z.string().max(64).default(''),
      message: outgoing,
      // a message that only the open chat showed would leave no trace of what was said
      isOnlineOnly: z.literal(false).optional(),
    }),
    // The schema accepts both receivers empty or both filled; that there is exactly one is not
    // tested at this point.
    run: (message, { im, caller }) => sendMessage(im, caller, message),
  },
  markConversationMessageAsRead: {
    argument: z.object({ conversationID: id, seq: count }),
    run: (position, { im, caller }) => markRead(im, caller.userID, position),
  },
  changeInputStates: {
    argument: z.object({ conversationID: id, focus: z.boolean() }),
    run: (state, { im, caller }) => tellTyping(im, caller, state),
  },
  setConversation: {
    argument: z.object({
      conversationID: id,
      ex: json.optional(),
      isPinned: z.boolean().optional(),
      recvMsgOpt: z.union([z.literal(0), z.literal(1), z.literal(2)]).optional(),
      groupAtType: atType.optional(),
    } satisfies Body<'setConversation'>),
    run: (changes, { im, caller }) => setConversation(im, caller.userID, changes),
  },
  clearConversationAndDeleteAllMsg: {
    argument: clearedHistory,
    // Both forms of the argument look alike by now: a bare 'abc' has become conversationID 'abc'
    // with seq 9007199254740991. The last argument is all that tells clearing from deleting here.
    run: (history, { im, caller }) => clearConversation(im, caller.userID, history, true),
  },
  deleteConversationAndDeleteAllMsg: {
    argument: clearedHistory,
    run: (history, { im, caller }) => clearConversation(im, caller.userID, history, false),
  },

  addFriend: {
    argument: z.object({ toUserID: id, reqMsg: note }),
    run: (request, { im, caller }) => addFriend(im, caller.userID, request),
  },
  acceptFriendApplication: {
    argument: friendAnswer,
    // Accepting and refusing share one function and one schema; the final boolean decides.
    run: (answer, { im, caller }) => answerFriendRequest(im, caller.userID, answer, true),
  },
  refuseFriendApplication: {
    argument: friendAnswer,
    run: (answer, { im, caller }) => answerFriendRequest(im, caller.userID, answer, false),
  },
  deleteFriend: { argument: id, run: (friendID, { im, caller }) => deleteFriend(im, caller.userID, friendID) },
  updateFriends: {
    argument: z.object({ friendUserIDs: ids, remark: z.string().max(1000) }),
    run: (changes, { im, caller }) => updateFriends(im, caller.userID, changes),
  },
  addBlack: {
    argument: z.object({ toUserID: id, ex: json.optional() }),
    run: (block, { im, caller }) => addBlack(im, caller.userID, block),
  },
  removeBlack: { argument: id, run: (userID, { im, caller }) => removeBlack(im, caller.userID, userID) },

  getSpecifiedGroupsInfo: {
    argument: lookUp,
    run(groupIDs, { im, caller }) {
      // An unknown group turns into an empty array, which flatMap removes, so the answer can be
      // shorter than the question but keeps its order.
      const groups = groupIDs.flatMap((groupID) => groupRow(im, groupID) ?? []);
      // Five IDs of which three exist note two unknown ones for this caller. It has to be counted
      // here, because a look-up that leaves groups out raises no refusal that could be noted
      // instead.
      im.budgets.noteUnknown(caller.userID, groupIDs.length - groups.length);
      // Membership is looked up for each group, so one answer can mix full records with those for
      // outsiders.
      return groups.map((group) =>
        memberRow(im, group.groupID, caller.userID) ? groupRecord(group) : outsidersRecord(im, group, caller.userID),
      );
    },
  },
  members: {
    argument: z.object({ groupID: id }),
    run: ({ groupID }, { im, caller }) => membersFor(im, caller.userID, groupID),
  },
  createGroup: {
    argument: z.object({
      groupInfo: z.object({
        groupName: groupNameField,
        faceURL: z.string().max(2000).optional(),
        groupType: z.number().optional(),
        applyMemberFriend: flag.optional(),
      }),
      memberUserIDs: ids,
    }),
    run: (group, { im, caller }) => createGroup(im, caller.userID, group),
  },
  joinGroup: {
    argument: z.object({ groupID: id, reqMsg: note, joinSource: z.number().int(), ex: json.optional() }),
    run: (request, { im, caller }) => joinGroup(im, caller.userID, request),
  },
  inviteUserToGroup: { argument: choice, run: (users, { im, caller }) => inviteToGroup(im, caller.userID, users) },
  kickGroupMember: { argument: choice, run: (users, { im, caller }) => kickMembers(im, caller.userID, users) },
  quitGroup: { argument: id, run: (groupID, { im, caller }) => quitGroup(im, caller.userID, groupID) },
  dismissGroup: { argument: id, run: (groupID, { im, caller }) => dismissGroup(im, caller.userID, groupID) },
  transferGroupOwner: {
    argument: z.object({ groupID: id, newOwnerUserID: id }),
    run: (transfer, { im, caller }) => transferGroup(im, caller.userID, transfer),
  },
  setGroupInfo: {
    argument: z.object({
      groupID: id,
      groupName: groupNameField.optional(),
      faceURL: z.string().max(2000).optional(),
      notification: announcement.optional(),
      introduction: json.optional(),
      needVerification: flag.optional(),
      lookMemberInfo: flag.optional(),
      applyMemberFriend: flag.optional(),
    } satisfies Body<'setGroupInfo'>),
    run: (changes, { im, caller }) => setGroupInfo(im, caller.userID, changes),
  },
  changeGroupMute: {
    argument: z.object({ groupID: id, isMute: z.boolean() }),
    run: (mute, { im, caller }) => muteGroup(im, caller.userID, mute),
  },
  changeGroupMemberMute: {
    argument: z.object({ groupID: id, userID: id, mutedSeconds: count.max(MUTE_MAX_SECONDS) }),
    run: (mute, { im, caller }) => muteMember(im, caller.userID, mute),
  },
  setGroupMemberInfo: {
    argument: z.object({ groupID: id, userID: id, nickname: groupNicknameField }),
    run: (name, { im, caller }) => setOwnNickname(im, caller.userID, name),
  },
  acceptGroupApplication: {
    argument: groupAnswer,
    run: (answer, { im, caller }) => answerGroupRequest(im, caller.userID, answer, true),
  },
  refuseGroupApplication: {
    argument: groupAnswer,
    run: (answer, { im, caller }) => answerGroupRequest(im, caller.userID, answer, false),
  },
};

/**
 * Own keys only: with `in`, inherited names such as 'toString' would pass and runRequest would
 * find no schema under them.
 */
export const isRequestName = (name: unknown): name is RequestName =>
  typeof name === 'string' && Object.hasOwn(OPERATIONS, name);

/** Runs one request as one transaction; its events leave with the commit, before the answer. */
export function runRequest<M extends RequestName>(
  context: Context,
  name: M,
  argument: unknown,
  once?: string,
): RequestAnswer<M> {
  const operation: Operation<M> = OPERATIONS[name];
  // From here on only parsed.data may be used: defaults are filled in, bare IDs are transformed
  // and unnamed fields are dropped, except in loose objects.
  const parsed = operation.argument.safeParse(argument);
  if (!parsed.success) throw new ImError(CODE.badArgument, `${name}: ${z.prettifyError(parsed.error)}`);
  // Tested after parsing, so a dropped field cannot cause a refusal, while the extra fields kept
  // in an outgoing message are tested too.
  if (!isDrawable(parsed.data)) throw new ImError(CODE.badArgument, `${name}: a text or number is too large`);
  const { im, caller } = context;
  const run = () => operation.run(parsed.data, context);
  // The request name is part of the key: the token 'a1' gives 'sendMessage a1' and 'addFriend a1',
  // two separate requests. An empty token counts as none, and the request then runs in a plain
  // transaction.
  return once ? answerOnce(im.db, caller.userID, `${name} ${once}`, run) : im.db.transact(run);
}
