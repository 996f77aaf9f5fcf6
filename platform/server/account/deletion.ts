import { OWN_AI_TABLES } from '@platform/server/aiops/aiTables';
import { dropFromLists } from '@platform/server/aiops/operators';
import { attempt } from '@platform/server/attempt';
import { unpinAllOf } from '@platform/server/chats/removeForAll';
import type { Db } from '@platform/server/database';
import { Refusal } from '@platform/server/http/refusal';
import { holdObjects } from '@platform/server/objects/heldObjects';
import { publishPerson } from '@platform/server/people/publicProfile';
import type { Platform } from '@platform/server/platform';
import { dropVerificationFiles, VERIFICATION_TABLES } from '@platform/server/verification/verification';
import { hasOpenDeposit } from '@platform/server/wallet/deposits';
import { balanceOf } from '@platform/server/wallet/ledger';
import { hasOpenPacket } from '@platform/server/wallet/packets';
import { OWN_WALLET_TABLES } from '@platform/server/wallet/walletTables';
import { hasWaitingWithdrawal } from '@platform/server/wallet/withdrawals';
import { DAY_MS } from '@/base/durations';
import { pairConversationID } from '@/im/conversationIds';
import { type DeletionTimes, pendingDeletion } from './leaving';
import { sendNotice } from './notices';
import { findUser, type UserRow } from './users';

interface DeletionBlocker {
  code: string;
  groupCount?: number;
}

function walletBlockers(platform: Platform, userID: string): DeletionBlocker[] {
  const { db } = platform;
  const { available, frozen } = balanceOf(db, userID);
  return [
    ...(available + frozen > 0 ? [{ code: 'wallet_balance' }] : []),
    ...(hasOpenDeposit(platform, userID) || hasWaitingWithdrawal(db, userID) ? [{ code: 'wallet_pending' }] : []),
    ...(hasOpenPacket(db, userID) ? [{ code: 'red_packet_active' }] : []),
  ];
}

export function deletionBlockers(platform: Platform, user: UserRow): DeletionBlocker[] {
  const { im } = platform;
  const owned = im.groupsOf(user.userID).filter((groupID) => im.group(groupID)?.ownerUserID === user.userID);
  return [
    ...(user.role === 'admin' ? [{ code: 'operator_account' }] : []),
    ...walletBlockers(platform, user.userID),
    ...(owned.length > 0 ? [{ code: 'group_owner', groupCount: owned.length }] : []),
  ];
}

export function requestDeletion({ db, settings }: Platform, userID: string): DeletionTimes {
  const createdAt = Date.now();
  const times = {
    createdAt,
    coolOffEndsAt: createdAt + settings.deletionCoolOffDays * DAY_MS,
    deadlineAt: createdAt + settings.deletionDeadlineDays * DAY_MS,
  };
  db.run(
    'insert or replace into deletions (userID, createdAt, coolOffEndsAt, deadlineAt) values (?, ?, ?, ?)',
    userID,
    times.createdAt,
    times.coolOffEndsAt,
    times.deadlineAt,
  );
  return times;
}

/** A waiting deletion keeps its owner out unless the owner takes it back. */
export function requireNoDeletion(db: Db, userID: string, withdraw: boolean) {
  const times = pendingDeletion(db, userID);
  if (times && !withdraw) throw new Refusal(21301, 'This account is being deleted', times);
}

export const withdrawDeletion = (db: Db, userID: string) =>
  db.run('delete from deletions where userID = ?', userID).changes > 0;

/** All that the platform stores for one person alone, and that goes with the account. */
export const PERSONAL_TABLES = [
  ...OWN_WALLET_TABLES,
  ...VERIFICATION_TABLES,
  ...OWN_AI_TABLES,
  'deletions',
  'resetTokens',
  'devices',
  'security',
  'answerUses',
  'challenges',
  'recoveries',
  'spentSecrets',
  'answers',
  'drafts',
  'draftUploads',
  'favoriteStickers',
  'favoriteRevisions',
  'moments',
  'momentLikes',
  'momentComments',
  'momentNotices',
];

