/*
 * Connects the pure deposit reducer to React, timers and the server. Each event goes through
 * dispatch, which stores the new state and then runs the effects the reducer asked for; their
 * answers come back as further events. What callbacks need after a wait lives in refs, because the
 * values of the render they began in may be outdated by then. Creating an order first gets a fresh
 * quote, then asks the user, and only then submits what was confirmed.
 */
import { useCallback, useEffect, useRef, useState } from 'react';
import { readErrCode } from '@/api/errorText';
import { serverNow } from '@/base/serverClock';
import { useLatest } from '@/base/useLatest';
import { formatCryptoAmount, formatMoney } from '@/format/money';
import { tMobile } from '@/i18n/i18n';
import { showConfirm } from '@/ui/feedback';
import { useExclusive } from '@/ui/useExclusive';
import { coinNetworkText } from './CoinNetworkPicker';
import {
  canSubmitDeposit,
  type DepositEffect,
  type DepositEvent,
  type DepositInput,
  depositReducer,
  hasEstimate,
  INITIAL_DEPOSIT,
  quoteMatches,
  quoteReadiness,
} from './depositMachine';
import { type DepositChannel, type DepositOrder, fetchDepositQuote, placeDepositOrder } from './depositOrders';
import { SumRows } from './SumRows';
import { makeIdempotencyKey } from './walletApi';
import { WALLET_ERR, walletErrorField, walletErrorKey } from './walletErrors';

/** "TEST-U…S-HERE": both ends of a long address */
const shortAddress = (address: string) =>
  address.length > 14 ? `${address.slice(0, 6)}…${address.slice(-6)}` : address;

function failureText(error: unknown, coin: string): string {
  const code = readErrCode(error);
  const unpaid = walletErrorField(error, 'unpaid');
  // The server's number of unpaid orders goes into the text; without it the general text for the
  // code is used.
  if (code === WALLET_ERR.tooManyDeposits && unpaid) return tMobile('finance.tooManyUnpaidDeposits', { v1: unpaid });
  // The field is used only when isLimit holds, so falling to maxUnits for other codes has no
  // effect. They get an empty v1.
  const field = code === WALLET_ERR.depositBelowMin ? 'minUnits' : 'maxUnits';
  const isLimit = code === WALLET_ERR.depositBelowMin || code === WALLET_ERR.depositAboveMax;
  const limit = isLimit ? walletErrorField(error, field) : undefined;
  return tMobile(walletErrorKey(error), { v1: formatCryptoAmount(limit, coin) ?? '' });
}

interface DepositFlowOptions {
  channel: DepositChannel | undefined;
  input: DepositInput;
  refetchChannels: () => void;
  /** receives the order and where its coins go */
  onOrder: (order: DepositOrder, address: string) => void;
}

