/*
 * Drives the gate with fake timers and collects what it reports; it reports changes alone, so a
 * bar that stays hidden leaves the list empty.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createConnectionBarGate } from './ConnectionBar';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('the bar shows when a connection stays lost, and never before the first sync has ended', () => {
  const shown: boolean[] = [];
  const gate = createConnectionBarGate((isShown) => shown.push(isShown));
  gate.update('disconnected', false);
  vi.advanceTimersByTime(10_000);
  gate.update('disconnected', true);
  vi.advanceTimersByTime(2000);
  // Comes 2000 ms after the loss and cancels the timer of 3000 ms.
  gate.update('connected', true);
  vi.advanceTimersByTime(10_000);
  expect(shown).toEqual([]);

  gate.update('disconnected', true);
  vi.advanceTimersByTime(2000);
  // Still counts as lost and keeps the running timer, so 2000 and 1000 ms add up to the limit.
  gate.update('connecting', true);
  vi.advanceTimersByTime(1000);
  expect(shown).toEqual([true]);
  gate.update('syncing', true);
  expect(shown).toEqual([true, false]);
});
