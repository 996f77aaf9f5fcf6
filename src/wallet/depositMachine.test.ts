/*
 * Plays lists of events through depositReducer and checks the state and effects that come out,
 * with neither timers nor requests. The gen numbers in the events are counted by hand from how
 * often the events before them raise it. The cases cover debouncing, outdated answers, the single
 * resend after an expired quote, and refusals.
 */
import { expect, test } from 'vitest';
import {
  type DepositEffect,
  type DepositEvent,
  type DepositInput,
  depositReducer,
  INITIAL_DEPOSIT,
  quoteReadiness,
} from './depositMachine';
import type { DepositQuote } from './depositOrders';

const input: DepositInput = { coin: 'USDT', network: 'SOL', amountUnits: '150', isReady: true };
const quote = (quoteID: string) => ({ quoteID, coin: 'USDT', network: 'SOL', amountUnits: 150 }) as DepositQuote;

/** Runs events and gives the last state with all effects but the log. */
function play(...events: DepositEvent[]) {
  // Effects pile up over the whole run, so at(-1) is the last one that any event caused.
  const effects: DepositEffect[] = [];
  let state = INITIAL_DEPOSIT;
  for (const event of events) {
    const step = depositReducer(state, event);
    state = step.state;
    effects.push(...step.effects.filter(({ type }) => type !== 'log'));
  }
  return { state, effects };
}

const typed: DepositEvent = { type: 'inputChanged', input };
const refresh: DepositEvent = { type: 'refresh', input };
const submit: DepositEvent = { type: 'submit', input };
/**
 * Counts only if gen equals the state's: typed and refresh each raise it by one from 0, so after
 * both the matching answer is 2.
 */
const quoted = (gen: number, quoteID = 'q1'): DepositEvent => ({
  type: 'quoteResolved',
  gen,
  quote: quote(quoteID),
  input,
});
const failed = (code: number): DepositEvent => ({ type: 'submitFailed', code, input });

test('typing waits for a pause, then asks for one quote', () => {
  const { state, effects } = play(typed, typed, refresh, quoted(3));
  expect(effects.map(({ type }) => type)).toEqual([
    'startDebounce',
    'cancelDebounce',
    'startDebounce',
    'cancelDebounce',
    'requestQuote',
  ]);
  expect(state).toMatchObject({ phase: 'quoted', quote: { quoteID: 'q1' } });
});

test('an answer for what was typed before counts for nothing', () => {
  // The second typed raised gen to 3, so the answer numbered 2 is dropped.
  expect(play(typed, refresh, typed, quoted(2)).state).toMatchObject({ phase: 'idle', quote: null });
});

test('an expired quote is renewed and the order sent again, once', () => {
  const expired = [typed, refresh, quoted(2), submit, failed(20231)];
  expect(play(...expired).state).toMatchObject({ phase: 'quoting', submitInFlight: true, submitError: null });
  // The failure asked for a new quote under gen 3, and its answer sends the order as attempt 2.
  const again = play(...expired, quoted(3, 'q2'));
  expect(again.effects.at(-1)).toEqual({ type: 'submitOrder', quoteID: 'q2', attempt: 2 });
  const twice = play(...expired, quoted(3, 'q2'), failed(20231));
  expect(twice.state).toMatchObject({ phase: 'quoting', submitInFlight: false, submitError: 20231 });
  // The second failure asks for a quote under gen 4, but its answer sends no third order: the
  // request stays the last effect.
  expect(play(...expired, quoted(3, 'q2'), failed(20231), quoted(4)).effects.at(-1)?.type).toBe('requestQuote');
  expect(play(...expired, typed).state).toMatchObject({ retryAfterQuote: false, submitInFlight: false });
});

test('without a quote the order is placed all the same', () => {
  const noQuote: DepositEvent = { type: 'quoteFailed', gen: 2, input, error: '' };
  expect(play(typed, refresh, noQuote, submit).effects.at(-1)).toEqual({
    type: 'submitOrder',
    quoteID: '',
    attempt: 1,
  });
});

test.each([
  [20217, 'renewIdempotencyKey'],
  [20247, 'refetchChannels'],
])('a refusal with %i', (code, effect) => {
  const { state, effects } = play(typed, refresh, quoted(2), submit, failed(code));
  expect(effects.at(-1)?.type).toBe(effect);
  expect(state).toMatchObject({ phase: 'quoted', submitInFlight: false });
});

test('a quote that ends soon is renewed before it is used', () => {
  const { state } = play(typed, refresh, quoted(2));
  // At 1000 these quotes have 20 and 40 seconds left, on either side of the 30 second window.
  const at = (expiresAt: number) => quoteReadiness({ ...state, quote: { ...quote('q'), expiresAt } }, 1000);
  expect([at(21_000), at(41_000)]).toEqual(['refreshExpiring', 'ready']);
});
