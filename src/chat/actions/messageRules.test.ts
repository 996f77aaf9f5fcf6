import { describe, expect, test } from 'vitest';
import type { ImMessage } from '@/im/types';
import type { ChatKind } from '@/messages/chatKind';
import { selectionForwardability } from './forwardability';
import {
  canCopyMessage,
  canPinMessage,
  copyTextOf,
  isMenuMediaExpired,
  isMoneyOrInviteMessage,
  type MessageMenuInput,
  messageMenuActions,
} from './messageRules';

const message = (contentType: number, fields: Partial<ImMessage> = {}) =>
  ({ clientMsgID: 'm', contentType, status: 2, sendTime: Date.now(), ex: '', ...fields }) as ImMessage;
const custom = (customType: number | string, fields: object = {}) =>
  message(110, { customElem: { data: JSON.stringify({ customType, ...fields }), extension: '', description: '' } });
const collected = (originalMsg: ImMessage) => ({ ...custom(300, { originalMsg }), sendID: 'me', recvID: 'me' });

const text = message(101, { textElem: { content: 'Soup?' } });
const atText = message(106);
const picture = message(102);
const voice = message(103);
const sticker = custom(902);
const transfer = custom(931);
const invite = custom('group_invite_card');
const callRecord = custom(205);

interface Who {
  operator?: boolean;
  manager?: boolean;
  own?: boolean;
  pinned?: boolean;
  expired?: boolean;
  list?: boolean;
}

const inputOf = (kind: ChatKind, msg: ImMessage, who: Who): MessageMenuInput => ({
  msg,
  kind,
  isSelf: Boolean(who.own),
  isPersisted: msg.status === 2,
  isPinned: Boolean(who.pinned),
  caps: { privileged: Boolean(who.operator), groupManager: Boolean(who.manager) },
  surface: who.list ? 'pinnedList' : undefined,
  mediaExpired: Boolean(who.expired),
});

describe('the menu of a message', () => {
  test.each<[string, ChatKind, ImMessage, Who, string]>([
    ['a text, for a member', 'group', text, {}, 'copy reply forward collect select delete'],
    ['a text, for the owner', 'group', text, { manager: true }, 'copy reply forward collect pin select delete'],
    [
      'an own text, for an operator',
      'single',
      text,
      { operator: true, own: true },
      'copy reply forward collect pin select edit deleteBoth',
    ],
    [
      'an own answer cannot be edited',
      'single',
      message(114),
      { operator: true, own: true, pinned: true },
      'copy reply forward collect unpin select deleteBoth',
    ],
    ['a text among the saved messages', 'saved', text, { operator: true }, 'copy reply forward pin select delete'],
    ['a voice message', 'single', voice, {}, 'reply collect pin select delete'],
    [
      'a voice message, for an operator',
      'single',
      voice,
      { operator: true },
      'reply forward collect pin select silentForward deleteBoth',
    ],
    ['a picture', 'single', picture, {}, 'reply forward collect addToStickers pin save select delete'],
    ['a sticker', 'single', sticker, {}, 'reply forward collect addToStickers pin select delete'],
    ['a picture that is gone', 'single', picture, { expired: true }, 'reply collect pin select delete'],
    ['a call record', 'single', callRecord, {}, 'reply collect select delete'],
    ['a transfer', 'single', transfer, {}, 'select delete'],
    ['a transfer, pinned long ago', 'single', transfer, { list: true, operator: true }, 'deleteBoth'],
    ['an invitation that was saved', 'saved', collected(collected(invite)), {}, 'select delete'],
    ['a pinned text, in the list of pins', 'group', text, { list: true, pinned: true }, 'copy forward unpin delete'],
    ['a notice of the official account', 'official', text, {}, ''],
    ['a text on its way', 'single', message(101, { status: 1 }), {}, ''],
    ['a line that nobody wrote', 'group', message(1509), { manager: true }, ''],
  ])('%s', (_, kind, msg, who, expected) => {
    expect(messageMenuActions(inputOf(kind, msg, who)).join(' ')).toBe(expected);
  });
});

test.each<[string, ChatKind, boolean, ImMessage, boolean]>([
  ['a text in a group, by its admin', 'group', true, text, true],
  ['a text in a group, by a member', 'group', false, text, false],
  ['a text of the official account', 'official', true, text, false],
  ['a saved transfer', 'saved', false, collected(transfer), false],
])('pinning %s', (_, kind, isManager, msg, expected) => {
  expect(canPinMessage(kind, isManager, msg)).toBe(expected);
});

test.each([
  ['a text and a sticker', [text, sticker], false, 'allowed'],
  ['a voice message', [text, voice], false, 'deniedVoice'],
  ['a saved voice message', [collected(voice)], false, 'deniedVoice'],
  ['a voice message, by an operator', [voice], true, 'allowed'],
  ['a transfer beside a voice message', [voice, transfer], false, 'deniedType'],
  ['dice', [custom(901)], true, 'deniedType'],
  ['nothing', [], true, 'deniedType'],
])('forwarding %s', (_, messages, privileged, expected) => {
  expect(selectionForwardability(messages, privileged)).toBe(expected);
});

test('the payload of a peer may be anything', () => {
  const broken = message(110, {
    customElem: { data: '{"customType":300,"originalMsg":7', extension: '', description: '' },
  });
  expect([broken, custom(300, { originalMsg: 7 }), message(110)].map(isMoneyOrInviteMessage)).toEqual([
    false,
    false,
    false,
  ]);
  expect(selectionForwardability([broken], false)).toBe('deniedType');
});

test('a saved picture expires with the one it was saved from', () => {
  const old = message(102, { sendTime: Date.now() - 91 * 86_400_000 });
  expect([old, collected(old), collected(text), { ...text, sendTime: 1 }].map(isMenuMediaExpired)).toEqual([
    true,
    true,
    false,
    false,
  ]);
});

test('a saved text is copied as the text it is', () => {
  expect([canCopyMessage(collected(text), false), copyTextOf(collected(text), false)]).toEqual([true, 'Soup?']);
});

test('only operators copy the address of a picture', () => {
  const source = { uuid: '', type: '', size: 0, width: 0, height: 0, url: '/object/a.jpg' };
  const shown = message(102, { pictureElem: { sourcePicture: source, bigPicture: source, snapshotPicture: source } });
  expect([
    copyTextOf(text, false),
    copyTextOf(shown, false),
    copyTextOf(shown, true),
    copyTextOf(atText, true),
  ]).toEqual(['Soup?', '', '/object/a.jpg', '']);
});