/** Runs the machine of the deposit form: its timer, its requests and its question. */
export function useDepositFlow(options: DepositFlowOptions) {
  const { input } = options;
  const [state, setState] = useState(INITIAL_DEPOSIT);
  const [submitError, setSubmitError] = useState('');
  const latest = useLatest(options);
  // The same state as in useState, but current right after dispatch; code that runs between two
  // renders has to read this one.
  const machine = useRef(INITIAL_DEPOSIT);
  // Kept over repeated tries, so that the server can recognize the same order, until the reducer
  // asks for a new one.
  const key = useRef(makeIdempotencyKey('dp'));
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const settledWaiters = useRef<(() => void)[]>([]);
  const isClosed = useRef(false);
  /** What is ordered: the form may say something else before the answer comes. */
  const confirmed = useRef<{ place: DepositChannel; wanted: DepositInput }>(undefined);

  // Needs no dependencies since it reaches everything changeable through refs. Its identity
  // therefore stays the same, and the effects below do not run again on each render.
  const dispatch = useCallback((event: DepositEvent) => {
    const run = async (effect: DepositEffect): Promise<void> => {
      switch (effect.type) {
        case 'cancelDebounce':
          return clearTimeout(timer.current);
        case 'startDebounce':
          clearTimeout(timer.current);
          // The input is read when the timer fires, not when it starts, so the last typed amount
          // is quoted.
          timer.current = setTimeout(() => dispatch({ type: 'refresh', input: latest.current.input }), effect.ms);
          return;
        case 'requestQuote': {
          const { gen, coin, network, amountUnits } = effect;
          try {
            const quote = await fetchDepositQuote({ coin, network, amountUnits });
            // gen goes back with the answer, which lets the reducer tell an outdated request from
            // the current one.
            if (!isClosed.current) dispatch({ type: 'quoteResolved', gen, quote, input: latest.current.input });
          } catch (error) {
            const code = `${readErrCode(error) ?? ''}`;
            if (!isClosed.current) {
              dispatch({ type: 'quoteFailed', gen, error: code, input: latest.current.input });
            }
          }
          return;
        }
        case 'submitOrder': {
          // create fills this just before it submits; without it there is nothing the user agreed
          // to.
          if (!confirmed.current) return;
          const { place, wanted } = confirmed.current;
          try {
            const order = await placeDepositOrder({
              channelID: place.channelID,
              amountUnits: wanted.amountUnits ?? '0',
              // the one for a second try may be for what is chosen by now
              quoteID: quoteMatches(machine.current.quote, wanted) ? effect.quoteID : '',
              idempotencyKey: key.current,
            });
            if (isClosed.current) return;
            dispatch({ type: 'submitSucceeded' });
            latest.current.onOrder(order, place.address);
          } catch (error) {
            if (isClosed.current) return;
            // A failure without a code is passed on as 0. The text is skipped for a first expired
            // quote, as the reducer may try once more.
            const code = readErrCode(error) ?? 0;
            // the first one is renewed without a word
            if (code !== WALLET_ERR.quoteExpired || effect.attempt > 1) setSubmitError(failureText(error, place.coin));
            dispatch({ type: 'submitFailed', code, input: latest.current.input });
          }
          return;
        }
        case 'renewIdempotencyKey':
          key.current = makeIdempotencyKey('dp');
          return;
        case 'refetchChannels':
          return latest.current.refetchChannels();
        case 'log':
          if (effect.level === 'error') console.warn('[deposit]', effect.message);
      }
    };

    const step = depositReducer(machine.current, event);
    // Must come before the effects: run works synchronously up to its first await and reads
    // machine.current, for instance to match the quote.
    machine.current = step.state;
    setState(step.state);
    // Waiters go on only when no quote is under way and none is about to start. splice empties the
    // list first, so each is released once.
    if (!step.state.quoteInFlight && !step.state.debouncing) {
      for (const release of settledWaiters.current.splice(0)) release();
    }
    for (const effect of step.effects) void run(effect);
  }, []);

  const isFirst = useRef(true);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the input by its parts
  useEffect(() => {
    // Mounting is no change of the input; the machine is already in its initial state.
    if (isFirst.current) {
      isFirst.current = false;
      return;
    }
    setSubmitError('');
    dispatch({ type: 'inputChanged', input: latest.current.input });
  }, [dispatch, input.coin, input.network, input.amountUnits, input.isReady]);
  useEffect(() => {
    // Set again on every run, because React may clean up and repeat an effect on the same
    // component, and the ref would otherwise stay true.
    isClosed.current = false;
    return () => {
      isClosed.current = true;
      dispatch({ type: 'close' });
    };
  }, [dispatch]);

  /** A quote that is old, or not there yet, is waited for. */
  const freshenQuote = async () => {
    const now = () => quoteReadiness(machine.current, serverNow());
    // Dispatch is synchronous, so after a refresh this already sees the quote under way and waits;
    // otherwise the await passes at once.
    const settled = () =>
      now() === 'awaitInFlight' ? new Promise<void>((resolve) => settledWaiters.current.push(resolve)) : undefined;
    // An old quote is refreshed in round one and found ready in round two. If it still is not, one
    // more refresh follows, and then create goes on and leaves the decision to canSubmitDeposit.
    for (let round = 0; round < 2; round += 1) {
      const readiness = now();
      if (readiness === 'ready') return;
      if (readiness !== 'awaitInFlight') dispatch({ type: 'refresh', input: latest.current.input });
      await settled();
    }
  };

  const confirm = (place: DepositChannel, wanted: DepositInput) => {
    const { coin, network, amountUnits } = wanted;
    const { quote } = machine.current;
    // A quote for another amount or network is not shown as an estimate; the row then says that no
    // rate is available.
    const estimate =
      quoteMatches(quote, wanted) && hasEstimate(quote) ? formatMoney(quote.estMinor, quote.currency) : undefined;
    const rows = [
      { label: tMobile('uirDepositNetworkLabel'), value: coinNetworkText(coin, network) },
      { label: tMobile('uirDepositAmountLabel'), value: formatCryptoAmount(amountUnits, coin) ?? '—' },
      { label: tMobile('uirDepositAddress'), value: shortAddress(place.address) },
      { label: tMobile('uirDepositEstimate'), value: estimate ?? tMobile('uirDepositRateUnavailable') },
    ];
    return showConfirm({
      title: tMobile('uirDepositConfirmTitle'),
      okText: tMobile('uirDepositCreateBtn'),
      content: <SumRows rows={rows} lines={[tMobile('uirDepositEstimateOnly'), tMobile('uirDepositConfirmNote')]} />,
    });
  };

  const { busy: isCreating, run: runAlone } = useExclusive();
  const create = () =>
    runAlone(async () => {
      await freshenQuote();
      // Read after the wait, as the form may have changed. From here on these two values are used,
      // so the question and the order agree.
      const { channel: place, input: wanted } = latest.current;
      if (isClosed.current || !place || !canSubmitDeposit(machine.current, wanted)) return;
      dispatch({ type: 'enterConfirming' });
      const isConfirmed = await confirm(place, wanted);
      dispatch({ type: 'leaveConfirming' });
      if (!isConfirmed) return;
      // Has to precede the submit event, whose order effect starts inside dispatch and stops when
      // this is empty.
      confirmed.current = { place, wanted };
      setSubmitError('');
      dispatch({ type: 'submit', input: wanted });
    });

  // busy is off while the question is open, although create is still running. The submitting phase
  // is added because create ends without waiting for the order's answer.
  return {
    state,
    submitError,
    canSubmit: canSubmitDeposit(state, input),
    /** the question is about to come, or the order is on its way */
    busy: (isCreating && state.phase !== 'confirming') || state.phase === 'submitting',
    create: () => void create(),
  };
}
