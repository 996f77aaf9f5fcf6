/*
 * Decides each step from a typed amount to a placed order as a pure function: depositReducer takes
 * the state and an event and returns the next state with a list of effects for the caller to carry
 * out. Typing starts a debounce, a refresh asks for a quote, and the answer comes back as another
 * event bearing the gen it was asked under. An order refused because its quote expired waits for a
 * new quote and is sent once more. Clock time is passed in, and no timer or request runs here.
 */
import { toBigInt } from '@/format/money';
import type { DepositQuote } from './depositOrders';
import { WALLET_ERR } from './walletErrors';

const DEBOUNCE_MS = 400;
/** A quote that ends within this time is renewed before it is used. */
const REFRESH_WINDOW_MS = 30_000;

/** The request changed, or its payment was counted or malformed: the next one is another. */
const RENEWS_KEY: readonly number[] = [
  WALLET_ERR.idempotencyMismatch,
  WALLET_ERR.depositTxCredited,
  WALLET_ERR.depositTxHashInvalid,
];

/** What the form says now. */
export interface DepositInput {
  coin: string;
  network: string;
  /** 10^-8 coin as a decimal text */
  amountUnits?: string;
  /** a place to send to, and an amount within its limits */
  isReady: boolean;
}

/**
 * "quoted" means that the quote has settled, even if it failed and there is none.
 */
type Phase = 'idle' | 'quoting' | 'quoted' | 'confirming' | 'quoteStale' | 'submitting' | 'done';

export interface DepositState {
  phase: Phase;
  /** raised by every change of the input: an answer for an older one counts for nothing */
  gen: number;
  /** the one that matches the input */
  quote: DepositQuote | null;
  /**
   * Cleared by the answer of the current gen, by a change of the input or by closing; an older
   * answer leaves it alone.
   */
  quoteInFlight: boolean;
  debouncing: boolean;
  /**
   * Stays true while an expired quote is being renewed, though the phase is then "quoting", so a
   * second submit is refused in that time too.
   */
  submitInFlight: boolean;
  /** the order is sent again as soon as the next quote has settled */
  retryAfterQuote: boolean;
  /**
   * 1 for the first sending, 2 for the one after an expired quote; failSubmission resends only
   * from 1.
   */
  attempt: number;
  submitError: number | null;
}

export const INITIAL_DEPOSIT: DepositState = {
  phase: 'idle',
  gen: 0,
  quote: null,
  quoteInFlight: false,
  debouncing: false,
  submitInFlight: false,
  retryAfterQuote: false,
  attempt: 0,
  submitError: null,
};

export type DepositEvent =
  | { type: 'inputChanged' | 'refresh' | 'submit'; input: DepositInput }
  | { type: 'quoteResolved'; gen: number; quote: DepositQuote; input: DepositInput }
  | { type: 'quoteFailed'; gen: number; input: DepositInput; error: string }
  | { type: 'submitFailed'; code: number; input: DepositInput }
  | { type: 'enterConfirming' | 'leaveConfirming' | 'submitSucceeded' | 'close' };

export type DepositEffect =
  | { type: 'cancelDebounce' | 'renewIdempotencyKey' | 'refetchChannels' }
  | { type: 'startDebounce'; ms: number }
  | { type: 'requestQuote'; gen: number; coin: string; network: string; amountUnits: string }
  | { type: 'submitOrder'; quoteID: string; attempt: number }
  | { type: 'log'; level: 'info' | 'error'; message: string };

interface Step {
  state: DepositState;
  effects: DepositEffect[];
}

// Rules

export function quoteMatches(quote: DepositQuote | null, input: DepositInput): quote is DepositQuote {
  // The form holds text and the quote a number, so both become bigint first: "150" matches 150.
  const amount = toBigInt(input.amountUnits);
  if (!quote || amount === undefined) return false;
  return toBigInt(quote.amountUnits) === amount && quote.coin === input.coin && quote.network === input.network;
}

