import { expect, test } from 'vitest';
import { sliderKeyValue, snapSliderValue } from './sliderRules';

const range = { min: 1, max: 5, step: 1 };

test.each([
  ['End', false, 5],
  ['Home', false, 1],
  ['PageUp', false, 4],
  ['ArrowRight', false, 4],
  ['ArrowRight', true, 2],
  ['ArrowUp', true, 4],
  ['Tab', false, null],
])('%s on 3, right to left: %s', (key, isRtl, expected) => {
  expect(sliderKeyValue(key, 3, range, isRtl)).toBe(expected);
});

test('values stay on the steps and within the ends', () => {
  expect(snapSliderValue(Number.NaN, range)).toBe(1);
  expect(snapSliderValue(9, range)).toBe(5);
  expect(snapSliderValue(0.26, { min: 0, max: 1, step: 0.1 })).toBe(0.3);
});
