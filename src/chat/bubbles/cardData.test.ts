import { expect, test, vi } from 'vitest';
import { CHAT_CONTENT_TYPES, type ImMessage } from '@/im/types';
import { callRecordOf, contactCardOf, groupInviteOf, mergeTitleOf } from './cardData';

vi.mock('@/i18n/i18n', () => ({
  tMobile: (key: string, { v1, v2 }: { v1?: string; v2?: string } = {}) => [key, v1, v2].filter(Boolean).join(' '),
}));
vi.mock('@/messages/senderName', () => ({
  senderDisplayName: ({ senderNickname }: ImMessage) => senderNickname,
}));

const custom = (customType: unknown, data: unknown) =>
  ({
    contentType: CHAT_CONTENT_TYPES.custom,
    customElem: { data: JSON.stringify({ customType, data }) },
  }) as ImMessage;

test.each([
  ['the caller, not answered', { status: 'missed' }, true, 'outgoing', 'uirChatCallPeerNoAnswer'],
  ['the called one, missed', { status: 'missed' }, false, 'missed', 'uirChatCallMissed'],
  ['the called one declined', { status: 'rejected' }, false, 'incoming', 'uirChatCallRejected'],
  ['ended, the seconds as a text', { status: 'ended', duration: '75' }, false, 'incoming', 'uirChatCallDuration 01:15'],
  ['no status', {}, true, 'outgoing', 'uirChatCallDuration 00:00'],
  ['a status of a later version', { status: 'constructor' }, false, 'incoming', 'uirCallEnded'],
])('a call record: %s', (_, data, isSelf, direction, outcome) => {
  expect(callRecordOf(custom(205, data), isSelf)).toEqual({ isVideo: false, direction, outcome });
});

test('cards take only texts from a peer', () => {
  const data = { userID: 7, nickname: ['x'], faceURL: null, token: {}, groupName: 5 };
  expect(contactCardOf(custom('personal_card', data))).toEqual({ userID: '', nickname: '', faceURL: '' });
  expect(groupInviteOf(custom('group_invite_card', data))).toBeUndefined();
});

const merged = (names: string[], groupID = '') =>
  ({
    mergeElem: {
      title: 'As sent',
      multiMessage: [null, ...names.map((senderNickname) => ({ contentType: 101, senderNickname, groupID }))],
    },
  }) as unknown as ImMessage;

test.each([
  ['one person', merged(['Ben', 'Ben']), 'uirChatMergeTitleSingle Ben'],
  ['two people', merged(['Ben', 'Ines', 'Ben']), 'uirChatMergeTitlePair Ben Ines'],
  ['three people', merged(['Ben', 'Ines', 'Oskar']), 'As sent'],
  ['one person in a group', merged(['Ben'], 'g1'), 'As sent'],
  ['nothing', {} as ImMessage, 'uirChatMergeForwardCard'],
])('the title of merged messages by %s', (_, message, expected) => {
  expect(mergeTitleOf(message)).toBe(expected);
});
