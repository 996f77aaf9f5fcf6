/*
 * Takes a packet's whole amount from its sender, stores it as unclaimed shares, hands out one
 * share per person and returns what is left when the packet runs out. A packet is active until its
 * last share is taken (finished) or the rest goes back (expired). Each of these steps moves money
 * through move inside the transaction that changes the packet's rows, so wallets and shares stay
 * in step. Readers work out from the clock that a packet has run out, which can be before the
 * refund has been made.
 */
import { newID } from '@platform/server/account/secrets';
import { customMessage } from '@platform/server/customMessage';
import type { Db } from '@platform/server/database';
import { badRequest, notAllowed, Refusal } from '@platform/server/http/refusal';
import type { Platform } from '@platform/server/platform';
import { GROUP_STATUS } from '@/im/types';
import { CUSTOM_MESSAGE_TYPE } from '@/messages/customTypes';
import { move, tellWalletChanged } from './ledger';
import { walletLimits } from './limits';
import { splitPacket } from './packetShares';
import { readWords, requirePayee } from './transfers';

/**
 * SQLite counts nulls as different from each other, so unique (packetID, claimerID) allows many
 * unclaimed shares but only one for each claimer.
 */
export const packetTables = `
  create table if not exists packets (
    packetID text primary key,
    senderID text not null,
    scene text not null,
    targetID text not null,
    type text not null,
    total integer not null,
    count integer not null,
    blessing text not null,
    status text not null,
    createdAt integer not null,
    expireAt integer not null
  ) strict;
  create index if not exists activePackets on packets (expireAt) where status = 'active';
  create table if not exists packetShares (
    packetID text not null,
    n integer not null,
    amount integer not null,
    claimerID text,
    claimedAt integer,
    primary key (packetID, n),
    unique (packetID, claimerID)
  ) strict;
`;

interface Packet {
  packetID: string;
  senderID: string;
  scene: 'group' | 'single';
  /** the group, or the person it is for */
  targetID: string;
  type: 'lucky' | 'equal';
  total: number;
  count: number;
  blessing: string;
  status: 'active' | 'finished' | 'expired';
  expireAt: number;
}

interface NewPacket {
  groupID?: string;
  toUserID?: string;
  type: 'lucky' | 'equal';
  totalCents: number;
  count: number;
  blessing: string;
}

/**
 * Takes either a group or a person, not both, and an empty ID counts as none. A packet for a
 * person must be equal with a count of 1.
 */
function requirePlace(platform: Platform, senderID: string, { groupID, toUserID, type, count }: NewPacket) {
  if (groupID && !toUserID) {
    const refusal = platform.im.mayReach(senderID, groupID);
    if (refusal) throw new Refusal(refusal, 'Nothing goes to this group');
    return { scene: 'group', targetID: groupID } as const;
  }
  if (groupID || !toUserID || type !== 'equal' || count !== 1) throw badRequest('One packet for one person');
  requirePayee(platform, senderID, toUserID);
  return { scene: 'single', targetID: toUserID } as const;
}

/** All shares are fixed now, so that whoever comes first changes nothing for the others. */
export function sendPacket(
  platform: Platform,
  senderID: string,
  wanted: NewPacket,
  lifeMs = platform.settings.packetLifeMs,
) {
  const { db, im } = platform;
  const { type, totalCents: total, count } = wanted;
  const limits = walletLimits(db);
  const [min, max] = [limits.packetMinCents, limits.packetMaxSingleCents];
  // Together with the next check this keeps the total between min and max times the count, which
  // splitPacket needs to find a range for each share. With a min of 1, a total of 7 for 8 shares
  // is refused and 8 is accepted.
  if (count > limits.packetMaxCount || total < min * count) throw badRequest('Too many packets for this amount');
  if (total > limits.packetMaxTotalCents || total > max * count) throw new Refusal(20206, 'More than packets may hold');
  const { scene, targetID } = requirePlace(platform, senderID, wanted);
  const blessing = readWords(wanted.blessing, limits.packetBlessingMaxLen);
  const packetID = newID();
  const createdAt = platform.now();
  const expireAt = createdAt + lifeMs;
  db.transact(() => {
    // Comes first, so that a sender without enough money is refused before a packet row is
    // written.
    move(platform, { userID: senderID, type: 'packet_send', available: -total, remark: blessing, refID: packetID });
    db.run(
      `insert into packets (packetID, senderID, scene, targetID, type, total, count, blessing, status, createdAt, expireAt)
       values (?, ?, ?, ?, ?, ?, ?, ?, 'active', ?, ?)`,
      packetID,
      senderID,
      scene,
      targetID,
      type,
      total,
      count,
      blessing,
      createdAt,
      expireAt,
    );
    // Shares are numbered from 0 to count - 1, and grabPacket recognises the last one by that. An
    // equal packet of 10 for 3 gives 4, 3 and 3.
    for (const [n, amount] of splitPacket({ total, count, type, min, max }).entries()) {
      db.run('insert into packetShares (packetID, n, amount) values (?, ?, ?)', packetID, n, amount);
    }
    const data = { packetID, blessing, expireAt, scene, senderID };
    const to = scene === 'group' ? { groupID: targetID } : { recvID: targetID };
    const card = customMessage({ customType: CUSTOM_MESSAGE_TYPE.RedPacket, data }, '[Red packet]');
    // Posted inside the transaction and after the rows are written, so that a failure here undoes
    // the money and the shares too.
    im.post({ sendID: senderID, ...to, ...card });
  });
  return { packetID };
}

