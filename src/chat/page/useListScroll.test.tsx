// @vitest-environment jsdom
import { act, fireEvent, render } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ImMessage } from '@/im/types';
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
const load = () => Promise.resolve(false);

function List({ shown }: { shown: ImMessage[] }) {
  const { state, refs } = useListScroll({
    conversationID: 'chat',
    messages: shown,
    selfID: 'me',
    unreadID: '',
    hasMoreOld: false,
    hasMoreNew: false,
    onLoadOld: load,
    onLoadNewer: load,
  });
  return (
    <main ref={refs.scroller}>
      <div ref={refs.content}>
        {shown.slice(state.range.start, state.range.end).map(({ clientMsgID }) => (
          <p key={clientMsgID} />
        ))}
      </div>
    </main>
  );
}

test('messages that came while the reader was at the bottom move nothing on the next way up', async () => {
  const { getByRole, rerender } = render(<List shown={messages(60)} />);
  const list = getByRole('main');
  const scrollTo = (offset: number) =>
    act(async () => {
      list.scrollTop = offset;
      fireEvent.scroll(list);
      await new Promise(requestAnimationFrame);
    });
  await scrollTo(-200);
  await scrollTo(0);
  rerender(<List shown={messages(63)} />);
  await scrollTo(-60);
  expect(list.scrollTop).toBe(-60);
  // a message that is deleted below the reader's is made up for
  await scrollTo(-400);
  rerender(<List shown={messages(62)} />);
  expect(list.scrollTop).toBe(-400 + ROW_PX);
});
