// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { BACK_PRIORITY, closeLayers, handleBack, isLayerOpen, registerBackHandler } from './backHandlers';
import { useKeyboardStore } from './keyboardStores';
import {
  createNavState,
  navDepths,
  popPage,
  pushPage,
  returnToPage,
  startNavigation,
  switchTab,
  useNavStore,
} from './useNavStore';

const paths = () => {
  const { tab, stacks } = useNavStore.getState();
  return stacks[tab].map(({ path }) => path);
};
/** The visible stack with the address and the index of the browser's entry; history moves take their time. */
const shows = (stack: string[]) =>
  vi.waitFor(
    () => {
      expect(paths()).toEqual(stack);
      // The index tells a guard entry, which keeps the root's address, from the root itself.
      expect([location.hash, (history.state as { vq?: number } | null)?.vq]).toEqual([
        `#${stack.at(-1)}`,
        stack.length - 1,
      ]);
    },
    { interval: 5 },
  );

/** Moves as the browser's buttons do, and waits for the events that this and the app's answer cause. */
async function browserMoves(delta: number, events: number): Promise<void> {
  const done = new Promise<void>((resolve) => {
    let seen = 0;
    const onPop = () => {
      seen += 1;
      // Going back with a layer open gives two events: the user's move and the app's own move that
      // undoes it. The app's listener was added earlier, so it has run before this one counts.
      if (seen < events) return;
      window.removeEventListener('popstate', onPop);
      resolve();
    };
    window.addEventListener('popstate', onPop);
  });
  history.go(delta);
  await done;
}

let stop = () => {};
beforeEach(async () => {
  // startNavigation mirrors the store to the history at once, so the store has to be reset first.
  useNavStore.setState(createNavState(''));
  stop = startNavigation();
  await shows(['/chats']);
});
afterEach(() => stop());

test('the browser shows the visible stack, whatever tab it belongs to', async () => {
  pushPage('/search');
  pushPage('/chat/c1');
  await shows(['/chats', '/search', '/chat/c1']);
  switchTab('me');
  await shows(['/me']);
  switchTab('chats');
  await shows(['/chats', '/search', '/chat/c1']);
  // The push that follows does not wait for the browser here: it is queued behind the move back,
  // which would otherwise start from the wrong entry.
  expect(popPage()).toBe(true);
  pushPage('/moments');
  await shows(['/chats', '/search', '/moments']);
  // Chats is already the current tab, so this call cuts its stack to the root instead of restoring
  // it.
  switchTab('chats');
  await shows(['/chats']);
  expect(popPage()).toBe(false);
});

test("the browser's back closes a page, its forward changes nothing", async () => {
  pushPage('/search');
  pushPage('/chat/c1');
  await shows(['/chats', '/search', '/chat/c1']);
  await browserMoves(-1, 1);
  expect(useNavStore.getState().leaving?.path).toBe('/chat/c1');
  await shows(['/chats', '/search']);
  // Forward arrives at index 2 while the top is 1, so the app answers with a move of -1: two
  // events.
  await browserMoves(1, 2);
  await shows(['/chats', '/search']);
  await browserMoves(-1, 1);
  await shows(['/chats']);
});

test('an open page comes back by closing what lies over it', async () => {
  for (const path of ['/chat/c1', '/chat/c2', '/search'] as const) pushPage(path);
  expect(returnToPage('/chat/c1')).toBe(true);
  await shows(['/chats', '/chat/c1']);
  expect(returnToPage('/chat/c1')).toBe(false);
  // A path that is not in the stack gives index -1, hence a count of 2 for two pages, which
  // popToIndex refuses.
  expect(returnToPage('/chat/c2')).toBe(false);
});

test('a move that a slow browser makes late closes nothing', async () => {
  pushPage('/search');
  pushPage('/chat/c1');
  await shows(['/chats', '/search', '/chat/c1']);
  const go = history.go.bind(history);
  // The delay lies between the 800 ms after which the queue goes on and the 10 s in which an
  // answer still counts as the app's own. Only the first call is slow.
  const slowly = vi.spyOn(history, 'go').mockImplementationOnce((delta) => void setTimeout(() => go(delta), 1000));
  switchTab('me');
  switchTab('chats');
  // The second call is the correction: the late move lands on index 0 while the top is 2, so the
  // app goes 2 forward.
  await vi.waitFor(() => expect(slowly).toHaveBeenCalledTimes(2));
  await shows(['/chats', '/search', '/chat/c1']);
  slowly.mockRestore();
});

