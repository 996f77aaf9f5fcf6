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

/** Those whose rows belong to one person alone; transfers and packets belong to the others in them too. */
export const OWN_WALLET_TABLES = [
  'wallets',
  'bills',
  'moneyKeys',
  'payPins',
  'payTickets',
  'payouts',
  'withdrawals',
  'depositQuotes',
  'depositOrders',
  'testPayments',
];
