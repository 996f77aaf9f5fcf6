// @vitest-environment jsdom
import { act, fireEvent, render } from '@testing-library/react';
import type { ReactNode } from 'react';
import { expect, test, vi } from 'vitest';
import type { ImMessage } from '@/im/types';
import { expandCollected } from '@/messages/collectedMessage';
import { handleBack } from '@/mobile/shell/frame/backHandlers';
import { coverLayers, openLayer } from '@/ui/layerStack';
import { MergeViewerStack } from './MergeViewer';
import { isGenuineNotice, MessageBubble } from './MessageBubble';

// Vitest lifts these mocks above the imports, so the components get them from their first load.
vi.mock('@/im/imsdk', () => ({ IMSDK: {}, sdkRuntime: 'worker' }));
// what it catches would go unseen here
vi.mock('@/ui/ErrorBoundary', () => ({ ErrorBoundary: ({ children }: { children: ReactNode }) => children }));
vi.mock('@/api/userApi', () => ({ findUsersFull: async () => ({ data: { users: [] } }) }));

/**
 * Lies beneath every kind in asReceived, so most entries below list just their own fields. Where
 * base is spread into an entry, as in text, its fields are spoiled as well.
 */
const base = {
  clientMsgID: 'm1',
  sendID: '2',
  groupID: '',
  status: 2,
  sendTime: 1,
  createTime: 1,
  senderNickname: 'Ben',
  senderFaceUrl: '',
  ex: '{"caption":"x","groupId":"g"}',
};
/**
 * data stays an object here so that spoiled can reach inside it; asReceived turns it into text
 * afterwards. What is in more lies beside data in the payload, as originalMsg does for a saved
 * message.
 */
const custom = (customType: unknown, data: object, more: object = {}) => ({
  contentType: 110,
  customElem: { data: { customType, data, ...more }, extension: '', description: '' },
});
const text = { ...base, contentType: 101, textElem: { content: 'hello' } };
const picture = { uuid: '', type: 'image/png', size: 1, width: 10, height: 10, url: '/object/a.png' };

/**
 * Each key names a test case. The saved entry has a recvID equal to its sendID, because a wrapper
 * whose sender and receiver differ is not expanded.
 */
const MESSAGES: Record<string, object> = {
  text,
  mention: { contentType: 106, atTextElem: { text: '@A', atUserList: ['1'], atUsersInfo: [{ groupNickname: 'A' }] } },
  reply: { contentType: 114, quoteElem: { text: 'yes', quoteMessage: text } },
  picture: { contentType: 102, pictureElem: { sourcePicture: picture, bigPicture: picture, snapshotPicture: picture } },
  voice: { contentType: 103, soundElem: { sourceUrl: '/object/a.webm', duration: 3 } },
  video: { contentType: 104, videoElem: { videoUrl: '/object/a.mp4', snapshotUrl: '/object/a.png', duration: 3 } },
  file: { contentType: 105, fileElem: { sourceUrl: '/object/a.pdf', fileName: 'a.pdf', fileSize: 3 } },
  merged: { contentType: 107, mergeElem: { title: 'x', abstractList: ['x'], multiMessage: [text] } },
  card: { contentType: 108, cardElem: { userID: '3', nickname: 'C', faceURL: '' } },
  place: { contentType: 109, locationElem: { description: '{"name":"x"}' } },
  'personal card': custom('personal_card', { userID: '3', nickname: 'C', faceURL: '' }),
  invitation: custom('group_invite_card', { token: 't', groupName: 'G', faceURL: '' }),
  call: custom(205, { mediaType: 'audio', status: 'ended', duration: 3 }),
  sticker: custom(902, { url: '/object/a.png', width: 10, height: 10 }),
  die: custom(901, { value: 3 }),
  packet: custom(930, { packetID: 'p', blessing: 'x', expireAt: 3 }),
  transfer: custom(931, { transferID: 't', amountCents: 3, remark: 'x' }),
  saved: { recvID: base.sendID, ...custom(300, {}, { originalMsg: text }) },
  notice: custom('official_notification', {
    i18nKey: 'device_verify_code',
    params: { code: '1' },
    locales: { en: {} },
  }),
};

const NONSENSE = [undefined, null, 7, -1, '', '<img src=x onerror=alert(1)>', {}, [], [null], true];

/** Every copy of a value in which one part, at any depth, is nonsense. */
function* spoiled(value: unknown): Generator<unknown> {
  // Ends the recursion: a plain value has no parts, and its replacement was already yielded one
  // level up.
  if (typeof value !== 'object' || value === null) return;
  for (const [key, part] of Object.entries(value)) {
    // Copies instead of changing in place, so each yielded value has exactly one spoiled part and
    // the next starts from the intact original.
    const withPart = (other: unknown) =>
      Array.isArray(value) ? value.with(Number(key), other) : { ...value, [key]: other };
    // For {a: {b: 1}} this yields ten copies with a replaced, then the recursion yields ten more
    // with b replaced, twenty in all.
    for (const nonsense of NONSENSE) yield withPart(nonsense);
    for (const other of spoiled(part)) yield withPart(other);
  }
}

