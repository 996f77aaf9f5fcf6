import { expect, test, vi } from 'vitest';
import type { ImMessage } from '@/im/types';
import { useConnectionStore } from '@/store/useConnectionStore';
import { messageDeletePath } from './deleteMessages';
import { sendLeftMedia } from './sendLeftMedia';
import { builtOf, holdLeftMedia, type UnstoredMedia } from './unstoredMedia';

const stored = vi.hoisted(() => [] as unknown[]);
const sent = vi.hoisted(() => [] as string[][]);
// before any module looks for its locks, which newer Node.js has too
vi.hoisted(() => vi.stubGlobal('navigator', {}));
vi.mock('@/base/indexedDb', () => ({
  createBriefStore: () => async (_: string, run: (files: object) => unknown) => run({ getAll: () => stored }),
}));
vi.stubGlobal('IDBKeyRange', { bound: () => undefined });
vi.mock('@/im/imsdk', () => ({
  IMSDK: { findMessageList: async () => ({ data: { findResultItems: null } }), deleteMessage: async () => {} },
}));
vi.mock('./mediaMessages', () => ({
  createMediaMessages: async ({ files }: { files: File[] }) =>
    files.map(({ name }) => ({ clientMsgID: `new ${name}`, ex: '' })),
}));
vi.mock('./sendChatMessage', () => ({
  sendHeldMedia: (_: unknown, messages: ImMessage[]) => {
    sent.push(messages.map(({ clientMsgID, ex }) => `${clientMsgID}, ${ex}`));
    return { released: Promise.resolve() };
  },
}));

const CHAT = 'si_1_2';

test('of pictures that the core has not stored, the next page sends those that nobody has deleted', async () => {
  useConnectionStore.getState().onSyncFinish();
  const files = ['a', 'b', 'c'].map((name) => new File([name], name));
  const input = { kind: 'image', files, original: false } as const;
  const target = { conversationID: CHAT, userID: '2' };
  const left: UnstoredMedia = { id: 'album', pageID: 'earlier', sentAt: Date.now(), target, input };
  stored.push(left);
  const built = files.map(
    ({ name }) => ({ clientMsgID: name, ex: `place of ${name}`, seq: 0, status: 3 }) as ImMessage,
  );
  holdLeftMedia(left).builtAs(built);

  vi.useFakeTimers();
  const deletion = messageDeletePath(CHAT, built.slice(0, 1));
  await vi.runAllTimersAsync();
  expect(await deletion).toBe('done');
  vi.useRealTimers();
  await sendLeftMedia();
  expect(sent).toEqual([['new b, place of b', 'new c, place of c']]);
  expect(builtOf(left)).toMatchObject([
    { clientMsgID: 'a', isDeleted: true },
    { clientMsgID: 'new b' },
    { clientMsgID: 'new c' },
  ]);
});
