// @vitest-environment jsdom
import { fireEvent, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { PinPad } from './PinPad';

test.each([
  ['one finger', '4+ 4- 1+ 1-', '41'],
  ['two quick thumbs', '4+ 1+ 1- 7+ 4- 7- 2+ 2-', '4172'],
  ['two thumbs that land in the same moment', '4,1+ 1- 4- 7+ 7-', '417'],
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
    const places = move.slice(0, -1).split(',');
    const comes = move.endsWith('+');
    down = comes ? [...down, ...places] : down.filter((other) => !places.includes(other));
    wereSeveral ||= down.length > 1;
    const changedTouches = places.map(fingerOn);
    for (const { target } of changedTouches) {
      const isLeftToBrowser = fireEvent[comes ? 'touchStart' : 'touchEnd'](target, {
        changedTouches,
        touches: down.map(fingerOn),
      });
      // only a finger that was alone all the time clicks
      if (down.length === 0 && isLeftToBrowser && !wereSeveral) fireEvent.click(target);
    }
    if (down.length === 0) wereSeveral = false;
  }
  expect(onDigit.mock.calls.join('')).toBe(typed);
});
