// @vitest-environment jsdom
import { act, fireEvent, render } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ImMessage } from '@/im/types';
import { useConnectionStore } from '@/store/useConnectionStore';
import { useListScroll } from './useListScroll';

const ROW_PX = 40;
const VIEW_PX = 400;

/** Rows of one height, laid out from the lower edge of the list as the browser does it. */
function layOut(this: Element): DOMRect {
  const list = document.querySelector('main');
  const rows = [...document.querySelectorAll<Element>('p')];
  const end = VIEW_PX - (list?.scrollTop ?? 0);
  if (this === list) return new DOMRect(0, 0, 0, VIEW_PX);
  const index = rows.indexOf(this);
  if (index < 0) return new DOMRect(0, end - rows.length * ROW_PX, 0, rows.length * ROW_PX);
  return new DOMRect(0, end - (rows.length - index) * ROW_PX, 0, ROW_PX);
}

beforeEach(() => {
  vi.spyOn(Element.prototype, 'getBoundingClientRect').mockImplementation(layOut);
  vi.stubGlobal(
    'ResizeObserver',
    class {
      observe() {}
      disconnect() {}
    },
  );
});
afterEach(() => {
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

const messages = (count: number) =>
  Array.from({ length: count }, (_, n) => ({ clientMsgID: `m${n}`, sendID: 'other', status: 2 }) as ImMessage);
const load = vi.fn(() => Promise.resolve(false));

interface ListProps {
  shown: ImMessage[];
  unreadID?: string;
  hasMoreOld?: boolean;
  selection?: object;
}

function List({ shown, unreadID = '', hasMoreOld = false, selection }: ListProps) {
  const { state, refs } = useListScroll({
    conversationID: 'chat',
    messages: shown,
    selfID: 'me',
    unreadID,
    hasMoreOld,
    hasMoreNew: false,
    onLoadOld: load,
    onLoadNewer: load,
    selection,
  });
  return (
    <main ref={refs.scroller}>
      <div ref={refs.content}>
        <div>
          {shown.slice(state.range.start, state.range.end).map(({ clientMsgID }) => (
            <p key={clientMsgID}>{clientMsgID}</p>
          ))}
        </div>
      </div>
    </main>
  );
}

const nextFrame = () => new Promise(requestAnimationFrame);

function openChat(count: number) {
  const { getByRole, rerender } = render(<List shown={messages(count)} />);
  const list = getByRole('main');
  return {
    list,
    /** within one frame: what the browser tells of a scroll, and what is done before anything is seen */
    scrollTo: (offset: number) =>
      act(async () => {
        list.scrollTop = offset;
        fireEvent.scroll(list);
        await nextFrame();
      }),
    receive: (total: number, unreadID = '') => rerender(<List shown={messages(total)} unreadID={unreadID} />),
    rest: () =>
      act(async () => {
        fireEvent(list, new Event('scrollend'));
        await nextFrame();
      }),
  };
}
const newest = () => [...document.querySelectorAll('p')].at(-1)?.textContent;

test('messages that came while the reader was at the bottom move nothing on the next way up', async () => {
  const { list, scrollTo, receive, rest } = openChat(60);
  await scrollTo(-200);
  await scrollTo(0);
  await rest();
  receive(63);
  await act(nextFrame);
  await scrollTo(-60);
  expect(list.scrollTop).toBe(-60);
  // a message that is deleted below the reader's is made up for
  await scrollTo(-400);
  receive(62);
  await act(nextFrame);
  expect(list.scrollTop).toBe(-400 + ROW_PX);
});

test('a message that comes just before the first movement away is told of does not push the rows up', async () => {
  const { list, scrollTo, receive } = openChat(60);
  await act(nextFrame);
  receive(61);
  await scrollTo(-100);
  expect(list.scrollTop).toBe(-100 - ROW_PX);
});

test('under a finger nothing moves; what came meanwhile shows when it is lifted', async () => {
  const { list, receive, rest } = openChat(60);
  fireEvent.touchStart(list, { touches: [{}] });
  receive(62);
  await rest();
  expect(newest()).toBe('m59');
  fireEvent.touchEnd(list, { touches: [] });
  await rest();
  expect(newest()).toBe('m61');
});

test('while messages are chosen nothing moves; what came meanwhile shows afterwards', async () => {
  const { rerender } = render(<List shown={messages(60)} selection={{}} />);
  for (const total of [61, 62]) {
    rerender(<List shown={messages(total)} selection={{}} />);
    await act(nextFrame);
    expect(newest()).toBe('m59');
  }
  rerender(<List shown={messages(62)} />);
  await act(nextFrame);
  expect(newest()).toBe('m61');
});

test('what comes after a long press shows, though its menu keeps the lift of the finger to itself', async () => {
  const { list, receive, rest } = openChat(60);
  fireEvent.touchStart(list, { touches: [{}] });
  document.addEventListener('touchend', (event) => event.stopPropagation(), { capture: true, once: true });
  fireEvent.touchEnd(list, { touches: [] });
  await rest();
  receive(62);
  expect(newest()).toBe('m61');
});

test('older messages that could not be loaded are asked for again by wheel and finger, later, and with the network', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const { onConnectFailed, onConnectSuccess } = useConnectionStore.getState();
  onConnectFailed();
  load.mockClear();
  const { getByRole } = render(<List shown={messages(5)} hasMoreOld />);
  await act(nextFrame);
  await act(nextFrame);
  expect(load).toHaveBeenCalledTimes(1);
  fireEvent.wheel(getByRole('main'), { deltaY: -100 });
  await act(nextFrame);
  expect(load).toHaveBeenCalledTimes(2);
  fireEvent.touchStart(getByRole('main'), { touches: [{}] });
  await act(nextFrame);
  expect(load).toHaveBeenCalledTimes(3);
  act(onConnectSuccess);
  await act(nextFrame);
  expect(load).toHaveBeenCalledTimes(4);
  // a line that was dead without having been lost
  await act(() => vi.advanceTimersByTimeAsync(10_000));
  await act(nextFrame);
  vi.useRealTimers();
  expect(load).toHaveBeenCalledTimes(5);
});

test('whoever comes back after hundreds of messages finds the first of them; a reader further up stays', async () => {
  const { getByText, queryByText, rerender, unmount } = render(<List shown={messages(60)} />);
  await act(nextFrame);
  rerender(<List shown={messages(300)} unreadID="m60" />);
  getByText('m60');
  unmount();

  const { scrollTo, receive } = openChat(60);
  await scrollTo(-200);
  receive(300, 'm100');
  await act(nextFrame);
  expect(queryByText('m100')).toBeNull();
});
