// @vitest-environment jsdom
import { act, fireEvent, render } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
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

test('a large moving picture stands still until its place has grown, an ordinary one goes on', () => {
  let tellSize = () => {};
  vi.stubGlobal(
    'ResizeObserver',
    class {
      constructor(callback: () => void) {
        tellSize = callback;
      }
      observe() {}
      disconnect() {}
    },
  );
  vi.spyOn(HTMLElement.prototype, 'getBoundingClientRect').mockReturnValue(new DOMRect(0, 0, 120, 120));
  vi.spyOn(HTMLCanvasElement.prototype, 'getContext').mockReturnValue(null);
  const load = (side: number) => {
    const { container } = render(<Media fill thumbSrc={`/object/moving-${side}.gif`} />);
    const picture = container.querySelector('img');
    if (!picture) throw new Error('nothing is loaded');
    Object.defineProperties(picture, { naturalWidth: { value: side }, naturalHeight: { value: side } });
    fireEvent.load(picture);
    return () => container.querySelector('[data-shown]')?.localName;
  };
  expect(load(480)()).toBe('img');
  const shownAs = load(1000);
  expect(shownAs()).toBe('canvas');
  vi.spyOn(HTMLCanvasElement.prototype, 'clientWidth', 'get').mockReturnValue(240);
  act(tellSize);
  expect(shownAs()).toBe('img');
});
