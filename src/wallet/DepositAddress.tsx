import { Copy } from 'lucide-react';
import { useReloadHold } from '@/store/reloadHold';
import { Button } from '@/ui/Button';
import { copyWithToast } from '@/ui/copyWithToast';
import { QrCodeView } from '@/ui/QrCodeView';
import { useTexts } from '@/ui/useTexts';
import { CoinNetworkBadge } from './CoinNetworkPicker';
import './depositAddress.css';

interface DepositAddressProps {
  coin: string;
  network: string;
  address: string;
}

/** Where to send the coins, for another app or another device. */
export function DepositAddress({ coin, network, address }: DepositAddressProps) {
  const t = useTexts();
  // whoever pays in another app finds the page again
  useReloadHold(true);
  return (
    <section className="vq-addr" data-testid="deposit-address-card">
      <div className="vq-addr__head">
        <h2>{t('uirDepositAddress')}</h2>
        <CoinNetworkBadge coin={coin} network={network} />
      </div>
      <span className="vq-addr__qr" data-testid="deposit-qr">
        <QrCodeView value={address} size={256} level="M" label={t('uirDepositAddress')} />
      </span>
      <div className="vq-addr__side">
        <p className="vq-addr__text" data-testid="deposit-address">
          {address}
        </p>
        <Button
          variant="secondary"
          size="sm"
          icon={<Copy className="vq-icon vq-icon--xs" />}
          onClick={() => void copyWithToast(address, 'uirDepositAddressCopied')}
          testId="deposit-copy"
        >
          {t('uirDepositCopyAddress')}
        </Button>
      </div>
    </section>
  );
}
