/*
 * Opens a sheet in which an amount is entered for a transfer or a red packet, and hands the result
 * back through a promise. Each opening creates its own store; the fields write into it as text,
 * and the head, fields and foot share it through one MoneySheet object. The verdict on the input
 * is not stored: fields and foot each run checkForm over the current state, one for the error
 * text, the other for the send button. Currency, balance and limits are loaded side by side once
 * the sheet is open, and each fills its part of the store when it arrives. The promise settles on
 * the first of submission, closing or a failed currency.
 */
import { X } from 'lucide-react';
import { useEffect } from 'react';
import { createStore, type StoreApi, useStore } from 'zustand';
import { useRetryOnReconnect } from '@/base/useRetryOnReconnect';
import { MONEY_INT_DIGITS } from '@/format/amountInput';
import { currencyOf } from '@/format/currencies';
import { formatMinorUnits, formatMoney, moneyIssueText, parseMoneyInput, textLimitFromConfig } from '@/format/money';
import { tMobile } from '@/i18n/i18n';
import { subscribeWalletSignal } from '@/im/session/businessSignals';
import { askNow, queries } from '@/store/queries';
import { AmountEcho, AmountField } from '@/ui/AmountField';
import { Avatar } from '@/ui/Avatar';
import { Button } from '@/ui/Button';
import { ChoiceChips } from '@/ui/ChoiceChips';
import { showFormSheet } from '@/ui/feedback';
import { IconButton } from '@/ui/IconButton';
import { PacketIcon } from '@/ui/Icons';
import { Skeleton } from '@/ui/Skeleton';
import { TextField } from '@/ui/TextField';
import { useTexts } from '@/ui/useTexts';
import './moneyForm.css';
import { type MoneyRequest, type MoneySubmission, type PacketType, validateMoneyAmount } from './moneyRules';
import type { WalletConfig } from './walletApi';
import { knownWalletCurrency, requireWalletCurrency, walletConfig } from './walletCurrency';
import { askAvailableCents } from './walletData';

interface MoneyFormState {
  /** absent while it loads: until then nobody types an amount, which may be dollars taken for yen */
  currency: string | undefined;
  /** as typed */
  amount: string;
  /**
   * Digits as typed, perhaps empty. It becomes a number only when a group packet is sent.
   */
  count: string;
  text: string;
  type: PacketType;
  /** absent while it loads, null when that failed */
  balance: number | null | undefined;
  /**
   * Starts with what the query cache holds, and is null when nothing was cached and no answer has
   * come.
   */
  config: WalletConfig | null;
}

/**
 * What the parts of one open sheet have in common. The object stays the same while the sheet is
 * open; only the contents of form change.
 */
interface MoneySheet {
  request: MoneyRequest;
  /** asked for without an answer: perhaps paid already, and no longer in the balance */
  unansweredAmount?: string;
  form: StoreApi<MoneyFormState>;
  submit: (submission: MoneySubmission) => void;
  close: () => void;
}

/**
 * Joins the fixed request with the typed state and the decimals of the currency, and lets
 * validateMoneyAmount judge them. An amount that was asked for before without an answer is checked
 * with no balance: if 50 was perhaps paid out of 80, the 30 now left must not rule out repeating
 * the same 50. Any other amount is measured against the balance as usual.
 */
function checkForm({ request, unansweredAmount }: MoneySheet, { balance, currency, ...state }: MoneyFormState) {
  const entry = { ...request, ...state, decimals: currencyOf(currency).decimals };
  // The typed text is parsed first, because unansweredAmount is an amount in parsed form and not
  // what somebody typed.
  const isUnanswered = unansweredAmount !== undefined && parseMoneyInput(state.amount, currency) === unansweredAmount;
  return validateMoneyAmount({ ...entry, balanceCents: isUnanswered ? undefined : balance });
}

