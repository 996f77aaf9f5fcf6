// @vitest-environment jsdom
import { fireEvent, render, screen } from '@testing-library/react';
import { useState } from 'react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { CallEndButton } from './CallParts';

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.runAllTimers();
  vi.useRealTimers();
});

/** A call that ends over its own record. */
function Chat({ onCallBack }: { onCallBack(): void }) {
  const [isCalling, setIsCalling] = useState(true);
  if (isCalling) return <CallEndButton labelKey="uirCallHangUp" onClick={() => setIsCalling(false)} />;
  return (
    <button type="button" onClick={onCallBack}>
      record
    </button>
  );
}

test.each([
  ['a slow second tap on "End" calls nobody back', 900, 300, 0],
  ['after a second the record can be tapped', 1100, 300, 1],
  ['what lies elsewhere can be tapped at once', 100, 200, 1],
])('%s', (_, waitMs, clientY, calls) => {
  const callBack = vi.fn();
  render(<Chat onCallBack={callBack} />);
  fireEvent.click(screen.getByRole('button'), { detail: 1, clientX: 300, clientY: 300 });
  vi.advanceTimersByTime(waitMs);
  fireEvent.click(screen.getByText('record'), { detail: 1, clientX: 300, clientY });
  expect(callBack).toHaveBeenCalledTimes(calls);
});
