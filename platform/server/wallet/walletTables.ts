import { currencyTables } from './currency';
import { depositTables } from './deposits';
import { ledgerTables } from './ledger';
import { packetTables } from './packets';
import { payoutTables } from './payouts';
import { payPinTables } from './payPins';
import { transferTables } from './transfers';
import { withdrawalTables } from './withdrawals';

export const walletTables = [
  currencyTables,
  ledgerTables,
  payPinTables,
  transferTables,
  packetTables,
  payoutTables,
  withdrawalTables,
  depositTables,
].join('\n');

/** What an account takes along when it is deleted. The records of money that moved have to be kept. */
export const OWN_WALLET_TABLES = ['wallets', 'moneyKeys', 'payPins', 'payTickets', 'payouts', 'depositQuotes'];

export const KEPT_WALLET_TABLES = ['bills', 'withdrawals', 'depositOrders', 'testPayments'];
