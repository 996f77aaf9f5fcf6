/*
 * Lists the saved payout addresses, where they can be added and removed, or chosen when the page
 * was opened with a pick request. The book comes from one query, and rows and add bar are drawn
 * from it. A choice is settled under the request ID of the route, and leaving the page disposes of
 * that request. A newly saved address is remembered by its ID until its row has shown the
 * highlight.
 */
import { Trash2, Wallet } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { useAnswer } from '@/components/useAnswer';
import { tMobile } from '@/i18n/i18n';
import { useBarColors } from '@/mobile/shell/frame/barColors';
import { useRouteParams } from '@/mobile/shell/frame/pageContext';
import { AsyncView } from '@/ui/AsyncView';
import { BottomBar } from '@/ui/BottomBar';
import { Button } from '@/ui/Button';
import { type FormSheetHandle, showConfirm, showFormSheet, showToast } from '@/ui/feedback';
import { IconButton } from '@/ui/IconButton';
import { ListSection } from '@/ui/ListSection';
import { SkeletonList } from '@/ui/Skeleton';
import { TopBar } from '@/ui/TopBar';
import { useHighlight } from '@/ui/useHighlight';
import { useTexts } from '@/ui/useTexts';
import './wallet.css';
import { coinNetworkText } from './CoinNetworkPicker';
import { PayeeRow } from './PayeeRow';
import { PayoutAddForm } from './PayoutAddForm';
import { disposePayoutPick, readPayoutPick, settlePayoutPick } from './payoutPick';
import { WalletEmpty, WalletUnavailable } from './WalletEmpty';
import type { PayoutAccount } from './walletApi';
import { deletePayoutAccount, maskPayoutAddress, type PayoutBook, payoutBook } from './walletData';
import { isWalletUnavailable, walletErrorKey } from './walletErrors';
import { WALLET_BARS } from './walletPaths';

/**
 * Asks before removing, and shows coin, network and masked address so that it is clear which entry
 * goes. The ID is split off for the deletion and put back for maskPayoutAddress, which takes a
 * whole account.
 */
const confirmRemoval = ({ accountID, ...account }: PayoutAccount) =>
  showConfirm({
    title: tMobile('uirPayoutRemoveTitle'),
    content: [
      tMobile('uirPayoutRemoveHint'),
      '',
      `${coinNetworkText(account.coin, account.network)}  ${maskPayoutAddress({ accountID, ...account })}`,
    ].join('\n'),
    okText: tMobile('uirPayoutRemove'),
    danger: true,
    // The deletion runs as part of the dialog, and a failure is worded by errorText there. The
    // caller therefore needs only the final result.
    onConfirm: () => deletePayoutAccount(accountID),
    errorText: (failure) => tMobile(walletErrorKey(failure)),
  });

interface AddressRowProps {
  account: PayoutAccount;
  isNew: boolean;
  onNewSeen: () => void;
  /**
   * Present only while an address is being chosen; without it the row cannot be tapped, though it
   * can still be removed.
   */
  onPick?: () => void;
  onRemove: () => void;
}

function AddressRow({ account, isNew, onNewSeen, onPick, onRemove }: AddressRowProps) {
  const t = useTexts();
  // Once the highlight has been seen, onNewSeen empties the remembered ID in the page, so the row
  // does not light up again.
  const highlight = useHighlight(isNew, onNewSeen);
  return (
    <PayeeRow
      account={account}
      highlight={highlight}
      onClick={onPick}
      testId="payout-row"
      end={
        <span className="vq-payee__remove">
          <IconButton label={t('uirPayoutRemove')} onClick={onRemove} testId="payout-remove">
            <Trash2 className="vq-icon" />
          </IconButton>
        </span>
      }
    />
  );
}

function AddBar({ book, onAdd }: { book: PayoutBook; onAdd: () => void }) {
  const t = useTexts();
  // A maximum of 0 means no limit. With a maximum of 20, the 20th saved address disables the
  // button and brings up the text that explains it.
  const isFull = book.max > 0 && book.list.length >= book.max;
  return (
    <div className="vq-payoutadd" data-testid="payout-add-bar">
      {isFull && <p>{t('uirPayoutAddressLimit', { v1: book.max })}</p>}
      <Button variant="secondary" size="lg" block disabled={isFull} onClick={onAdd} testId="payout-add">
        {t('uirPayoutAddAddress')}
      </Button>
    </div>
  );
}