/**
 * Reads the balance into the store and handles a failed read itself, so callers can drop the
 * promise. After a failure a known 5000 stays 5000, while undefined becomes null, which brings up
 * the retry button and blocks sending.
 */
async function loadBalance({ form }: MoneySheet): Promise<void> {
  try {
    form.setState({ balance: await askAvailableCents() });
  } catch (error) {
    console.warn('[money] balance failed', error);
    // one that was read before still stands
    form.setState(({ balance }) => ({ balance: balance ?? null }));
  }
}

const titleOf = ({ mode, peer }: MoneyRequest) =>
  mode === 'packet' ? tMobile('redPacket') : tMobile('walletTransferTo', { v1: peer?.nickname ?? '' });

function MoneyHead({ sheet: { request, close } }: { sheet: MoneySheet }) {
  const t = useTexts();
  const { mode, peer } = request;
  return (
    <div className="vq-panel__head" data-vq-role="money-head">
      <IconButton label={t('cancel')} onClick={close} testId="money-close">
        <X className="vq-icon" />
      </IconButton>
      <h2 className="vq-panel__title vq-mhead">
        {mode === 'packet' ? (
          <span className="vq-mhead__seal">
            <PacketIcon className="vq-icon" />
          </span>
        ) : (
          peer && <Avatar size="sm" id={peer.userID} name={peer.nickname} src={peer.faceURL} />
        )}
        <span className="vq-cut">{titleOf(request)}</span>
      </h2>
    </div>
  );
}

/**
 * Shows the balance in one of three forms: a skeleton while it loads, a retry button after a
 * failure, or the formatted amount. A balance that arrives before the currency keeps the skeleton,
 * since without the currency it cannot be written correctly.
 */
function BalanceLine({ sheet }: { sheet: MoneySheet }) {
  const t = useTexts();
  const { balance, currency } = useStore(sheet.form);
  // Reloads by itself on reconnecting, but only while the last result is a failure.
  useRetryOnReconnect(balance === null, () => loadBalance(sheet));
  if (balance === undefined || (balance !== null && !currency)) {
    return (
      <span className="vq-moneyhint__wait" data-testid="money-balance-skeleton">
        <Skeleton shape="text" />
      </span>
    );
  }
  if (balance === null) {
    return (
      <button
        type="button"
        className="vq-moneyhint__retry"
        onClick={() => {
          // Back to undefined first, so that the skeleton replaces the button while the new read
          // is under way and a second tap has nothing to hit.
          sheet.form.setState({ balance: undefined });
          void loadBalance(sheet);
        }}
        data-testid="money-balance-retry"
      >
        {t('uirMoneyBalanceLoadFailed')}
      </button>
    );
  }
  return <span data-testid="money-balance">{t('uirMoneyBalance', { v1: formatMoney(balance, currency) })}</span>;
}

/**
 * The extra fields of a group packet: how the total is split and into how many parts. MoneyFields
 * decides whether an error belongs here and passes it in.
 */
function CountFields({ sheet, error }: { sheet: MoneySheet; error?: string }) {
  const t = useTexts();
  const { form } = sheet;
  const { type, config, count } = useStore(form);
  // Unknown until the config is there; the hint with the maximum is then left out rather than
  // shown with a gap.
  const most = config?.packetMaxCount;
  return (
    <>
      <div className="vq-field">
        <span className="vq-field__label" id="money-type">
          {t('uirPacketTypeLabel')}
        </span>
        <ChoiceChips
          ariaLabelledBy="money-type"
          items={[
            { value: 'lucky', label: t('walletPacketLucky') },
            { value: 'equal', label: t('walletPacketEqual') },
          ]}
          value={type}
          onChange={(next) => form.setState({ type: next as PacketType })}
        />
      </div>
      <AmountField
        isCount
        id="money-count"
        name="money-count"
        label={t('walletPacketCount')}
        decimals={0}
        unit={typeof most === 'number' ? t('uirPacketCountHint', { v1: most }) : undefined}
        defaultValue={count}
        error={error}
        onChange={(text) => form.setState({ count: text })}
      />
    </>
  );
}

