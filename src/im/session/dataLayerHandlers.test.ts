// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest';
import { createStore } from 'zustand';
import type { ImGroup, ImGroupMember, ImMessage } from '@/im/types';
import { newHistory } from '@/messages/historyState';
import { hearMessages } from '@/messages/useMessageStore';
import { useConnectionStore } from '@/store/useConnectionStore';
import { useContactStore } from '@/store/useContactStore';
import { useMembershipStore } from '@/store/useMembershipStore';
import { useUserStore } from '@/store/useUserStore';
import { dataLayerHandlers } from './dataLayerHandlers';

vi.mock('@/im/imsdk', () => ({ IMSDK: {}, isNativeImRuntime: false, sdkRuntime: 'worker' }));
// Received messages would otherwise reach the real sound player.
vi.mock('@/notifications/messageSound', () => ({ messageSoundPlayer: { play: vi.fn() } }));

const CHAT = 'si_ann_me';
/**
 * The receiver follows from the sender, so each message belongs to the same chat between ann and
 * me.
 */
const message = (clientMsgID: string, seq: number, sendID: string) =>
  ({
    clientMsgID,
    seq,
    sendID,
    recvID: sendID === 'me' ? 'ann' : 'me',
    groupID: '',
    sessionType: 1,
    contentType: 101,
    status: 2,
    textElem: { content: clientMsgID },
  }) as ImMessage;
/**
 * One history serves the whole file and is registered once. Tests refill it through setState,
 * because a new store would not be the one that hears the messages.
 */
const history = createStore(() => newHistory(CHAT));
hearMessages(history);
const listed = () => history.getState().messageList;
const member = (userID: string) => ({ groupID: 'g1', userID }) as ImGroupMember;

beforeEach(() => {
  useUserStore.setState({ selfInfo: { userID: 'me', nickname: '', faceURL: '' } });
  useConnectionStore.getState().reset();
  // Leaves the connection in the state after a sync, so that new messages count as live until a
  // test starts another sync.
  useConnectionStore.getState().onSyncFinish();
  // Sent by me, since a read receipt concerns the messages that one has sent oneself.
  history.setState(newHistory(CHAT, [message('own', 1, 'me')]));
  useMembershipStore.setState({ memberships: {}, isListed: false });
  useContactStore.setState({ groupList: [{ groupID: 'g1' } as ImGroup] });
});

test('a new message joins the open chat, but for one that the end of a running sync brings', () => {
  dataLayerHandlers.OnRecvNewMessages([message('live', 2, 'ann')]);
  // From here a sync is running. The message that arrives now must not be added to the open
  // history, which still ends with the live one.
  useConnectionStore.getState().onSyncStart(false);
  dataLayerHandlers.OnRecvNewMessages([message('synced', 3, 'ann')]);
  expect(listed().map(({ clientMsgID }) => clientMsgID)).toEqual(['own', 'live']);
});

test('a read receipt, alone or among others, marks the message as read at its time', () => {
  // The first receipt names a message that the chat does not hold and has no time. It must neither
  // fail nor keep the second from being applied, whose time of 77 ends up in the message.
  dataLayerHandlers.OnRecvC2CReadReceipt([{ msgIDList: ['unknown'] }, { msgIDList: ['own'], readTime: 77 }]);
  expect(listed()[0]).toMatchObject({ isRead: true, attachedInfoElem: { hasReadTime: 77 } });
});

test('only the own removal closes the chat of a group', () => {
  // Somebody else leaves the group, so the own membership gets no entry.
  dataLayerHandlers.OnGroupMemberDeleted(member('ann'));
  expect(useMembershipStore.getState().memberships).toEqual({});
  dataLayerHandlers.OnGroupMemberDeleted(member('me'));
  expect(useMembershipStore.getState().memberships).toEqual({ g1: 'left' });
  // The group is already marked as left. The dismissal replaces that mark, and by then the group
  // must be gone from the contacts as well.
  dataLayerHandlers.OnGroupDismissed({ groupID: 'g1' } as ImGroup);
  expect(useMembershipStore.getState().memberships).toEqual({ g1: 'dismissed' });
  expect(useContactStore.getState().groupList).toEqual([]);
});
