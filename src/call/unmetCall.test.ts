import { expect, test, vi } from 'vitest';
import { type CallPhase, type CallRole, initialCallMachineState } from './callState';

const finished = vi.hoisted(() => [] as string[]);
vi.mock('./callApi', () => ({
  postCallFinish: async (callId: string, reason: string) => void finished.push(`${callId} ${reason}`),
}));
const stored = new Map<string, string>();
vi.stubGlobal('sessionStorage', {
  getItem: (key: string) => stored.get(key) ?? null,
  setItem: (key: string, value: string) => stored.set(key, value),
  removeItem: (key: string) => stored.delete(key),
});

const { endUnmetCall, noteUnmetCall } = await import('./unmetCall');

test.each<[string, CallRole, CallPhase[], string[]]>([
  ['answers', 'callee', ['ringingIn', 'connecting'], ['c1 missed']],
  ['calls', 'caller', ['dialing', 'ringingOut'], ['c1 cancelled']],
  // which comes again by itself
  ['rings', 'callee', ['ringingIn'], []],
  ['talks', 'callee', ['connecting', 'active'], []],
  ['has given up', 'caller', ['ringingOut', 'ended'], []],
])('a page that begins anew while it %s', (_, role, phases, expected) => {
  finished.length = 0;
  for (const phase of phases) noteUnmetCall({ ...initialCallMachineState.ui, callId: 'c1', role, phase });
  endUnmetCall();
  endUnmetCall();
  expect(finished).toEqual(expected);
});
