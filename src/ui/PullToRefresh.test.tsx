// @vitest-environment jsdom
import { fireEvent, render } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { PullToRefresh } from './PullToRefresh';
import { useLongPress } from './pressShield';

// Fake timers let the 600 ms of the long press pass at once.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function Row() {
  return <button type="button" {...useLongPress(() => {})} />;
}

test.each([
  ['a pull moves the list', 0, 'pulling'],
  ['a finger that goes on after a long press does not', 600, 'idle'],
])('%s', (_, heldMs, phase) => {
  const { container, getByRole } = render(
    <PullToRefresh onRefresh={() => {}}>
      <Row />
    </PullToRefresh>,
  );
  const row = getByRole('button');
  fireEvent.touchStart(row, { touches: [{ clientX: 0, clientY: 0 }] });
  vi.advanceTimersByTime(heldMs);
  // The first move, to 20, is past the 4 px slop and straight down, so it alone decides between
  // pull and no pull.
  for (const clientY of [20, 80]) fireEvent.touchMove(row, { touches: [{ clientX: 0, clientY }] });
  expect(container.querySelector('.vq-ptr')?.getAttribute('data-phase')).toBe(phase);
  // Comes after the check, because lifting the finger ends the pulling phase.
  fireEvent.touchEnd(row, { touches: [] });
});
