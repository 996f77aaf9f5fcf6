// @vitest-environment jsdom
import { render } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { ErrorBoundary } from './ErrorBoundary';

function Part({ text }: { text: string }) {
  if (text === 'broken') throw new Error('cannot be drawn');
  return <i>{text}</i>;
}

const Guarded = ({ text }: { text: string }) => (
  <ErrorBoundary of={text} fallback="?">
    <Part text={text} />
  </ErrorBoundary>
);
const list = (first: string, second: string) => (
  <>
    <Guarded text={first} />
    <Guarded text={second} />
  </>
);

test('a part that cannot be drawn leaves its neighbour as it is, and gets a new try when it changes', () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const view = render(list('a', 'broken'));
  expect(view.container.textContent).toBe('a?');
  view.rerender(list('broken', 'b'));
  expect(view.container.textContent).toBe('?b');
});