const quoteIDFor = (quote: DepositQuote | null, input: DepositInput) =>
  quoteMatches(quote, input) ? (quote.quoteID ?? '') : '';

export const hasEstimate = ({ estMinor, priceUsdE8, fxE8 }: DepositQuote) =>
  estMinor !== undefined && priceUsdE8 !== undefined && fxE8 !== undefined;

/**
 * A quote without an expiry, or with 0, never counts as expiring. With exactly 30 seconds left it
 * already does.
 */
const isExpiring = (quote: DepositQuote | null, now: number) =>
  Boolean(quote?.expiresAt && quote.expiresAt > 0 && quote.expiresAt - now <= REFRESH_WINDOW_MS);

const isBusy = ({ phase }: DepositState) => phase === 'submitting' || phase === 'done';

export const canSubmitDeposit = (state: DepositState, input: DepositInput) => !isBusy(state) && input.isReady;

/** Whether the quote can be used for an order as it is. */
export function quoteReadiness(state: DepositState, now: number) {
  // During the debounce no quote has been requested for the input yet, so there is no answer to
  // wait for.
  if (state.debouncing) return 'refreshNow';
  if (state.quoteInFlight) return 'awaitInFlight';
  return isExpiring(state.quote, now) ? 'refreshExpiring' : 'ready';
}

// Steps

const stay = (state: DepositState, ...effects: DepositEffect[]): Step => ({ state, effects });

const stopDebounce = ({ debouncing }: DepositState): DepositEffect[] =>
  debouncing ? [{ type: 'cancelDebounce' }] : [];

function requestQuote(state: DepositState, { coin, network, amountUnits, isReady }: DepositInput): Step {
  // Without a usable amount nothing changes: a running debounce goes on and gen stays.
  if (!isReady || !amountUnits) return stay(state);
  const gen = state.gen + 1;
  return stay(
    { ...state, gen, quote: null, phase: 'quoting', quoteInFlight: true, debouncing: false },
    ...stopDebounce(state),
    { type: 'requestQuote', gen, coin, network, amountUnits },
  );
}

/** An order that waited for a new quote is sent again, also when there is none. */
function continueAfterQuote(state: DepositState, input: DepositInput, ...before: DepositEffect[]): Step {
  if (!state.retryAfterQuote) return stay(state, ...before);
  // Goes from 1 to 2, so another expired quote no longer leads to a resend.
  const attempt = state.attempt + 1;
  return stay({ ...state, attempt, phase: 'submitting', retryAfterQuote: false }, ...before, {
    type: 'submitOrder',
    quoteID: quoteIDFor(state.quote, input),
    attempt,
  });
}

function changeInput(state: DepositState, input: DepositInput): Step {
  // While an order is being sent, or once it is done, the phase is kept, so the reply to that
  // order still finds "submitting" and is handled.
  const busy = isBusy(state);
  // The order waiting for a quote was for the old input, so it is given up. submitInFlight has to
  // fall with it, or every later submit would be refused.
  const dropsRetry = state.retryAfterQuote && !busy;
  const startsDebounce = input.isReady && !busy;
  const effects = stopDebounce(state);
  if (dropsRetry) {
    effects.unshift({ type: 'log', level: 'info', message: 'deposit silent requote aborted by input change' });
  }
  if (startsDebounce) effects.push({ type: 'startDebounce', ms: DEBOUNCE_MS });
  return stay(
    {
      ...state,
      gen: state.gen + 1,
      quote: null,
      quoteInFlight: false,
      debouncing: startsDebounce,
      phase: busy ? state.phase : 'idle',
      retryAfterQuote: dropsRetry ? false : state.retryAfterQuote,
      submitInFlight: dropsRetry ? false : state.submitInFlight,
    },
    ...effects,
  );
}

