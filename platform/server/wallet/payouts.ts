/*
 * Keeps the payout addresses of each user, at most ten, and shows them only by their first and
 * last characters. addPayout checks the network and the address before it looks at what is saved.
 * Queries name the userID beside the accountID, so an ID that belongs to somebody else finds and
 * removes nothing.
 */
import { newID } from '@platform/server/account/secrets';
import type { Db } from '@platform/server/database';
import { Refusal } from '@platform/server/http/refusal';
import type { Platform } from '@platform/server/platform';
import { isAddressOf, isOffered } from './coinNetworks';

const PAYOUTS_MAX = 10;
const SHOWN_CHARS = 6;

export const payoutTables = `
  create table if not exists payouts (
    accountID text primary key,
    userID text not null,
    coin text not null,
    network text not null,
    address text not null,
    label text not null,
    createdAt integer not null,
    unique (userID, coin, network, address)
  ) strict;
`;

interface Payout {
  accountID: string;
  coin: string;
  network: string;
  address: string;
  label: string;
}

/**
 * For TEST-all-that-is-left this gives "s-left", and the head shown beside it is "TEST-a".
 */
export const tailOf = (address: string) => address.slice(-SHOWN_CHARS);

/** The whole address never leaves the server again. */
const shown = ({ accountID, coin, network, address, label }: Payout) => ({
  accountID,
  coin,
  network,
  label,
  addressHead: address.slice(0, SHOWN_CHARS),
  addressTail: tailOf(address),
});

/**
 * Newest first; rowid decides between entries saved in the same millisecond.
 */
const payoutsOf = (db: Db, userID: string) =>
  db.all<Payout>('select * from payouts where userID = ? order by createdAt desc, rowid desc', userID);

export const payoutBook = (db: Db, userID: string) => ({ list: payoutsOf(db, userID).map(shown), max: PAYOUTS_MAX });

/**
 * Gives the whole address, unlike the entries of payoutBook, so its result has to go through shown
 * before it is sent out.
 */
export const findPayout = (db: Db, userID: string, accountID: string) =>
  db.get<Payout>('select * from payouts where userID = ? and accountID = ?', userID, accountID);

export function addPayout({ db, now }: Platform, userID: string, wanted: Omit<Payout, 'accountID'>) {
  const { coin, network, address, label } = wanted;
  if (!isOffered(coin, network)) throw new Refusal(20218, 'This coin is not paid out on this network');
  if (!isAddressOf(network, address)) throw new Refusal(20224, 'No address of this network');
  const saved = payoutsOf(db, userID);
  const same = saved.find((entry) => entry.coin === coin && entry.network === network && entry.address === address);
  // Looked up before the limit is checked, so a full book still answers for an address it has. The
  // saved entry keeps its old label; the one sent now is dropped. With ten entries, adding one of
  // them again succeeds, while an eleventh address is refused with 20225.
  if (same) return { account: shown(same), existed: true };
  if (saved.length >= PAYOUTS_MAX) throw new Refusal(20225, 'The address book is full', { max: PAYOUTS_MAX });
  const payout = { accountID: newID(), coin, network, address, label };
  db.run(
    `insert into payouts (accountID, userID, coin, network, address, label, createdAt) values (?, ?, ?, ?, ?, ?, ?)`,
    payout.accountID,
    userID,
    coin,
    network,
    address,
    label,
    now(),
  );
  return { account: shown(payout), existed: false };
}

export const removePayout = (db: Db, userID: string, accountID: string) =>
  void db.run('delete from payouts where userID = ? and accountID = ?', userID, accountID);
