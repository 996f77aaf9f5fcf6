// @vitest-environment jsdom
import { createEvent, fireEvent, render, screen } from '@testing-library/react';
import { useState } from 'react';
import { beforeEach, expect, test, vi } from 'vitest';
import { ignoreSecondTaps } from '@/ui/secondTaps';
import { CallEndButton } from './CallParts';

beforeEach(() => ignoreSecondTaps());

/** A call that ends over its own record. */
function Chat({ onCallBack }: { onCallBack(): void }) {
  const [isCalling, setIsCalling] = useState(true);
  if (!isCalling) {
    return (
      <button type="button" onClick={onCallBack}>
        record
      </button>
    );
  }
  return (
    <div className="vq-fslayer">
      <CallEndButton labelKey="uirCallHangUp" onClick={() => setIsCalling(false)} />
    </div>
  );
}

function tap(button: Element, timeStamp: number, clientY: number) {
  const click = createEvent.click(button, { detail: 1, clientX: 300, clientY });
  Object.defineProperty(click, 'timeStamp', { value: timeStamp });
  fireEvent(button, click);
}

test.each([
  ['a slow second tap on "End" calls nobody back', 1400, 300, 0],
  ['later the record can be tapped', 1600, 300, 1],
  ['what lies elsewhere can be tapped at once', 100, 200, 1],
])('%s', (_, afterMs, clientY, calls) => {
  const callBack = vi.fn();
  render(<Chat onCallBack={callBack} />);
  tap(screen.getByRole('button'), 5000, 300);
  tap(screen.getByText('record'), 5000 + afterMs, clientY);
  expect(callBack).toHaveBeenCalledTimes(calls);
});
