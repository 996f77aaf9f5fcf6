/*
 * Lays out a wallet page that consists of one long list, for any item type. The props carry both
 * the description of the list, which usePagedWallet turns into items and states, and the way a row
 * is drawn, which goes on to RowBlocks. Pulling down and the retry button use the same refresh,
 * while the footer asks for further pages.
 */
import { ReceiptText } from 'lucide-react';
import { useBarColors } from '@/mobile/shell/frame/barColors';
import { AsyncView } from '@/ui/AsyncView';
import { ListSection } from '@/ui/ListSection';
import { PagedFooter } from '@/ui/PagedFooter';
import { PullToRefresh } from '@/ui/PullToRefresh';
import { SkeletonList } from '@/ui/Skeleton';
import { TopBar } from '@/ui/TopBar';
import { useTexts } from '@/ui/useTexts';
import './wallet.css';
import { RowBlocks, type RowBlocksProps } from './RowBlocks';
import { usePagedWallet, type WalletList } from './usePagedWallet';
import { WalletEmpty, WalletUnavailable } from './WalletEmpty';
import { WALLET_BARS } from './walletPaths';

/**
 * Takes in the options of the list and those of the rows, without items: these come from the hook
 * and cannot be passed in by the caller.
 */
interface PagedWalletPageProps<Item> extends WalletList<Item>, Omit<RowBlocksProps<Item>, 'items'> {
  titleKey: string;
  emptyKey: string;
  emptyTestId: string;
}

/** A page that is one long list of the wallet. */
export function PagedWalletPage<Item>(props: PagedWalletPageProps<Item>) {
  const { titleKey, emptyKey, name, emptyTestId, keyOf, renderRow, rowHeight } = props;
  const t = useTexts();
  // Unavailable replaces the whole body, including pull to refresh. An empty list is drawn inside
  // PullToRefresh instead of AsyncView, so that it can still be pulled to look for new entries.
  // The other states are left to AsyncView.
  const { items, status, more, unavailable, errorKey, refresh, loadMore } = usePagedWallet(props);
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
                errorTitleKey={errorKey}
                onRetry={() => void refresh()}
              >
                <PagedFooter status={more} onLoadMore={() => void loadMore()} showEndLabel>
                  <ListSection inset="text">
                    <RowBlocks items={items} keyOf={keyOf} renderRow={renderRow} rowHeight={rowHeight} />
                  </ListSection>
                </PagedFooter>
              </AsyncView>
            </div>
          )}
        </PullToRefresh>
      )}
    </>
  );
}
