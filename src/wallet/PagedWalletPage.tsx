import { ReceiptText } from 'lucide-react';
import type { ReactNode } from 'react';
import { useBarColors } from '@/mobile/shell/frame/barColors';
import { AsyncView } from '@/ui/AsyncView';
import { ListSection } from '@/ui/ListSection';
import { PagedFooter } from '@/ui/PagedFooter';
import { PullToRefresh } from '@/ui/PullToRefresh';
import { SkeletonList } from '@/ui/Skeleton';
import { TopBar } from '@/ui/TopBar';
import { useTexts } from '@/ui/useTexts';
import './wallet.css';
import type { usePagedWallet } from './usePagedWallet';
import { WalletEmpty, WalletUnavailable } from './WalletEmpty';
import { WALLET_BARS } from './walletPaths';

interface PagedWalletPageProps {
  titleKey: string;
  emptyKey: string;
  /** begins the test IDs of the page's parts */
  name: string;
  emptyTestId: string;
  loaded: Omit<ReturnType<typeof usePagedWallet>, 'items'>;
  /** the rows */
  children: ReactNode;
}

/** A page that is one long list of the wallet. */
export function PagedWalletPage({ titleKey, emptyKey, name, emptyTestId, loaded, children }: PagedWalletPageProps) {
  const t = useTexts();
  const { status, paged, unavailable, errorKey, refresh, retry, loadMore } = loaded;
  useBarColors(WALLET_BARS);
  return (
    <>
      <TopBar back title={t(titleKey)} />
      {unavailable ? (
        <WalletUnavailable />
      ) : (
        <PullToRefresh onRefresh={refresh} scrollerClassName="vq-warm">
          {status === 'empty' ? (
            <WalletEmpty icon={<ReceiptText className="vq-icon" />} textKey={emptyKey} testId={emptyTestId} />
          ) : (
            <div className="vq-page__pad" data-testid={name}>
              <AsyncView
                status={status}
                slot={name}
                skeleton={<SkeletonList variant="contactSub" count={5} card />}
                errorTitleKey={errorKey ?? 'operationFailed'}
                onRetry={() => void retry()}
              >
                <PagedFooter status={paged} onLoadMore={() => void loadMore()} showEndLabel>
                  <ListSection inset="text">{children}</ListSection>
                </PagedFooter>
              </AsyncView>
            </div>
          )}
        </PullToRefresh>
      )}
    </>
  );
}