const findPacket = (db: Db, packetID: string) => db.get<Packet>('select * from packets where packetID = ?', packetID);

const ownShare = (db: Db, packetID: string, userID: string) =>
  db.get<{ amount: number }>('select amount from packetShares where packetID = ? and claimerID = ?', packetID, userID)
    ?.amount;

/** Whoever is in its chat. A dismissed group has no members left: those who know the ID were there. */
function isInChat({ im }: Platform, { scene, senderID, targetID }: Packet, userID: string) {
  if (userID === senderID) return true;
  if (scene === 'single') return userID === targetID;
  return im.roleOf(targetID, userID) > 0 || im.group(targetID)?.status === GROUP_STATUS.dismissed;
}

/** Whoever took a share may look at it for good, also after leaving the group. */
const maySee = (platform: Platform, packet: Packet, userID: string) =>
  isInChat(platform, packet, userID) || ownShare(platform.db, packet.packetID, userID) !== undefined;

/**
 * An outsider learns that a group packet exists, but for a single one the answer is the same as
 * for an unknown ID.
 */
function findOwnPacket(platform: Platform, userID: string, packetID: string): Packet {
  const packet = findPacket(platform.db, packetID);
  if (packet && maySee(platform, packet, userID)) return packet;
  if (packet?.scene === 'group') throw new Refusal(1203, 'Only for members of the group');
  throw new Refusal(20207, 'No such packet');
}

/** Everybody who sees its card. */
const onlookers = ({ im }: Platform, { scene, senderID, targetID }: Packet) =>
  scene === 'single' ? [senderID, targetID] : [...new Set([senderID, ...im.membersOf(targetID)])];

/**
 * The end itself is already outside: with expireAt at 5000 a packet is active at 4999 and expired
 * at 5000. A finished one stays finished.
 */
const statusAt = ({ status, expireAt }: Packet, now: number) =>
  status === 'active' && expireAt <= now ? 'expired' : status;

function endPacket(platform: Platform, packet: Packet, status: 'finished' | 'expired') {
  platform.db.run('update packets set status = ? where packetID = ?', status, packet.packetID);
  tellWalletChanged(platform, onlookers(platform, packet), packet.packetID);
}

/** One share for each person; whoever asks again hears the same amount. */
export function grabPacket(platform: Platform, userID: string, packetID: string): { amountCents: number } {
  const { db } = platform;
  return db.transact(() => {
    const packet = findOwnPacket(platform, userID, packetID);
    // Looked up before the status, so a repeat gets its amount even when the packet has since
    // finished or expired.
    const grabbed = ownShare(db, packetID, userID);
    if (grabbed !== undefined) return { amountCents: grabbed };
    if (packet.scene === 'single' && packet.senderID === userID) throw notAllowed('It is for the other one');
    const now = platform.now();
    // The lowest free number is taken in one statement. Numbers go out in order, so n = count - 1
    // means that nothing is left after it: of 3 shares, the grab of n = 2 is the last. With no
    // free share min(n) is null, no row matches and share is undefined. A packet past its end is
    // not touched, which leaves its shares to the refund.
    const share =
      statusAt(packet, now) === 'active'
        ? db.get<{ amount: number; isLast: number }>(
            `update packetShares set claimerID = ?1, claimedAt = ?2 where packetID = ?3 and n =
             (select min(n) from packetShares where packetID = ?3 and claimerID is null)
             returning amount, n = ?4 as isLast`,
            userID,
            now,
            packetID,
            packet.count - 1,
          )
        : undefined;
    if (!share) throw new Refusal(20208, 'Nothing is left of it');
    const { amount } = share;
    move(platform, { userID, type: 'packet_grab', available: amount, remark: packet.blessing, refID: packetID });
    // Ended at once, so that expiredPackets does not find it later and write a refund of 0.
    if (share.isLast) endPacket(platform, packet, 'finished');
    return { amountCents: amount };
  });
}

