/*
 * Runs the operations on friends, blocks and requests against a fake IM core, with the real
 * contact and conversation stores underneath. Before each test the contact store is set back to
 * one friend and one open request, both from ann. A test then starts an operation and looks at the
 * calls the core got, the error handed back or the list left in the store. Where two operations on
 * the same person are started without waiting, it checks how they are joined or queued.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { ImBlockedUser, ImConversation, ImFriend, ImFriendApplication } from '@/im/types';
import { useContactStore } from '@/store/useContactStore';
import { useConversationStore } from '@/store/useConversationStore';
import {
  approveFriendApplication,
  blockUser,
  declineFriendApplication,
  setFriendRemark,
  unfriendUser,
} from './relationOps';

/**
 * Vitest moves the vi.mock calls above the imports, so what their factories use has to be hoisted
 * with them.
 */
const core = vi.hoisted(() => ({
  addBlack: vi.fn(async () => {}),
  deleteFriend: vi.fn(async () => {}),
  updateFriends: vi.fn(async () => {}),
  acceptFriendApplication: vi.fn(async () => {}),
  refuseFriendApplication: vi.fn(async () => {}),
  getBlackList: vi.fn(async () => ({ data: [] as Partial<ImBlockedUser>[] })),
  getFriendApplicationListAsRecipient: vi.fn(async () => ({ data: [] as Partial<ImFriendApplication>[] })),
  getFriendApplicationListAsApplicant: vi.fn(async () => ({ data: [] })),
}));
vi.mock('@/im/imsdk', () => ({ IMSDK: core }));
// Deleting a chat fails throughout, which drives unfriendUser into the catch of its chat step.
vi.mock('@/conversations/conversationActions', () => ({
  deleteConversation: async () => {
    throw new Error('the chat is stuck');
  },
}));

const ann = { userID: 'ann', nickname: 'Ann', remark: '' } as ImFriend;
const request = { fromUserID: 'ann', toUserID: 'me', handleResult: 0 } as ImFriendApplication;
const contacts = () => useContactStore.getState();

beforeEach(() => {
  // Clears the recorded calls, so that counts such as toHaveBeenCalledTimes(1) start from zero.
  vi.clearAllMocks();
  useContactStore.setState({ friendList: [ann], recvFriendApplicationList: [request] });
});

test('a second tap on "Block" shares the first one, and the friend leaves the list', async () => {
  core.getBlackList.mockResolvedValue({ data: [{ userID: 'ann' }] });
  // Both calls are made before either is awaited: the second meets the first one still running for
  // the same user and action.
  await Promise.all([blockUser('ann'), blockUser('ann')]);
  expect(core.addBlack).toHaveBeenCalledTimes(1);
  expect(contacts().friendList).toEqual([]);
});

test('a refused block changes nothing', async () => {
  // addBlack is the first step of a block, so its error leaves before the friend is dropped.
  core.addBlack.mockRejectedValueOnce({ errCode: 500 });
  await expect(blockUser('ann')).rejects.toEqual({ errCode: 500 });
  expect(contacts().friendList).toEqual([ann]);
});

test('a friend is removed even when the chat cannot be deleted', async () => {
  // The empty groupID matters: only a conversation without a group counts as the chat with ann.
  useConversationStore.setState({ conversationList: [{ userID: 'ann', groupID: '' } as ImConversation] });
  await unfriendUser('ann');
  expect(contacts().friendList).toEqual([]);
});

test('a blank remark takes the remark away', async () => {
  await setFriendRemark('ann', '  ');
  expect(core.updateFriends).toHaveBeenCalledWith({ friendUserIDs: ['ann'], remark: '' });
});

test('whoever rejects a request that is still being accepted hears that it was accepted', async () => {
  core.refuseFriendApplication.mockRejectedValueOnce({ errCode: 1305 });
  // Not awaited on purpose, as the refusal must be asked for while the acceptance is under way.
  const accepting = approveFriendApplication(request);
  await expect(declineFriendApplication(request)).rejects.toEqual({ errCode: 1305 });
  await accepting;
});

test('an answer shows in the list at once', async () => {
  await declineFriendApplication(request);
  expect(contacts().recvFriendApplicationList).toEqual([{ ...request, handleResult: -1 }]);
});

test('a request that was answered on another device shows that answer', async () => {
  core.acceptFriendApplication.mockRejectedValueOnce({ errCode: 1305 });
  core.getFriendApplicationListAsRecipient.mockResolvedValue({ data: [{ ...request, handleResult: -1 }] });
  await expect(approveFriendApplication(request)).rejects.toEqual({ errCode: 1305 });
  // The reload runs in the background after the error has been thrown, so the list has to be
  // waited for.
  await vi.waitFor(() => expect(contacts().recvFriendApplicationList[0]?.handleResult).toBe(-1));
});
