// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { BACK_PRIORITY, handleBack, registerBackHandler } from './backHandlers';
import { createNavState, navDepths, popPage, pushPage, startNavigation, switchTab, useNavStore } from './useNavStore';

const paths = () => {
  const { tab, stacks } = useNavStore.getState();
  return stacks[tab].map(({ path }) => path);
};
/** What the browser shows: its address and the index of its entry. */
const shown = () => [location.hash, (history.state as { vq?: number } | null)?.vq];
/** History moves take a few turns of the event loop each. */
const settle = () => new Promise((resolve) => setTimeout(resolve, 60));

let stop = () => {};
beforeEach(async () => {
  useNavStore.setState(createNavState(''));
  stop = startNavigation();
  await settle();
});
afterEach(async () => {
  stop();
  await settle();
});

test('the browser shows the visible stack, whatever tab it belongs to', async () => {
  pushPage('/search');
  pushPage('/chat/c1');
  await settle();
  expect(shown()).toEqual(['#/chat/c1', 2]);
  switchTab('me');
  await settle();
  expect(shown()).toEqual(['#/me', 0]);
  switchTab('chats');
  await settle();
  expect(shown()).toEqual(['#/chat/c1', 2]);
  expect(popPage()).toBe(true);
  pushPage('/search');
  await settle();
  expect(shown()).toEqual(['#/search', 2]);
  switchTab('chats');
  await settle();
  expect([paths(), ...shown()]).toEqual([['/chats'], '#/chats', 0]);
  expect(popPage()).toBe(false);
});

test("the browser's back closes a page, its forward changes nothing", async () => {
  pushPage('/search');
  pushPage('/chat/c1');
  await settle();
  history.back();
  await settle();
  expect(paths()).toEqual(['/chats', '/search']);
  expect(useNavStore.getState().leaving?.path).toBe('/chat/c1');
  history.forward();
  await settle();
  expect([paths(), ...shown()]).toEqual([['/chats', '/search'], '#/search', 1]);
  history.back();
  await settle();
  expect(paths()).toEqual(['/chats']);
});

test("the browser's back closes what lies over the page first", async () => {
  pushPage('/search');
  await settle();
  const close = vi.fn(() => remove());
  const remove = registerBackHandler(BACK_PRIORITY.overlay, close);
  history.back();
  await settle();
  expect(close).toHaveBeenCalledTimes(1);
  expect([paths(), ...shown()]).toEqual([['/chats', '/search'], '#/search', 1]);
  history.back();
  await settle();
  expect(paths()).toEqual(['/chats']);
});

test('the system edge swipe brings its own animation', async () => {
  pushPage('/search');
  await settle();
  const touch = Object.assign(new Event('touchstart'), { touches: [{ clientX: 10 }] });
  document.dispatchEvent(touch);
  history.back();
  await settle();
  expect([paths(), useNavStore.getState().leaving]).toEqual([['/chats'], null]);
});

test('one back press asks the highest layer, the latest first, and ends at the chats', () => {
  const asked: string[] = [];
  const register = (name: string, priority: number, result: boolean | undefined) =>
    registerBackHandler(priority, () => {
      asked.push(name);
      return result;
    });
  const removers = [
    register('form', BACK_PRIORITY.route, false),
    register('first dialog', BACK_PRIORITY.overlay, false),
    register('keyboard', BACK_PRIORITY.keyboard, undefined),
    register('second dialog', BACK_PRIORITY.overlay, false),
  ];
  switchTab('me');
  expect(handleBack()).toBe(true);
  expect(asked).toEqual(['second dialog', 'first dialog', 'keyboard']);
  removers[2]?.();
  expect(handleBack()).toBe(true);
  expect(asked.at(-1)).toBe('form');
  expect(useNavStore.getState().tab).toBe('chats');
  for (const remove of removers) remove();
});

test.each([
  ['/chat/si_a_b', 'chats', { chats: 2, contacts: 1, me: 1 }],
  ['/contacts/groups', 'contacts', { chats: 1, contacts: 1, me: 1 }],
  ['/me', 'me', { chats: 1, contacts: 1, me: 1 }],
  ['/wallet', 'chats', { chats: 1, contacts: 1, me: 1 }],
] as const)('a reload on %s', (path, tab, depths) => {
  useNavStore.setState(createNavState(path));
  expect([useNavStore.getState().tab, navDepths()]).toEqual([tab, depths]);
});