/** What others have noted about a person, and that goes with the account: table and column. */
const NOTED_BY_OTHERS = [
  ['momentNotices', 'actorID'],
  ['aiErrands', 'speakerID'],
  ['aiErrands', 'targetID'],
] as const;

/** Where else a person is named, and stays so: by whatever others have received, and by the records of money. */
const STILL_NAMED = [
  'aiActivity.replyToID',
  'aiActivity.speakerID',
  'aiActivity.targetID',
  'objects.ownerID',
  'packetShares.claimerID',
  'packets.senderID',
  'packets.targetID',
  'pins.operatorID',
  'registeredCalls.calleeID',
  'registeredCalls.callerID',
  'transfers.fromUserID',
  'transfers.toUserID',
];

/** Where this file says by itself what becomes of a person's name. */
const TAKEN_OUT = ['aiAccounts.ownerID', 'pins.ownerID'];

/** All columns that may name a person, but `userID`. */
export const NAMING_COLUMNS = [...NOTED_BY_OTHERS.map((place) => place.join('.')), ...STILL_NAMED, ...TAKEN_OUT];

/** Name and phone number are free again; what others received from a person stays with them. */
export function deleteAccount(platform: Platform, userID: string, withMessages = false) {
  const { db, im } = platform;
  db.transact(() => {
    const ownAccounts = db.all<{ userID: string }>('select userID from aiAccounts where ownerID = ?', userID);
    for (const account of ownAccounts) deleteAccount(platform, account.userID, true);
    dropVerificationFiles(platform, userID);
    for (const { id } of db.all<{ id: string }>('select id from moments where userID = ?', userID))
      holdObjects(db, id, '');
    if (withMessages) unpinAllOf(platform, userID);
    db.run(
      `update users set state = 'deleted', account = null, areaCode = '', phoneNumber = '', pwHash = '', nickname = '',
       faceURL = '', signature = '', verifiedOrgName = '', verifiedAt = 0, verifiedNickname = '' where userID = ?`,
      userID,
    );
    // before the groups hear that somebody has left: open pages would still name them
    publishPerson(platform, userID);
    im.dropUser(userID, withMessages);
    dropFromLists(db, userID);
    db.run('delete from pins where ownerID = ? or conversationID = ?', userID, pairConversationID(userID, userID));
    db.run("update aiActivity set targetName = '' where targetID = ?", userID);
    for (const [table, column] of NOTED_BY_OTHERS) db.run(`delete from ${table} where ${column} = ?`, userID);
    for (const table of PERSONAL_TABLES) {
      db.run(`delete from ${table} where userID = ?`, userID);
    }
    // a device that was off all the time still has to hear that the chats in it are to go
    db.run(
      `update sessions set deviceID = '', ip = '', createdAt = 0, lastSeenAt = 0, endedAt = ?,
       endReason = 'account_deletion' where userID = ?`,
      Date.now(),
      userID,
    );
  });
}

/** Carries out what has waited long enough, or tells the owner what stands in the way. */
export function runDueDeletions(platform: Platform, now = Date.now()) {
  const due = platform.db.all<{ userID: string }>('select userID from deletions where coolOffEndsAt <= ?', now);
  for (const { userID } of due) attempt('The deletion of an account', () => finishDeletion(platform, userID));
}

function finishDeletion(platform: Platform, userID: string) {
  const { db } = platform;
  const user = findUser(db, userID);
  const blockers = user ? deletionBlockers(platform, user) : [];
  if (blockers.length === 0) return deleteAccount(platform, userID);
  db.transact(() => {
    withdrawDeletion(db, userID);
    const codes = blockers.map((blocker) => blocker.code);
    // without a reason of its own the app words the codes
    sendNotice(platform, userID, { i18nKey: 'account_deletion_rejected', params: { codes } });
  });
}