/** As the core hands it out: the payload of a custom message is a text. */
function asReceived(content: unknown): ImMessage {
  const message = { ...base, ...(content as ImMessage) };
  const data: unknown = message.customElem?.data;
  // Data that is missing or was spoiled into a plain value passes unchanged. Null counts as an
  // object and becomes the text "null".
  if (typeof data !== 'object') return message;
  // JSON drops fields that are undefined, so that piece of nonsense arrives as a missing field, or
  // as null inside an array.
  return { ...message, customElem: { ...message.customElem, data: JSON.stringify(data) } } as ImMessage;
}

/**
 * Somebody else's message in a group, both head and tail of its run, so the name and avatar are
 * drawn too.
 */
const layout = { isSelf: false, isGroupChat: true, isGroupHead: true, isGroupTail: true };
const ignore = () => undefined;

// One view serves all variants of a kind. The random keys force a fresh mount each time, so no
// state from one broken message reaches the next.
test.each(Object.keys(MESSAGES))('a broken or hostile message is drawn and breaks nothing: %s', (kind) => {
  const view = render(null);
  for (const content of [MESSAGES[kind], ...spoiled(MESSAGES[kind])]) {
    const message = asReceived(content);
    const show = () => {
      view.rerender(
        <MessageBubble key={Math.random()} message={message} layout={layout} conversationKind="group" selfUserID="1" />,
      );
      view.rerender(
        <MergeViewerStack
          key={Math.random()}
          message={message}
          onTitle={ignore}
          onOpenImage={ignore}
          onOpenProfile={ignore}
        />,
      );
    };
    // The spoiled content is the failure message; without it one could not tell which of the many
    // variants threw.
    expect(show, JSON.stringify(content)).not.toThrow();
    // A match would mean that the string with the tag had been parsed as markup instead of shown
    // as text.
    expect(view.container.querySelector('[onerror]')).toBeNull();
  }
});

test('"back" leaves history within history, but not below a photo', async () => {
  const inner = { ...base, ...MESSAGES.merged };
  const message = asReceived({ contentType: 107, mergeElem: { title: 'x', abstractList: [], multiMessage: [inner] } });
  // The asynchronous act lets the history promise settle first. Before that the viewer ignores
  // taps on nested messages, and the click below would open nothing.
  const { container } = await act(async () =>
    render(<MergeViewerStack message={message} onTitle={ignore} onOpenImage={ignore} onOpenProfile={ignore} />),
  );
  const part = (selector: string) => container.querySelector(selector);
  // Registers the container as a layer, which lets the viewer find itself in the top one.
  const closeSheet = openLayer({ element: container, dismiss: ignore });
  fireEvent.click(part('[data-vq-role="card-merge"]') ?? container);

  // While this cover lies on top, the viewer's handler returns false and the nested list stays.
  // Once it is closed, the same call leads back to the outer list.
  const closePhoto = coverLayers();
  act(() => void handleBack());
  expect(part('.vq-merge__back')).not.toBeNull();
  closePhoto();
  act(() => void handleBack());
  expect(part('.vq-merge__back')).toBeNull();
  closeSheet();
});

test.each([
  ['from a friend', 'single', '200000002', false],
  ['from the official account, in a group', 'group', '10000', true],
  ['in the official chat', 'official', '10000', true],
  ['wrapped in a message that a friend saved', 'saved', '200000001', false],
] as const)('a notice %s is genuine: %#', (_, kind, sendID, expected) => {
  // The check reads nothing of the message but sendID, so this fragment is enough.
  expect(isGenuineNotice(kind, { sendID } as ImMessage)).toBe(expected);
});

/**
 * By default sender and receiver are the same, as in a message somebody saved for himself; another
 * sendID makes it a foreign wrapper.
 */
const wrapper = (originalMsg: object, sendID = 'me') =>
  ({
    clientMsgID: 'wrapper',
    sendID,
    recvID: 'me',
    sendTime: 2,
    contentType: 110,
    customElem: { data: JSON.stringify({ customType: 300, originalMsg }), description: '', extension: '' },
    ex: '',
  }) as ImMessage;

test('a saved message is shown as it was, in the place of its wrapper', () => {
  const original = {
    clientMsgID: 'original',
    sendID: 'ann',
    sendTime: 1,
    contentType: 101,
    textElem: { content: 'hi' },
    ex: '{"caption":"what belongs to the content"}',
  };
  const shown = expandCollected(wrapper(original));
  // Only the ID and recvID come from the wrapper. Sender, time, content and ex stay those of the
  // original, so sendTime is 1, not 2.
  expect(shown).toEqual({ ...original, clientMsgID: 'wrapper', recvID: 'me' });
  // Unwrapping goes through both levels and ends in the same message.
  expect(expandCollected(wrapper(wrapper(original)))).toEqual(shown);
  // somebody else's wrapper, and one of his that was saved
  expect(expandCollected(wrapper(original, 'ben'))).toBeUndefined();
  expect(expandCollected(wrapper(wrapper(original, 'ben')))).toBeUndefined();
  // An original that lacks the shape of a message gives nothing, so the caller keeps the wrapper.
  expect(expandCollected(wrapper({ text: 'no message' }))).toBeUndefined();
});