function MoneyFields({ sheet }: { sheet: MoneySheet }) {
  const t = useTexts();
  const { request, form } = sheet;
  const isPacket = request.mode === 'packet';
  const state = useStore(form);
  // The amount field is keyed by this code. When the currency arrives, React mounts the field
  // anew, and it starts again from the amount in the store with the symbol and decimals that now
  // apply.
  const { currency } = state;
  const { symbol, decimals } = currencyOf(currency);
  const { error, limit } = checkForm(sheet, state);
  const issue = error && moneyIssueText(error, limit, currency);
  // Only for an amount above the balance: the balance is appended to the message, so the error
  // reads as the issue, a dot and what is available. In the other cases this is false and is
  // filtered out of the joined text.
  const balanceText = error === 'overBalance' && t('uirMoneyBalance', { v1: formatMoney(state.balance, currency) });
  const errorText = issue ? [t(issue.key, issue.values), balanceText].filter(Boolean).join(' · ') : undefined;
  // A wallet signal while the sheet is open reloads the balance. The arrow function returns what
  // subscribeWalletSignal gives back, which React runs as the cleanup when the sheet goes.
  useEffect(() => subscribeWalletSignal(() => void loadBalance(sheet)), [sheet]);
  // There is one error at a time, and this decides where it appears: under the count for a bad
  // number of packets, otherwise under the amount.
  const isCountError = error === 'packetCountMin' || error === 'packetCountMax';
  return (
    <div className="vq-moneysheet" data-vq-role="money-sheet" data-mode={request.mode} data-scene={request.scene}>
      <AmountField
        key={currency}
        id="money-amount"
        name="money-amount"
        label={t(isPacket ? 'walletPacketTotal' : 'uirTransferAmountLabel')}
        symbol={currency && symbol}
        decimals={decimals}
        disabled={!currency}
        intDigits={MONEY_INT_DIGITS}
        defaultValue={state.amount}
        error={isCountError ? undefined : errorText}
        helper={
          <span className="vq-moneyhint vq-num">
            {currency && decimals > 0 && <span>{t('uirMoneyDecimalsHint', { v1: decimals })}</span>}
            <BalanceLine sheet={sheet} />
          </span>
        }
        onChange={(amount) => form.setState({ amount })}
      />
      {isPacket && request.scene === 'group' && (
        <CountFields sheet={sheet} error={isCountError ? errorText : undefined} />
      )}
      <TextField
        id="money-text"
        name="money-text"
        label={t(isPacket ? 'uirPacketBlessingHint' : 'uirTransferRemarkHint')}
        placeholder={isPacket ? t('redPacketDefaultBlessing') : undefined}
        defaultValue={state.text}
        maxLength={textLimitFromConfig(state.config, request.mode)}
        unit="grapheme"
        counter={false}
        autoComplete="off"
        onChange={(text) => form.setState({ text })}
      />
    </div>
  );
}

/**
 * Echoes the amount and holds the send button. While the input does not pass the check, the echo
 * shows a muted zero, or a dash as long as the currency is unknown.
 */
