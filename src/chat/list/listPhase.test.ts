/*
 * Checks the two steps that decide what the chat list shows: the phase that follows from the
 * facts, and the holding back of phases that may soon pass. Times are passed in as numbers, so no
 * clock is needed.
 */
import { expect, test } from 'vitest';
import { conversationListPhaseOf, ListPhaseDebouncer } from './listPhase';

/**
 * An account known to have no chats; the cases below change only what they are about.
 */
const empty = { count: 0, loadFailed: false, loaded: true, connection: 'connected', settled: true } as const;

test.each([
  ['a stored list while still connecting', { ...empty, count: 3, loaded: false, connection: 'connecting' }, 'list'],
  ['nothing after the first sync', empty, 'empty'],
  ['nothing yet: the first sync runs', { ...empty, settled: false }, 'skeleton'],
  ['nothing yet: connecting', { ...empty, connection: 'connecting' }, 'skeleton'],
  ['offline without a stored list', { ...empty, loaded: false, connection: 'disconnected' }, 'empty'],
  ['no connection since the sign-in', { ...empty, connection: 'disconnected', settled: false }, 'failed'],
  ['a failed load', { ...empty, loadFailed: true }, 'failed'],
  ['a failed load behind a list', { ...empty, count: 3, loadFailed: true }, 'list'],
] as const)('%s', (_, facts, phase) => {
  expect(conversationListPhaseOf(facts)).toBe(phase);
});

test('"no chats" appears only when it lasts', () => {
  const debouncer = new ListPhaseDebouncer(800);
  expect(debouncer.update('skeleton', 0)).toEqual({ phase: 'skeleton' });
  // The hold counts from 100, and the interruption at 500 drops it. So 600 starts again with the
  // full 800 and ends at 1400.
  expect(debouncer.update('empty', 100)).toEqual({ phase: 'skeleton', recheckIn: 800 });
  expect(debouncer.update('skeleton', 500)).toEqual({ phase: 'skeleton' });
  expect(debouncer.update('empty', 600)).toEqual({ phase: 'skeleton', recheckIn: 800 });
  expect(debouncer.update('empty', 1400)).toEqual({ phase: 'empty' });
  expect(debouncer.update('list', 1401)).toEqual({ phase: 'list' });
  expect(debouncer.update('failed', 1500)).toEqual({ phase: 'failed' });
  // A shown failure is also kept for a while when loading starts again.
  expect(debouncer.update('skeleton', 1600)).toEqual({ phase: 'failed', recheckIn: 800 });
});
