import { Wallet } from 'lucide-react';
import type { ReactNode } from 'react';
import '@/ui/emptyBlock.css';
import { Screen } from '@/ui/Screen';
import { useTexts } from '@/ui/useTexts';
import './wallet.css';

interface WalletEmptyProps {
  icon: ReactNode;
  textKey: string;
  testId?: string;
  /** what can be done about it */
  action?: ReactNode;
}

/** A money page with nothing to show. */
export function WalletEmpty({ icon, textKey, testId = 'wallet-empty', action }: WalletEmptyProps) {
  const t = useTexts();
  return (
    <div className="vq-warm vq-moneydone">
      <Screen>
        <div className="vq-empty" role="status" data-testid={testId}>
          <span className="vq-empty__icon">{icon}</span>
          <h2 className="vq-empty__title">{t(textKey)}</h2>
          {action}
        </div>
      </Screen>
    </div>
  );
}

/** The wallet is not open to this user. */
export const WalletUnavailable = () => (
  <WalletEmpty icon={<Wallet className="vq-icon" />} textKey="errCodeWalletDisabled" testId="wallet-unavailable" />
);
