import { createPageRequests } from '@/mobile/shell/frame/pageRequests';
import type { PayoutAccount } from './walletApi';

const picks = createPageRequests<true, PayoutAccount>('pa', '/wallet/payout-accounts');

/** Opens the address book to choose from; null when the user leaves it without choosing. */
export const pickPayoutAccount = () => picks.ask(true);
/** Whether somebody waits for a choice. */
export const readPayoutPick = picks.find;
export const settlePayoutPick = picks.answer;
export const disposePayoutPick = picks.drop;
