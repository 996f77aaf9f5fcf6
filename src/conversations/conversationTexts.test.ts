import { beforeEach, expect, test, vi } from 'vitest';
import type { ImConversation, ImMessage } from '@/im/types';
import { chatKindOf } from '@/messages/chatKind';
import type { SummaryContext } from '@/messages/summaryDescriptor';
import { useUserStore } from '@/store/useUserStore';
import { composeModeOf } from './composeMode';
import { parseConversationID } from './conversationId';
import {
  conversationPreview,
  conversationPreviewText,
  conversationTag,
  resolveConversationTitle,
} from './conversationTexts';
import { flushAllDrafts, saveDraft } from './draftSaver';

vi.mock('@/im/imsdk', () => ({ IMSDK: {} }));
vi.mock('@/store/draftSync', () => ({
  setLocalDraft: async () => {},
  localDraftText: () => undefined,
}));

const SELF = '1';
const chat = (fields: Partial<ImConversation>) =>
  ({
    conversationID: 'c',
    conversationType: 1,
    userID: '2',
    groupID: '',
    showName: '',
    latestMsg: '',
    ...fields,
  }) as ImConversation;
const group = (fields: Partial<ImConversation>) => chat({ conversationType: 3, userID: '', groupID: '9', ...fields });

beforeEach(() => useUserStore.setState({ selfInfo: { userID: SELF, nickname: '', faceURL: '' } }));

const dismissed = JSON.stringify({
  contentType: 1511,
  notificationElem: { detail: '{"group":{"groupName":"Old friends"}}' },
});

test.each([
  ['with a friend', chat({ showName: ' Ann ' }), 'single', 'Ann'],
  ['with somebody without a name', chat({}), 'single', 'placeholder.unknownUser'],
  ['with a deleted account', chat({ showName: 'UserNotFound' }), 'single', 'chatGone.deletedAccountName'],
  ['with oneself', chat({ userID: SELF, showName: 'Me' }), 'saved', 'placeholder.savedMessages'],
  ['of notifications', chat({ conversationType: 4 }), 'official', 'placeholder.officialAccountName'],
  [
    'with the official account',
    chat({ userID: '10000', showName: 'x' }),
    'official',
    'placeholder.officialAccountName',
  ],
  ['in a group without a name', group({}), 'group', 'placeholder.groupChat'],
  ['in a dismissed group', group({ latestMsg: dismissed }), 'group', 'Old friends'],
])('the chat %s', (_, conversation, kind, title) => {
  expect(chatKindOf(conversation, SELF)).toBe(kind);
  expect(resolveConversationTitle(conversation, SELF)).toBe(title);
});

const context = (locale: string) =>
  ({ selfUserID: SELF, unknownUser: '', locale, nameOf: () => 'Ann', t: (key) => key }) as SummaryContext;
const text = { clientMsgID: 'm', contentType: 101, sendID: '2', textElem: { content: 'hi' } } as ImMessage;

test.each<[string, Partial<ImMessage>, boolean, string, string]>([
  ['from somebody in a group', {}, true, 'en-US', 'Ann: hi'],
  ['in Chinese', {}, true, 'zh-CN', 'Ann：hi'],
  ["of one's own", { sendID: SELF }, true, 'en-US', 'hi'],
  ['from a friend', {}, false, 'en-US', 'hi'],
  ['that is a notice', { contentType: 1400 }, true, 'en-US', 'messageDescription.notificationMessage'],
  ['that nobody sees', { contentType: 1201, recvID: '2' }, false, 'en-US', ''],
])('the preview of a message %s', (_, fields, isGroup, locale, expected) => {
  const options = { isGroup, selfUserID: SELF, senderName: () => 'Ann' };
  expect(conversationPreviewText({ ...text, ...fields }, options, context(locale))).toBe(expected);
});

test('a draft stands before the latest message, a mention by others before the draft', async () => {
  const latestMsg = JSON.stringify(text);
  expect(conversationPreview(group({ latestMsg: '{' }))).toBe('messageDescription.catchMessage');
  saveDraft('c', ' well ');
  expect(conversationPreview(chat({ latestMsg }))).toBe('well');
  expect(conversationTag(chat({}))).toBe('draft');
  const calling = chat({ latestMsg, groupAtType: 2 });
  expect([conversationTag(calling), conversationPreview(calling)]).toEqual(['at', 'hi']);
  const answered = { ...calling, latestMsg: JSON.stringify({ ...text, sendID: SELF }) };
  expect(conversationTag(answered)).toBe('draft');
  saveDraft('c', '  ');
  expect(conversationPreview(chat({ latestMsg }))).toBe('hi');
  await flushAllDrafts();
});

test.each([
  ['si_1_2', { sessionType: 1, userID: '2' }],
  ['si_0_1', { sessionType: 1, userID: '0' }],
  ['si_1_1', { sessionType: 1, userID: '1' }],
  ['si_2_3', undefined],
  ['si_1', undefined],
  ['sg_9', { sessionType: 3, groupID: '9' }],
  ['sg_', undefined],
])('whom %s is with', (conversationID, expected) => {
  expect(parseConversationID(conversationID, SELF)).toEqual(expected);
});

const member = {
  kind: 'group',
  goneKind: null,
  isPeerBlocked: false,
  role: 'member',
  selfMuteEndTime: 0,
  now: 100,
} as const;

test.each<[string, Partial<Parameters<typeof composeModeOf>[0]>, object]>([
  ['a member', {}, { mode: 'normal' }],
  ['a muted member', { selfMuteEndTime: 101 }, { mode: 'muted', mutedUntil: 101 }],
  ['a member whose mute is over', { selfMuteEndTime: 100 }, { mode: 'normal' }],
  ['a muted owner', { selfMuteEndTime: 101, role: 'owner' }, { mode: 'normal' }],
  ['a member while all are muted', { groupStatus: 3 }, { mode: 'muted', allMuted: true }],
  ['an admin while all are muted', { groupStatus: 3, role: 'admin' }, { mode: 'normal' }],
  ['somebody who left a dismissed group', { groupStatus: 2, role: 'left' }, { mode: 'disbanded' }],
  ['somebody who was removed', { role: 'left' }, { mode: 'removed' }],
  ['a reader of the official chat', { kind: 'official' }, { mode: 'official' }],
  ['a friend of a deleted account', { kind: 'single', goneKind: 'deletedAccount' }, { mode: 'deletedPeer' }],
  ['who has blocked the other one', { kind: 'single', isPeerBlocked: true }, { mode: 'blocked' }],
  ['somebody whose chat is not known yet', { kind: undefined }, { mode: 'normal' }],
])('what %s may write', (_, facts, mode) => {
  expect(composeModeOf({ ...member, ...facts })).toEqual(mode);
});
