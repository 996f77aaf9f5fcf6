import { expect, test } from 'vitest';
import { type CropView, centredView, panView, resizeView, shownSquare, zoomPercent, zoomView } from './cropView';

const PHOTO = { width: 4000, height: 3000 };
const SIDE = 300;
const start = centredView(PHOTO, SIDE);

test('a photo lies in the middle at first', () => {
  expect(start).toEqual({ scale: 0.1, x: -50, y: 0 });
  expect(zoomPercent(PHOTO, SIDE, start)).toBe(0);
});

test.each<[string, CropView, object]>([
  ['untouched', start, { left: 500, top: 0, side: 3000 }],
  ['pulled beyond its edge', panView(PHOTO, SIDE, start, 900, 900), { left: 0, top: 0, side: 3000 }],
  ['pulled beyond its other edge', panView(PHOTO, SIDE, start, -900, -900), { left: 1000, top: 0, side: 3000 }],
  ['made smaller than the stage', zoomView(PHOTO, SIDE, start, 0.2, 0, 0), { left: 500, top: 0, side: 3000 }],
  ['twice as large around the upper left', zoomView(PHOTO, SIDE, start, 2, 0, 0), { left: 500, top: 0, side: 1500 }],
  ['as large as it gets', zoomView(PHOTO, SIDE, start, 99, 150, 150), { left: 1625, top: 1125, side: 750 }],
])('a photo that is %s', (_, view, expected) => {
  expect(shownSquare(PHOTO, SIDE, view)).toEqual(expected);
});

test('a turned phone shows the same part', () => {
  const view = zoomView(PHOTO, SIDE, start, 2, 40, 200);
  expect(shownSquare(PHOTO, 500, resizeView(PHOTO, 500, view, SIDE))).toEqual(shownSquare(PHOTO, SIDE, view));
  expect(zoomPercent(PHOTO, SIDE, zoomView(PHOTO, SIDE, start, 99, 0, 0))).toBe(100);
});
