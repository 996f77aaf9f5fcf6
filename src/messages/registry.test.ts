/*
 * Checks what the registry makes of a message: its bubble, its summary line, whether a chat hides
 * it, and which card an official notice gets. Small builders make messages with just the fields
 * that a case needs, and a stub context stands in for translation and name lookup. Expected
 * summaries therefore show keys and values instead of sentences. The viewer is user '1'
 * throughout.
 */
import { expect, test } from 'vitest';
import type { ImMessage } from '@/im/types';
import { noticeCardOf } from './noticeCard';
import { bubbleKindOf, isHiddenInChat } from './registry';
import { renderMessageSummary } from './summary';
import type { SummaryContext } from './summaryDescriptor';

/** Texts as their key's last word and their values, so that a case shows what is said about whom. */
const context = (locale = 'en-US'): SummaryContext => ({
  selfUserID: '1',
  unknownUser: 'somebody',
  locale,
  // Gives 'You' with a capital. Where an expected sentence has a small 'you', the name did not
  // come straight from here, so the cases also fix which way each name is taken.
  nameOf: ({ userID, nickname }) => (userID === '1' ? 'You' : (nickname ?? 'somebody')),
  // 'messageDescription.joinGroupMessage' with the name Ann gives "joinGroupMessage|Ann". Values
  // appear in the order in which an entry writes its params, so reordering them there breaks cases
  // although no real sentence changes.
  t: (key, params = {}) => [key.split('.').at(-1), ...Object.values(params)].join('|'),
});

/**
 * The sender is '2', somebody other than the viewer, unless a case says otherwise. The cast hides
 * fields that are left out, so code under test meets them as undefined.
 */
const message = (fields: Partial<ImMessage>) => ({ clientMsgID: 'm', sendID: '2', ...fields }) as ImMessage;
/**
 * The payload travels as JSON text inside a message of content type 110, the one under which
 * custom types are looked up.
 */
const custom = (payload: unknown, description = '') =>
  message({ contentType: 110, customElem: { data: JSON.stringify(payload), extension: '', description } });
/**
 * Notices carry their detail as JSON text too; a case without any detail uses `message` directly.
 */
const notice = (contentType: number, detail: unknown) =>
  message({ contentType, notificationElem: { detail: JSON.stringify(detail) } });

/**
 * IDs run from '1' for You to '5' for Dora. The first must stay '1', the context's selfUserID, or
 * the cases about oneself would speak of a stranger.
 */
const [self, ann, bob, carl, dora] = ['You', 'Ann', 'Bob', 'Carl', 'Dora'].map((nickname, index) => ({
  userID: `${index + 1}`,
  nickname,
}));

/**
 * The cases that spread this set both sendID and recvID: it shows the original when they are
 * equal, and counts as unknown when another user sent it.
 */
const SAVED = custom(
  {
    customType: 300,
    originalMsg: { contentType: 101, sendID: '2', senderNickname: 'Ann', textElem: { content: 'hello' } },
  },
  'Ann: hello',
);