/** The saved addresses for withdrawals; a withdrawal opens it to choose one. */
export default function PayoutAccountsPage() {
  const t = useTexts();
  const { requestID } = useRouteParams();
  // Decided once, on the first render. The mode thus stays the same even if the request is settled
  // or disposed of while the page is still visible.
  const [isPicking] = useState(() => readPayoutPick(requestID) !== undefined);
  const { data: book, error, refetch } = useAnswer(payoutBook);
  const [newID, setNewID] = useState('');
  // A ref and not state, because it must hold at once: a second tap before the next render would
  // still see the old state.
  const isRemoving = useRef(false);
  useBarColors(WALLET_BARS);
  useEffect(() => () => disposePayoutPick(requestID), [requestID]);

  // What follows a save: the sheet closes, the row is marked for the highlight and a toast
  // confirms. An address that was in the book already takes the same path with another text, so
  // the user is shown where it is.
  const takeSaved = (sheet: FormSheetHandle) => (account: PayoutAccount, existed: boolean) => {
    sheet.close();
    setNewID(account.accountID);
    showToast(t(existed ? 'uirPayoutAddressExists' : 'uirPayoutAdded'), 'success');
  };
  // The form works with the book as it was when the sheet opened. The callbacks mention sheet
  // before it is assigned, which is fine as long as they run only after showFormSheet has
  // returned.
  const add = (shown: PayoutBook) => {
    const sheet: FormSheetHandle = showFormSheet({
      title: t('uirPayoutAddAddress'),
      content: (
        <PayoutAddForm
          book={shown}
          onBusy={(busy) => sheet.setBusy(busy)}
          onSaved={(account, existed) => takeSaved(sheet)(account, existed)}
        />
      ),
    });
  };
  // Lets one removal run at a time: further taps are ignored until the dialog has been answered.
  // The toast appears only if the address was really removed, not after a cancel.
  const remove = async (account: PayoutAccount) => {
    if (isRemoving.current) return;
    isRemoving.current = true;
    const isRemoved = await confirmRemoval(account);
    isRemoving.current = false;
    if (isRemoved) showToast(t('uirPayoutRemoved'), 'success');
  };

  // An unavailable wallet replaces the list and the add bar, even if a book was read before. This
  // return stands below all hooks, so their order does not change.
  if (isWalletUnavailable(error)) {
    return (
      <>
        <TopBar back title={t('uirPayoutAddressBook')} />
        <WalletUnavailable />
      </>
    );
  }
  // An empty book gets its own view, but keeps the add bar, which needs only a loaded book. For
  // the list, a book that is there counts for more than an error, so a failed refetch leaves the
  // addresses on screen.
  return (
    <>
      <TopBar back title={t('uirPayoutAddressBook')} />
      {book?.list.length === 0 ? (
        <WalletEmpty icon={<Wallet className="vq-icon" />} textKey="uirPayoutNoAddress" testId="payout-empty" />
      ) : (
        <main className="vq-scroll vq-warm">
          <div className="vq-page__pad" data-testid="payout-accounts">
            <AsyncView
              status={book ? 'data' : error ? 'error' : 'loading'}
              slot="payout-accounts"
              skeleton={<SkeletonList variant="contactSub" count={3} card />}
              errorTitleKey={walletErrorKey(error)}
              onRetry={() => void refetch()}
            >
              <ListSection title={isPicking ? t('uirPayoutSelectAddress') : undefined} testId="payout-list">
                {book?.list.map((account) => (
                  <AddressRow
                    key={account.accountID}
                    account={account}
                    isNew={account.accountID === newID}
                    onNewSeen={() => setNewID('')}
                    onPick={isPicking ? () => settlePayoutPick(requestID, account) : undefined}
                    onRemove={() => void remove(account)}
                  />
                ))}
              </ListSection>
            </AsyncView>
          </div>
        </main>
      )}
      {book && (
        <BottomBar plain>
          <AddBar book={book} onAdd={() => add(book)} />
        </BottomBar>
      )}
    </>
  );
}
