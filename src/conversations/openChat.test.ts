/*
 * Checks that a chat whose lookup answers late opens only if the page on top is still the one it
 * was asked from.
 */
import { expect, test, vi } from 'vitest';
import type { ImConversation } from '@/im/types';
import { popPage, pushPage, useNavStore } from '@/mobile/shell/frame/useNavStore';
import { openGroupConversation } from './openChat';

const core = vi.hoisted(() => ({ getOneConversation: vi.fn() }));
vi.mock('@/im/imsdk', () => ({ IMSDK: core }));

const topPage = () => useNavStore.getState().stacks.chats.at(-1)?.path;

test('a chat that is slow to open does not cover what the user has opened since', async () => {
  // Holds the resolvers in call order, so the test decides when each lookup answers.
  const answers: (() => void)[] = [];
  const data = { conversationID: 'sg_team', unreadCount: 0 } as ImConversation;
  core.getOneConversation.mockImplementation(() => new Promise((resolve) => answers.push(() => resolve({ data }))));
  const left = openGroupConversation('team');
  pushPage('/chat/si_ann_me');
  answers[0]?.();
  await left;
  expect(topPage()).toBe('/chat/si_ann_me');

  // Here the search page is closed again before the answer, so the chat may open.
  const waitedFor = openGroupConversation('team');
  pushPage('/search');
  popPage();
  answers[1]?.();
  await waitedFor;
  expect(topPage()).toBe('/chat/sg_team');
});
