// @vitest-environment jsdom
import { fireEvent, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { useLongPress } from './pressShield';

const LONG_PRESS_MS = 500;
const finger = { touches: [{ clientX: 5, clientY: 5 }] };

function Cell({ onHold }: { onHold: () => void }) {
  return (
    <button type="button" {...useLongPress(onHold)}>
      Cell
    </button>
  );
}

test('the click of a long press is lost, the tap right after it is not', () => {
  vi.useFakeTimers();
  const onHold = vi.fn();
  const onTap = vi.fn();
  render(
    <>
      <Cell onHold={onHold} />
      <button type="button" onClick={onTap}>
        Other
      </button>
    </>,
  );
  const cell = screen.getByText('Cell');
  const other = screen.getByText('Other');

  fireEvent.touchStart(cell, finger);
  vi.advanceTimersByTime(LONG_PRESS_MS);
  expect(onHold).toHaveBeenCalledOnce();
  fireEvent.touchEnd(cell);
  // what the press has opened lies under the finger
  fireEvent.click(other);
  expect(onTap).not.toHaveBeenCalled();

  fireEvent.touchStart(cell, finger);
  vi.advanceTimersByTime(LONG_PRESS_MS);
  fireEvent.touchEnd(cell);
  fireEvent.touchStart(other, finger);
  fireEvent.touchEnd(other);
  fireEvent.click(other);
  expect(onTap).toHaveBeenCalledOnce();
  vi.useRealTimers();
});
