import { useCallback, useEffect, useRef, useState } from 'react';
import { recallPayoutAccount, rememberPayoutAccount } from '@/store/payoutMemory';
import { pickPayoutAccount } from './payoutPick';
import type { PayoutAccount } from './walletApi';
import { fetchPayoutBook } from './walletData';

/** The address that the money goes to, as long as the book holds it. */
export function usePayee() {
  const [payee, setPayee] = useState<PayoutAccount>();
  const [isGone, setIsGone] = useState(false);
  const [isBookEmpty, setIsBookEmpty] = useState(false);
  const chosen = useRef<PayoutAccount>(undefined);

  const choose = useCallback((account: PayoutAccount | undefined, gone = false) => {
    chosen.current = account;
    setPayee(account);
    setIsGone(gone);
  }, []);
  const reload = useCallback(
    async (preselect: boolean) => {
      try {
        const { list } = await fetchPayoutBook();
        setIsBookEmpty(list.length === 0);
        const wantedID = chosen.current?.accountID ?? (preselect ? recallPayoutAccount() : '');
        const found = list.find(({ accountID }) => accountID === wantedID);
        if (found || chosen.current) choose(found, !found);
      } catch (error) {
        console.warn('[withdraw] payout accounts failed', error);
      }
    },
    [choose],
  );
  useEffect(() => void reload(true), [reload]);

  const pick = async () => {
    const account = await pickPayoutAccount();
    if (!account) return reload(false);
    choose(account);
    setIsBookEmpty(false);
    rememberPayoutAccount(account.accountID);
  };
  const drop = () => {
    choose(undefined, true);
    void reload(false);
  };
  return { payee, isGone, isBookEmpty, pick: () => void pick(), drop };
}
