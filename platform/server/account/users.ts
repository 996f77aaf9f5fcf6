/*
 * Defines the tables of accounts and tenants and finds accounts by ID, phone number or whatever
 * was typed at sign-in. A deleted account keeps its row with the state 'deleted': findUser,
 * findUsers and findByAccount pass over it, while findByPhone, isAccountTaken and
 * countUnknownUsers still count it. findByAccount joins the match by name with those of
 * findByAnyPhone, which leaves numbers with a country code to findByPhone.
 */
import type { Db } from '@platform/server/database';
import { nationalNumber } from '@/format/phone';
import { digitsOnly } from '@/format/typed';

/**
 * The unique index on phone numbers skips empty ones, so many accounts can be without a number.
 * account may be null many times over, because SQLite does not treat nulls as duplicates, and
 * nocase makes 'Anna' and 'anna' one name.
 */
export const userTables = `
  create table if not exists users (
    userID text primary key,
    account text unique collate nocase,
    pwHash text not null,
    nickname text not null,
    faceURL text not null default '',
    signature text not null default '',
    areaCode text not null default '',
    phoneNumber text not null default '',
    kind text not null default 'person',
    role text not null default '',
    tenantID text not null default 'main',
    allowAddFriend integer not null default 1,
    allowBeep integer not null default 1,
    allowVibration integer not null default 1,
    status integer not null default 0,
    statusExpireAt integer not null default 0,
    verifiedOrgName text not null default '',
    verifiedAt integer not null default 0,
    state text not null default 'active',
    mustChangePassword integer not null default 0,
    createdAt integer not null,
    aiOperator integer not null default 0,
    mayPostMoments integer not null default 1,
    /** the name that the badge speaks for */
    verifiedNickname text not null default ''
  ) strict;
  create unique index if not exists usersByPhone on users (areaCode, phoneNumber) where phoneNumber <> '';
  create index if not exists usersByNumber on users (phoneNumber) where phoneNumber <> '';
  create table if not exists tenants (
    tenantID text primary key, name text not null, suspended integer not null default 0
  ) strict;
  insert or ignore into tenants (tenantID, name) values ('main', 'Vrelmoot');
`;

/**
 * A row just as SQLite gives it: flags are the numbers 0 and 1, so callers compare them with 1
 * where they need a boolean.
 */
export interface UserRow {
  userID: string;
  account: string | null;
  pwHash: string;
  nickname: string;
  faceURL: string;
  signature: string;
  areaCode: string;
  phoneNumber: string;
  kind: 'person' | 'ai' | 'official';
  role: '' | 'admin';
  tenantID: string;
  allowAddFriend: 0 | 1;
  allowBeep: 0 | 1;
  allowVibration: 0 | 1;
  status: number;
  statusExpireAt: number;
  verifiedOrgName: string;
  verifiedAt: number;
  state: 'active' | 'suspended' | 'deleted';
  mustChangePassword: 0 | 1;
  createdAt: number;
  /** runs AI accounts, together with the role "admin" */
  aiOperator: 0 | 1;
  mayPostMoments: 0 | 1;
  verifiedNickname: string;
}

export const findUser = (db: Db, userID: string) =>
  db.get<UserRow>("select * from users where userID = ? and state <> 'deleted'", userID);

/**
 * The IDs travel as one JSON parameter, so the statement stays the same for a list of any length.
 * Rows don't come in the order of the IDs, an ID given twice yields one row, and unknown ones are
 * simply missing.
 */
export const findUsers = (db: Db, userIDs: string[]) =>
  db.all<UserRow>(
    "select * from users where userID in (select value from json_each(?)) and state <> 'deleted'",
    JSON.stringify(userIDs),
  );

/** How many of the IDs were never anybody's. */
export const countUnknownUsers = (db: Db, userIDs: string[]): number =>
  db.all('select 1 from json_each(?) where value not in (select userID from users)', JSON.stringify(userIDs)).length;

/** Two accounts that were registered with one number, written differently, are still found by what each of them wrote. */
export const findByPhone = (db: Db, areaCode: string, typed: string) =>
  db.get<UserRow>(
    `select * from users where areaCode = ? and phoneNumber in (?, ?) and phoneNumber <> ''
     order by phoneNumber = ? desc`,
    areaCode,
    digitsOnly(typed),
    nationalNumber(areaCode, typed),
    digitsOnly(typed),
  );

/** Whose phone number `typed` is, with its country code or alone. */
function findByAnyPhone(db: Db, typed: string): UserRow[] {
  const digits = digitsOnly(typed);
  const [, international] = /^(?:\+|00)(\d+)$/.exec(typed) ?? [];
  if (international) {
    // The digits don't show where the country code ends, so each length from one to four is tried:
    // '+4930123' is looked up as '+4' with '930123', '+49' with '30123', '+493' with '0123' and
    // '+4930' with '123'.
    return [1, 2, 3, 4].flatMap(
      (length) => findByPhone(db, `+${international.slice(0, length)}`, international.slice(length)) ?? [],
    );
  }
  if (!digits || digits !== typed) return [];
  // how much of it is no part of the number depends on the country
  const endings = [digits.replace(/^0+/, ''), ...[0, 1, 2].map((length) => digits.slice(length))];
  // A wide search first, then a strict one: '0171234' looks for '0171234', '171234' and '71234',
  // and the filter keeps a row only if its number is what was typed or what nationalNumber makes
  // of that for the row's own country.
  return db
    .all<UserRow>(
      "select * from users where phoneNumber in (select value from json_each(?)) and phoneNumber <> ''",
      JSON.stringify(endings),
    )
    .filter(({ areaCode, phoneNumber }) => [digits, nationalNumber(areaCode, digits)].includes(phoneNumber));
}

/** A user name, '+' with country code and number, or the national number alone: several accounts may fit. */
export function findByAccount(db: Db, account: string): UserRow[] {
  const named = db.all<UserRow>('select * from users where account = ?', account);
  // many take their number for a name
  const others = findByAnyPhone(db, account).filter(({ userID }) => userID !== named[0]?.userID);
  // The match by name stands first, so the cut to ten can't drop it. Accounts of the kinds 'ai'
  // and 'official' are never found this way.
  return [...named, ...others].filter(({ state, kind }) => state !== 'deleted' && kind === 'person').slice(0, 10);
}

/**
 * Deleted accounts count as well: a name stays taken for as long as a row bears it.
 */
export const isAccountTaken = (db: Db, account: string) =>
  db.get('select 1 from users where account = ?', account) !== undefined;