/** What nobody took goes back to the sender. */
function refundPacket(platform: Platform, packet: Packet) {
  const { db } = platform;
  const { packetID, senderID, blessing } = packet;
  db.transact(() => {
    // Of shares 4, 3 and 3 with the first two taken, 3 goes back. The unclaimed rows stay as they
    // are, so it is the change of status below that takes the packet out of later refunds. Callers
    // pass a packet that is still active.
    const rest = db.get<{ rest: number }>(
      'select sum(amount) as rest from packetShares where packetID = ? and claimerID is null',
      packetID,
    )?.rest;
    const available = rest ?? 0;
    move(platform, { userID: senderID, type: 'packet_refund', available, remark: blessing, refID: packetID });
    endPacket(platform, packet, 'expired');
  });
}

/**
 * Gives one function for each packet and refunds nothing until the caller runs them. The bound is
 * the same as in statusAt, so a packet listed here can no longer be grabbed.
 */
export const expiredPackets = (platform: Platform) =>
  platform.db
    .all<Packet>("select * from packets where status = 'active' and expireAt <= ?", platform.now())
    .map((packet) => () => refundPacket(platform, packet));

/**
 * Does not wait for expireAt; these packets also end as expired.
 */
export function refundGroupPackets(platform: Platform, groupID: string) {
  const open = "select * from packets where status = 'active' and scene = 'group' and targetID = ?";
  for (const packet of platform.db.all<Packet>(open, groupID)) refundPacket(platform, packet);
}

/**
 * Also true after expireAt while the refund is pending, since that money still has to come back to
 * the sender.
 */
export const hasOpenPacket = (db: Db, userID: string) =>
  db.get("select 1 from packets where status = 'active' and senderID = ?", userID) !== undefined;

/**
 * IDs that are unknown or hidden from this user are left out without an error, so match the
 * answers by packetID and not by position.
 */
export const packetStates = (platform: Platform, userID: string, packetIDs: string[]) =>
  packetIDs.flatMap((packetID) => {
    const packet = findPacket(platform.db, packetID);
    if (!packet || !maySee(platform, packet, userID)) return [];
    const selfGrabbed = ownShare(platform.db, packetID, userID) !== undefined;
    return { packetID, status: statusAt(packet, platform.now()), selfGrabbed };
  });

interface Claim {
  claimerID: string;
  nickname: string;
  faceURL: string;
  amountCents: number;
  claimedAt: number;
}

export function packetDetail(platform: Platform, userID: string, packetID: string) {
  const { db } = platform;
  const packet = findOwnPacket(platform, userID, packetID);
  const { senderID, blessing, scene, type, total, count, expireAt } = packet;
  // The left join keeps claims of people who have no row in users, with empty names. Newest first;
  // n decides between claims of the same millisecond.
  const claims = db.all<Claim>(
    `select claimerID, coalesce(nickname, '') as nickname, coalesce(faceURL, '') as faceURL, amount as amountCents,
     claimedAt from packetShares left join users on userID = claimerID
     where packetID = ? and claimerID is not null order by claimedAt desc, n desc`,
    packetID,
  );
  return {
    packet: {
      senderID,
      blessing,
      scene,
      type,
      status: statusAt(packet, platform.now()),
      totalCount: count,
      grabbedCount: claims.length,
      totalCents: total,
      grabbedCents: claims.reduce((sum, claim) => sum + claim.amountCents, 0),
      expireAt,
    },
    senderNickname:
      db.get<{ nickname: string }>('select nickname from users where userID = ?', senderID)?.nickname ?? '',
    claims,
    selfAmountCents: ownShare(db, packetID, userID),
  };
}