function MoneyFoot({ sheet }: { sheet: MoneySheet }) {
  const t = useTexts();
  const { request, form } = sheet;
  const { mode, scene, peer } = request;
  const state = useStore(form);
  const { currency } = state;
  const { cents, canSubmit } = checkForm(sheet, state);
  // A failed balance (null) blocks sending on top of the check. One that is still loading is
  // undefined and does not block here, which leaves the decision to checkForm.
  const canSend = canSubmit && state.balance !== null;

  // Reads the store again at the moment of the tap and repeats the check, so what is sent is the
  // current state and not the one of the last render. The tests for cents and currency also narrow
  // the types for the submission.
  const send = () => {
    const now = form.getState();
    const check = checkForm(sheet, now);
    if (!check.canSubmit || !check.cents || now.balance === null || !now.currency) return;
    // Count and type are only entered for a group packet. With a typed count of "5" it sends 5 and
    // the chosen type; a transfer or a packet to one person sends 1 and 'equal', even though the
    // store starts out with 'lucky'.
    const isGroupPacket = mode === 'packet' && scene === 'group';
    sheet.submit({
      currency: now.currency,
      amountCents: check.cents,
      count: isGroupPacket ? Number(now.count) : 1,
      text: now.text.trim(),
      type: isGroupPacket ? now.type : 'equal',
    });
  };
  return (
    <div className="vq-moneyfoot" data-testid="money-foot">
      <div data-testid="money-echo">
        <AmountEcho
          text={(currency && formatMoney(canSubmit ? cents : 0, currency)) || '—'}
          muted={!canSubmit}
          sub={mode === 'transfer' ? t('uirTransferToPerson', { v1: peer?.nickname ?? '' }) : undefined}
        />
      </div>
      <Button size="lg" block disabled={!canSend} onClick={send} testId="money-send">
        {t(mode === 'packet' ? 'walletSend' : 'uirTransferSubmit')}
      </Button>
    </div>
  );
}

/** Null when it is closed, or when another layer was open. Fails when the currency cannot be learned. */
export function openMoneyForm(
  request: MoneyRequest,
  previous: MoneySubmission | null,
  unansweredAmount?: string,
): Promise<MoneySubmission | null> {
  return new Promise((resolve, reject) => {
    // Often known already, and then the amount can be typed at once. If not, the field stays
    // disabled until requireWalletCurrency answers below.
    const currency = knownWalletCurrency();
    // A previous submission fills the form again, so that a failed attempt need not be retyped.
    // Its count is taken over for groups only: 5 becomes "5", while a packet to one person leaves
    // the field empty instead of showing its fixed 1.
    const form = createStore<MoneyFormState>()(() => ({
      currency,
      amount: (previous?.amountCents && formatMinorUnits(previous.amountCents, currency)) || '',
      count: previous && previous.count > 0 && request.scene === 'group' ? `${previous.count}` : '',
      text: previous?.text ?? '',
      type: previous?.type ?? 'lucky',
      balance: undefined,
      config: queries.getQueryData(walletConfig.queryKey) ?? null,
    }));
    const sheet: MoneySheet = {
      request,
      unansweredAmount,
      form,
      // Resolve has to come before close. Closing leads to onClose, which resolves with null, and
      // a promise keeps its first result; the other way round the submission could be lost.
      submit: (submission) => {
        resolve(submission);
        handle.close();
      },
      // Wrapped in a function because handle is only assigned further down; by the time somebody
      // taps, it exists.
      close: () => handle.close(),
    };
    // The amount gets the focus only if the currency is known, as a disabled field cannot take it.
    // Otherwise the focus goes to ':self'.
    const handle = showFormSheet({
      ariaLabel: titleOf(request),
      header: <MoneyHead sheet={sheet} />,
      content: <MoneyFields sheet={sheet} />,
      footer: <MoneyFoot sheet={sheet} />,
      initialFocus: currency ? '#money-amount' : ':self',
      onClose: () => resolve(null),
    });
    // Nothing was shown, so none of the loads below are started.
    if (!handle.opened) return resolve(null);
    // A currency that is already in the store is kept, so the keyed amount field is not mounted
    // anew while somebody types in it.
    requireWalletCurrency().then(
      (code) => form.getState().currency ?? form.setState({ currency: code }),
      (error) => {
        // Rejected before closing for the same reason as in submit: onClose would otherwise answer
        // null and hide the failure. If the sheet was closed earlier, the promise has settled and
        // this has no effect.
        reject(error);
        handle.close();
      },
    );
    void loadBalance(sheet);
    // what was known of the limits still stands
    askNow(walletConfig).then(
      (config) => form.setState({ config }),
      () => {},
    );
  });
}
