// @vitest-environment jsdom
import { act, fireEvent, render } from '@testing-library/react';
import { expect, test } from 'vitest';
import { Media } from './Media';

test('a picture that could not be loaded is tried again once the network is back', () => {
  const { container } = render(<Media fill thumbSrc="/object/photo.jpg" />);
  const picture = () => container.querySelector('img');
  const lost = picture();
  expect(lost).not.toBeNull();
  if (lost) fireEvent.error(lost);
  expect(picture()).toBeNull();
  act(() => void window.dispatchEvent(new Event('online')));
  expect(picture()?.src).toContain('/object/photo.jpg');
});
