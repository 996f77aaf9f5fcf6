import { Clock } from 'lucide-react';
import { useCallback, useEffect, useState } from 'react';
import { createGenerationCounter } from '@/base/singleFlight';
import { useBarColors } from '@/mobile/shell/frame/barColors';
import { useRouteParams } from '@/mobile/shell/frame/pageContext';
import { pushPage, returnToPage } from '@/mobile/shell/frame/useNavStore';
import { AsyncView } from '@/ui/AsyncView';
import { SkeletonList } from '@/ui/Skeleton';
import { TopBar } from '@/ui/TopBar';
import { useTexts } from '@/ui/useTexts';
import { DepositDone, DepositPayView, NewDepositButton } from './DepositPayView';
import { type DepositOrder, depositOrderPhase, fetchDepositChannels, fetchDepositOrder } from './depositOrders';
import { WalletEmpty } from './WalletEmpty';
import { walletErrorKey } from './walletErrors';
import { WALLET_BARS, WALLET_PATHS } from './walletPaths';

type Loaded =
  | { status: 'loading' | 'closed' }
  | { status: 'done'; order: DepositOrder }
  | { status: 'error'; errorKey: string }
  | { status: 'ready'; order: DepositOrder; address: string };

async function loadPayment(orderID: string): Promise<Loaded> {
  try {
    const order = await fetchDepositOrder(orderID);
    const phase = depositOrderPhase(order, Date.now());
    if (phase === 'expired') return { status: 'closed' };
    // who has paid must not read that they have to pay again
    if (phase !== 'awaitingPayment') return { status: 'done', order };
    const { list } = await fetchDepositChannels();
    const address = list.find(({ channelID }) => channelID === order.channelID)?.address;
    if (!address) return { status: 'error', errorKey: 'errCodeWalletDepositChannelNotFound' };
    return { status: 'ready', order, address };
  } catch (error) {
    return { status: 'error', errorKey: walletErrorKey(error) };
  }
}

const renew = () => {
  if (!returnToPage(WALLET_PATHS.deposit)) pushPage(WALLET_PATHS.deposit);
};

/** An order from the history: how to pay it, or what became of it. */
export default function DepositPayPage() {
  const t = useTexts();
  const { orderID } = useRouteParams();
  const [loaded, setLoaded] = useState<Loaded>({ status: 'loading' });
  const [loads] = useState(createGenerationCounter);
  useBarColors(WALLET_BARS);

  const load = useCallback(async () => {
    const own = loads.bump();
    setLoaded({ status: 'loading' });
    const result = await loadPayment(orderID);
    if (loads.isCurrent(own)) setLoaded(result);
  }, [orderID, loads]);
  useEffect(() => {
    void load();
    return () => void loads.bump();
  }, [load, loads]);

  return (
    <>
      <TopBar back title={t('walletDeposit')} />
      {loaded.status === 'done' ? (
        <DepositDone order={loaded.order} />
      ) : loaded.status === 'closed' ? (
        <WalletEmpty
          icon={<Clock className="vq-icon" />}
          textKey="uirDepositPayClosed"
          testId="deposit-pay-closed"
          action={<NewDepositButton onClick={renew} />}
        />
      ) : (
        <main className="vq-scroll vq-warm" data-testid="deposit-pay-route">
          {loaded.status === 'ready' ? (
            <DepositPayView
              order={loaded.order}
              address={loaded.address}
              onSubmitted={(order) => setLoaded({ status: 'done', order })}
              onRenew={renew}
            />
          ) : (
            <AsyncView
              status={loaded.status}
              fill
              skeleton={<SkeletonList variant="contactSub" count={2} card />}
              errorTitleKey={loaded.status === 'error' ? loaded.errorKey : undefined}
              onRetry={() => void load()}
            />
          )}
        </main>
      )}
    </>
  );
}
