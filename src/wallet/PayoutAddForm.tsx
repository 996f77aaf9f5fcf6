import { useState } from 'react';
import { readErrCode } from '@/api/errorText';
import { setDeviceProtection } from '@/auth/deviceProtection';
import { serverNow } from '@/base/serverClock';
import { formatRoundedDuration } from '@/format/duration';
import { tMobile } from '@/i18n/i18n';
import { useReloadHold } from '@/store/reloadHold';
import { Button } from '@/ui/Button';
import { FieldFeedback, FieldFrame } from '@/ui/FieldFrame';
import { InlineNotice } from '@/ui/InlineNotice';
import { TextField } from '@/ui/TextField';
import { useExclusive } from '@/ui/useExclusive';
import { useTexts } from '@/ui/useTexts';
import './wallet.css';
import { CoinNetworkPicker } from './CoinNetworkPicker';
import type { PayoutAccount } from './walletApi';
import { type PayoutBook, savePayoutAccount } from './walletData';
import { WALLET_ERR, walletErrorField, walletErrorKey } from './walletErrors';

const PAYOUT_LABEL_MAX = 32;

function failureText(error: unknown, bookMax: number): string {
  const code = readErrCode(error);
  if (code === WALLET_ERR.payoutAccountLimit) {
    return tMobile('errCodeWalletPayoutAccountLimit', { v1: walletErrorField(error, 'max') ?? bookMax });
  }
  const allowedAt = code === WALLET_ERR.freshDevice ? (walletErrorField(error, 'allowedAt') ?? 0) : 0;
  if (allowedAt <= 0) return tMobile(walletErrorKey(error));
  setDeviceProtection(allowedAt);
  return tMobile('payPwdPayoutFreshDevice', { v1: formatRoundedDuration(allowedAt - serverNow()) });
}

interface PayoutAddFormProps {
  book: PayoutBook;
  onBusy: (busy: boolean) => void;
  onSaved: (account: PayoutAccount, existed: boolean) => void;
}

export function PayoutAddForm({ book, onBusy, onSaved }: PayoutAddFormProps) {
  const t = useTexts();
  const { coinNetworks, max } = book;
  const [coin, setCoin] = useState(coinNetworks[0]?.coin ?? '');
  const [network, setNetwork] = useState('');
  const [address, setAddress] = useState('');
  const [label, setLabel] = useState('');
  const [addressError, setAddressError] = useState('');
  const [error, setError] = useState('');
  const { busy, run } = useExclusive();
  // the address is copied in another app
  useReloadHold(true);
  const networks = coinNetworks.find((entry) => entry.coin === coin)?.networks ?? [];
  const isComplete = Boolean(coin && network && address.trim());

  const save = () =>
    run(async () => {
      setAddressError('');
      setError('');
      onBusy(true);
      try {
        const typed = address.replace(/\s/g, '');
        const saved = await savePayoutAccount({ coin, network, address: typed, label: label.trim() });
        onSaved(saved.account, saved.existed === true);
      } catch (failure) {
        console.warn('[payout] add failed', readErrCode(failure));
        if (readErrCode(failure) === WALLET_ERR.invalidPayoutAddress) setAddressError(t(walletErrorKey(failure)));
        else setError(failureText(failure, max));
      } finally {
        onBusy(false);
      }
    });

  return (
    <div className="vq-fsheet vq-moneyform" data-testid="payout-add-form">
      <CoinNetworkPicker
        coins={coinNetworks.map((entry) => entry.coin)}
        coin={coin}
        onCoin={(next) => {
          setCoin(next);
          setNetwork('');
          setAddressError('');
        }}
        networks={networks.map((value) => ({ value }))}
        network={network}
        onNetwork={(next) => {
          setNetwork(next);
          setAddressError('');
        }}
      />
      <FieldFrame band={<FieldFeedback id="payout-address-error" text={addressError} tone="error" />}>
        <TextField
          kind="id"
          label={t('uirPayoutAddressLabel')}
          placeholder={t('uirPayoutAddressPlaceholder')}
          autoComplete="off"
          error={Boolean(addressError)}
          errorId="payout-address-error"
          onChange={(text) => {
            setAddress(text);
            setAddressError('');
          }}
        />
      </FieldFrame>
      <TextField label={t('uirPayoutNoteLabel')} maxLength={PAYOUT_LABEL_MAX} autoComplete="off" onChange={setLabel} />
      <InlineNotice text={error} testId="payout-form-error" />
      <Button size="lg" block loading={busy} disabled={!isComplete} onClick={() => void save()} testId="payout-save">
        {t('save')}
      </Button>
    </div>
  );
}