function failSubmission(state: DepositState, code: number, input: DepositInput): Step {
  // A failure counts only while its order is being sent; in another phase it changes nothing.
  if (state.phase !== 'submitting') return stay(state);
  if (code === WALLET_ERR.quoteExpired && state.attempt === 1) {
    const waiting: DepositState = { ...state, phase: 'quoteStale', retryAfterQuote: true };
    // When the input is not ready, requestQuote would ask for nothing and no answer would ever
    // come, so the order goes on at once instead of waiting.
    return input.isReady ? requestQuote(waiting, input) : continueAfterQuote(waiting, input);
  }
  const log: DepositEffect = { type: 'log', level: 'error', message: `deposit order failed: ${code}` };
  const failed: DepositState = { ...state, submitInFlight: false, retryAfterQuote: false, submitError: code };
  if (code === WALLET_ERR.quoteExpired) {
    // The second expiry in a row: a new quote is fetched, but with retryAfterQuote false it only
    // replaces the old one. The error stays set and the next order takes another submit.
    const { state: next, effects } = requestQuote({ ...failed, phase: 'quoteStale' }, input);
    return stay(next, log, ...effects);
  }
  const effects: DepositEffect[] = [log];
  if (RENEWS_KEY.includes(code)) effects.push({ type: 'renewIdempotencyKey' });
  if (code === WALLET_ERR.depositCoinDisabled) effects.push({ type: 'refetchChannels' });
  // Back to "quoted", from where the order can be submitted again.
  return stay({ ...failed, phase: 'quoted' }, ...effects);
}

/** From typing an amount to an order: what happens next, and what has to be done for it. */
export function depositReducer(state: DepositState, event: DepositEvent): Step {
  switch (event.type) {
    case 'inputChanged':
      return changeInput(state, event.input);
    case 'refresh':
      return requestQuote(state, event.input);
    case 'quoteResolved': {
      if (event.gen !== state.gen) return stay(state);
      // An answer that does not fit the input is treated like none: the phase still becomes
      // "quoted" and a waiting order still goes out.
      const quote = quoteMatches(event.quote, event.input) ? event.quote : null;
      return continueAfterQuote({ ...state, quote, phase: 'quoted', quoteInFlight: false }, event.input);
    }
    case 'quoteFailed': {
      const log: DepositEffect = { type: 'log', level: 'error', message: `deposit quote failed: ${event.error}` };
      // A failure of an older request is logged, but leaves the state as it is.
      if (event.gen !== state.gen) return stay(state, log);
      return continueAfterQuote({ ...state, quote: null, phase: 'quoted', quoteInFlight: false }, event.input, log);
    }
    case 'enterConfirming':
      // Entered from "quoted" only. A change of the input sets the phase to "idle" and so ends the
      // confirming as well.
      return stay(state.phase === 'quoted' ? { ...state, phase: 'confirming' } : state);
    case 'leaveConfirming':
      return stay(state.phase === 'confirming' ? { ...state, phase: 'quoted' } : state);
    case 'submit':
      // canSubmitDeposit looks at the phase and the input; submitInFlight also covers the wait for
      // a renewed quote.
      if (state.submitInFlight || !canSubmitDeposit(state, event.input)) return stay(state);
      return stay(
        { ...state, phase: 'submitting', submitInFlight: true, submitError: null, attempt: 1, retryAfterQuote: false },
        { type: 'submitOrder', quoteID: quoteIDFor(state.quote, event.input), attempt: 1 },
      );
    case 'submitSucceeded':
      if (state.phase !== 'submitting') return stay(state);
      return stay(
        { ...state, phase: 'done', submitInFlight: false, retryAfterQuote: false },
        { type: 'renewIdempotencyKey' },
      );
    case 'submitFailed':
      return failSubmission(state, event.code, event.input);
    case 'close':
      // Raising gen makes a quote still on its way count for nothing. The phase is kept, so the
      // result of an order being sent is still taken in.
      return stay({ ...state, gen: state.gen + 1, quoteInFlight: false, debouncing: false }, ...stopDebounce(state));
  }
}
