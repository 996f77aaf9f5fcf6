// @vitest-environment jsdom
import { fireEvent, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { PinPad } from './PinPad';

test.each([
  ['one finger', '4+ 4- 1+ 1-', '41'],
  ['two quick thumbs', '4+ 1+ 1- 7+ 4- 7- 2+ 2-', '4172'],
  ['a finger beside a resting palm', 'palm+ 4+ 4- 1+ 1- palm- 7+ 7-', '417'],
])('%s', (_, moves, typed) => {
  const onDigit = vi.fn();
  render(<PinPad onDigit={onDigit} onDelete={() => {}} />);
  const fingerOn = (place: string) => ({
    identifier: place.charCodeAt(0),
    target: screen.queryByTestId(`paypwd-key-${place}`) ?? document.body,
  });
  let down: string[] = [];
  let wereSeveral = false;
  for (const move of moves.split(' ')) {
    const place = move.slice(0, -1);
    const comes = move.endsWith('+');
    down = comes ? [...down, place] : down.filter((other) => other !== place);
    wereSeveral ||= down.length > 1;
    const finger = fingerOn(place);
    const isLeftToBrowser = fireEvent[comes ? 'touchStart' : 'touchEnd'](finger.target, {
      changedTouches: [finger],
      touches: down.map(fingerOn),
    });
    if (down.length > 0) continue;
    // only a finger that was alone all the time clicks
    if (isLeftToBrowser && !wereSeveral) fireEvent.click(finger.target);
    wereSeveral = false;
  }
  expect(onDigit.mock.calls.join('')).toBe(typed);
});
