import { useEffect, useRef, useState } from 'react';
import { useAnswer } from '@/components/useAnswer';
import { recallPayoutAccount, rememberPayoutAccount } from '@/store/payoutMemory';
import { pickPayoutAccount } from './payoutPick';
import { forgetPayoutAccount, payoutBook } from './walletData';

/** The address that the money goes to, as long as the book holds it. */
export function usePayee() {
  const { data: book } = useAnswer(payoutBook);
  const [chosenID, setChosenID] = useState(recallPayoutAccount);
  const wasShown = useRef(false);
  const payee = book?.list.find(({ accountID }) => accountID === chosenID);
  useEffect(() => {
    if (payee) wasShown.current = true;
  }, [payee]);

  const pick = async () => {
    const account = await pickPayoutAccount();
    if (!account) return;
    setChosenID(account.accountID);
    rememberPayoutAccount(account.accountID);
  };
  return {
    payee,
    isGone: !payee && wasShown.current,
    isBookEmpty: book?.list.length === 0,
    pick: () => void pick(),
    drop: () => forgetPayoutAccount(chosenID),
  };
}
