/*
 * Checks the rules behind text fields, code fields, arrow keys and long lists through plain
 * functions, without rendering anything. The debounced query is the one that needs the fake clock;
 * the composition test passes its times in by hand.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { codeDigits } from './CodeField';
import { createCompositionState, enterSubmits, reduceComposition } from './composition';
import { createDebouncedQuery } from './debouncedQuery';
import { windowRange } from './listWindow';
import { arrowKeyStep, nextEnabledIndex } from './rovingFocus';

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

test('a text written during a composition waits for its end', () => {
  let { state } = reduceComposition(createCompositionState(), { type: 'start' });
  const held = reduceComposition(state, { type: 'write', value: 'new' });
  expect(held.write).toBeNull();
  const end = reduceComposition(held.state, { type: 'end', at: 1000 });
  expect(end.write).toBe('new');
  state = end.state;
  const enter = { key: 'Enter', shiftKey: false, isComposing: false, keyCode: 13 };
  // The composition ended at 1000, so an Enter at 1010 falls within the 50 ms in which it only
  // confirms; at 2000 it submits.
  expect(enterSubmits(enter, state, 1010)).toBe(false);
  expect(enterSubmits(enter, state, 2000)).toBe(true);
  // Key code 229 marks a key that the input method is handling, even when `isComposing` is false.
  expect(enterSubmits({ ...enter, keyCode: 229 }, state, 2000)).toBe(false);
  expect(enterSubmits({ ...enter, shiftKey: true }, state, 2000)).toBe(false);
});

test('typing becomes one query after a pause, an empty field one at once', () => {
  const onQuery = vi.fn();
  let onSubmit: ((text: string) => void) | undefined;
  const query = createDebouncedQuery({ initial: '', getDelay: () => 300, onQuery, getSubmit: () => onSubmit });
  for (const text of ['a', 'ab', 'abc']) query.input(text);
  vi.advanceTimersByTime(299);
  expect(onQuery).not.toHaveBeenCalled();
  vi.advanceTimersByTime(1);
  // The added blank is trimmed away, so the query equals the last one and is not sent again.
  query.input('abc ');
  vi.advanceTimersByTime(1000);
  expect(onQuery.mock.calls).toEqual([['abc']]);
  query.input('x');
  // Clearing drops the waiting "x" and sends the empty query without a pause.
  query.clear();
  expect(onQuery).toHaveBeenLastCalledWith('');
  // The handler is looked up at each submit, so one assigned after creation is still found.
  onSubmit = vi.fn();
  query.submit(' lin ');
  vi.advanceTimersByTime(1000);
  expect(onSubmit).toHaveBeenCalledWith('lin');
  // The submitted text went to `onSubmit` alone; the two queries are "abc" and the empty one.
  expect(onQuery).toHaveBeenCalledTimes(2);
  query.input('late');
  query.dispose();
  vi.advanceTimersByTime(1000);
  expect(onQuery).toHaveBeenCalledTimes(2);
});

test('codes are read as digits, however they are pasted', () => {
  // Full-width digits are converted, separators dropped, and everything after the sixth digit cut
  // off.
  expect(codeDigits('12 34-５６ 78', 6)).toBe('123456');
  expect(codeDigits('123', 0)).toBe('');
});

test('arrow keys skip what is disabled and go around the end', () => {
  const enabled = [true, false, true];
  expect(nextEnabledIndex(enabled, 0, arrowKeyStep('ArrowDown', false))).toBe(2);
  expect(nextEnabledIndex(enabled, 2, arrowKeyStep('ArrowDown', false))).toBe(0);
  expect(nextEnabledIndex(enabled, 0, arrowKeyStep('ArrowRight', true))).toBe(2);
  // With nothing enabled the answer is -1, not the present index.
  expect(nextEnabledIndex([false, false], 0, 1)).toBe(-1);
});

test('a group renders the rows near the visible area, and never too many', () => {
  const group = { headHeight: 30, rowHeight: 50, count: 500, visibleHeight: 700 };
  expect(windowRange({ ...group, groupTop: 0 })).toEqual({ start: 0, end: 28 });
  // The rows begin at -5000, so row 100 is the first in view. 700 pixels hold 14 rows, and as many
  // are added on both sides: 86 to 128.
  expect(windowRange({ ...group, groupTop: -5030 })).toEqual({ start: 86, end: 128 });
  expect(windowRange({ ...group, groupTop: 3000 })).toEqual({ start: 0, end: 0 });
  // The same margins would give about 120 rows here, so this checks the upper limit.
  const tall = windowRange({ ...group, visibleHeight: 2000, groupTop: -10_000 });
  expect(tall.end - tall.start).toBeLessThanOrEqual(60);
});