// Columns are the case, the message, its bubble and its summary. The longer invitation names three
// people and then counts all four, the viewer included. A mute of the viewer switches to the key
// that ends in "Self"; a mute by the viewer keeps the plain key and puts "you" in the operator's
// place.
test.each<[string, ImMessage, string, string]>([
  ['a text', message({ contentType: 101, textElem: { content: ' hi ' } }), 'text', 'hi'],
  ['a text that is none', message({ contentType: 101, textElem: { content: 7 as unknown as string } }), 'text', ''],
  [
    'a card without a usable name',
    message({ contentType: 108, cardElem: { userID: '2', nickname: 'null', faceURL: '', ex: '' } }),
    'card',
    'cardMessageWithName|somebody',
  ],
  ['a type of a later version', message({ contentType: 1503 }), 'unsupported', 'unknownMessage'],
  ['a message without any type', message({}), 'unsupported', 'unknownMessage'],
  ['a custom type of a later version', custom({ customType: 999 }, 'Poll'), 'localHint', 'Poll'],
  ['a type that every object has', custom({ customType: 'constructor' }), 'localHint', 'customMessage'],
  ['a spoiled description', custom({ customType: 999 }, 'Po\ufffd'), 'localHint', 'customMessage'],
  ['a red packet whose type is a text', custom({ customType: '930' }), 'redPacket', 'packetSummary'],
  ['a video call record', custom({ customType: 205, data: { mediaType: 'video' } }), 'call', '[videoCall]'],
  ['a missed call', custom({ customType: 205, data: { status: 'cancelled' } }), 'call', '[missed]'],
  [
    'a pin, heard from the server',
    custom({ customType: 'pin_tip', senderName: 'Ann' }),
    'systemTip',
    'pinnedMessageByUser|Ann',
  ],
  ['a message that somebody saved', { ...SAVED, sendID: '1', recvID: '1' }, 'collected', 'collectedMessage Ann: hello'],
  ['one that came as if saved', { ...SAVED, sendID: '3', recvID: '1' }, 'collected', 'unknownMessage'],
  ['a notice without detail', message({ contentType: 1509 }), 'systemTip', 'catchMessage'],
  [
    'an invitation of two',
    notice(1509, { opUser: ann, invitedUserList: [bob, carl] }),
    'systemTip',
    'invitedToGroupMessage|Ann|Bob, Carl',
  ],
  [
    'an invitation of four, oneself among them',
    notice(1509, { opUser: ann, invitedUserList: [bob, self, carl, dora] }),
    'systemTip',
    'invitedToGroupMore|Ann|Bob, you, Carl|4',
  ],
  [
    'a mute of oneself',
    notice(1512, { opUser: ann, mutedUser: self, mutedSeconds: 3600 }),
    'systemTip',
    'singleMuteMessageSelf|You|Ann|1 hour',
  ],
  [
    'a mute by oneself',
    notice(1512, { opUser: self, mutedUser: ann, mutedSeconds: 60 }),
    'systemTip',
    'singleMuteMessage|Ann|you|1 minute',
  ],
  [
    "a group that becomes one's own",
    notice(1507, { opUser: ann, newGroupOwner: self }),
    'systemTip',
    'transferGroupMessage|Ann|you',
  ],
  [
    'a mute by whoever runs the service',
    notice(1514, { opUser: { userID: 'imAdmin', nickname: 'superadmin' } }),
    'systemTip',
    'allMuteMessage|systemOperator',
  ],
  [
    'a group that the server closed',
    notice(1511, { opUser: { userID: 'imAdmin' } }),
    'systemTip',
    'groupDismissedPreview',
  ],
])('%s', (_, given, bubble, summary) => {
  expect(bubbleKindOf(given)).toBe(bubble);
  // Goes through the real renderer, which adds the brackets around calls and the colon after the
  // name in a saved message.
  expect(renderMessageSummary(given, context())).toBe(summary);
});

// The same two names stand with ", " between them in the English case above; only the context's
// locale differs.
test('names are listed in the way of the language', () => {
  const kicked = notice(1508, { opUser: ann, kickedUserList: [bob, carl] });
  expect(renderMessageSummary(kicked, context('zh-CN'))).toBe('kickInGroupMessage|Ann|Bob、Carl');
});

test('signals are never drawn, and "you are friends now" only between two people', () => {
  // Sent from another user to the viewer, so a single chat shows it. The last expectation makes
  // the receiver equal to the sender, which hides it in a single chat too.
  const friendAdded = { contentType: 1201, sendID: '2', recvID: '1' };
  expect(isHiddenInChat(custom({ customType: 'pin_update' }), 'single')).toBe(true);
  // A call signal has a summary of its own and must be hidden all the same.
  expect(isHiddenInChat(custom({ customType: 203 }), 'single')).toBe(true);
  expect(isHiddenInChat(message(friendAdded), 'single')).toBe(false);
  expect(isHiddenInChat(message(friendAdded), 'saved')).toBe(true);
  expect(isHiddenInChat(message({ ...friendAdded, recvID: '2' }), 'single')).toBe(true);
});

// The first case carries both the code's key and the verification link, to fix which of them wins.
test.each([
  ['a login code', { i18nKey: 'device_verify_code', link: 'vrel://settings/verification' }, 'verifyCode'],
  ['a link to the verification', { i18nKey: 'news', link: 'vrel://settings/verification' }, 'link'],
  ['anything else', { i18nKey: 'welcome', link: 'https://example.com' }, 'notice'],
])('the card of %s', (_, data, card) => {
  expect(noticeCardOf(custom({ customType: 'official_notification', data })).card).toBe(card);
});