test("the browser's back closes what lies over the page first", async () => {
  pushPage('/search');
  await shows(['/chats', '/search']);
  const close = vi.fn(() => remove());
  const remove = registerBackHandler(BACK_PRIORITY.overlay, close);
  await browserMoves(-1, 2);
  expect(close).toHaveBeenCalledTimes(1);
  await shows(['/chats', '/search']);
  await browserMoves(-1, 1);
  await shows(['/chats']);
});

test('a swipe back leaves a page also while the keyboard is open', async () => {
  const remove = registerBackHandler(BACK_PRIORITY.keyboard, () => useKeyboardStore.getState().open);
  const field = document.body.appendChild(document.createElement('input'));
  pushPage('/search');
  await shows(['/chats', '/search']);
  field.focus();
  useKeyboardStore.setState({ open: true });
  // Leaving by swipe blurs the field and sets open to false, so the handler declines and no second
  // move follows.
  await browserMoves(-1, 1);
  await shows(['/chats']);
  expect(document.activeElement).toBe(document.body);
  field.remove();
  remove();
});

test("over a tab's root too the browser's back closes a layer, and a page that a layer opens follows the root", async () => {
  const close = vi.fn(() => remove());
  let remove = registerBackHandler(BACK_PRIORITY.overlay, close);
  await vi.waitFor(() => expect(history.state).toEqual({ vq: 1 }));
  await browserMoves(-1, 2);
  expect(close).toHaveBeenCalledTimes(1);
  await shows(['/chats']);

  remove = registerBackHandler(BACK_PRIORITY.overlay, close);
  // The page's entry replaces the guard's, so a single step back reaches the root.
  pushPage('/search');
  remove();
  await shows(['/chats', '/search']);
  await browserMoves(-1, 1);
  await shows(['/chats']);
});

test('the system edge swipe brings its own animation', async () => {
  pushPage('/search');
  await shows(['/chats', '/search']);
  // 10 px lies within the 30 px edge, and the move comes within the 1000 ms that suppress the
  // app's animation.
  document.dispatchEvent(Object.assign(new Event('touchstart'), { touches: [{ clientX: 10 }] }));
  await browserMoves(-1, 1);
  expect(useNavStore.getState().leaving).toBeNull();
  await shows(['/chats']);
});

test('one back press asks the highest layer, the latest first, and ends at the chats', async () => {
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
  // Only false passes the press on: the keyboard's undefined ends it, so the form isn't asked.
  expect(asked).toEqual(['second dialog', 'first dialog', 'keyboard']);
  removers[2]?.();
  expect(handleBack()).toBe(true);
  // The form shares its priority with the app's own route handler but was registered later, so it
  // comes first; at the root of me the latter then switches to chats.
  expect(asked.at(-1)).toBe('form');
  expect(useNavStore.getState().tab).toBe('chats');
  for (const remove of removers) remove();
  await shows(['/chats']);
});

test('everything over the page closes at once, but for a layer that asks first', () => {
  const lay = (onBack = () => {}) => {
    const remove = registerBackHandler(BACK_PRIORITY.overlay, () => {
      onBack();
      remove();
    });
  };
  lay();
  lay();
  closeLayers();
  expect(isLayerOpen()).toBe(false);

  // Asked to close, this layer stays and lays a new one, which closeLayers must leave open.
  const ask = vi.fn(() => lay());
  const removeForm = registerBackHandler(BACK_PRIORITY.viewer, ask);
  lay();
  closeLayers();
  expect(ask).toHaveBeenCalledOnce();
  expect(isLayerOpen()).toBe(true);
  handleBack();
  removeForm();
});

// A chat adds a page over the root; /chat/ names none and /wallet matches no tab, so both fall
// back to the chats root.
test.each([
  ['/chat/si_a_b', 'chats', { chats: 2, contacts: 1, me: 1 }],
  ['/chat/', 'chats', { chats: 1, contacts: 1, me: 1 }],
  ['/contacts/groups', 'contacts', { chats: 1, contacts: 1, me: 1 }],
  ['/me', 'me', { chats: 1, contacts: 1, me: 1 }],
  ['/wallet', 'chats', { chats: 1, contacts: 1, me: 1 }],
] as const)('a reload on %s', (path, tab, depths) => {
  useNavStore.setState(createNavState(path));
  expect([useNavStore.getState().tab, navDepths()]).toEqual([tab, depths]);
});
