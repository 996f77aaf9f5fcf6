/*
 * Runs the rounds in which an operator's AI accounts talk in a group of hers. A row of groupPumps
 * holds the settings, the day's count and the time of the next round; changePump writes it and
 * startDueRounds looks for rows that are due. A round says nothing itself: it stores errands for
 * one opener and some reactions, and speakInGroup says one sentence at a time. Time passes between
 * these steps, so ownership, membership and the on-switch are checked again before each sentence.
 */
import { randomInt } from 'node:crypto';
import { attempt } from '@platform/server/attempt';
import { badRequest, notAllowed } from '@platform/server/http/refusal';
import type { Platform } from '@platform/server/platform';
import type { GroupPumpConfig, GroupPumpPatch } from '@/aiops/groupPumpApi';
import { REPLY_LANGUAGES, type ReplyLanguage } from '@/aiops/reply/replyConfig';
import { MINUTE_MS } from '@/base/durations';
import { formatIsoDate } from '@/format/time';
import { GROUP_STATUS } from '@/im/types';
import { lastSaid, speak } from './activity';
import { type AiAccount, aiAccountsOf, findAiAccount } from './aiAccounts';
import { type DaySpan, isWithin, lengthOf, liesInside, minuteOfDay, sleepOf, WINDOW_PRESETS } from './dayHours';
import { groupSentence } from './groupTalk';
import { mayAiSpeak } from './operators';
import { languageOf } from './voiceKnowledge';

export const ROUNDS_LIMIT = 6;

type StoredConfig = Required<GroupPumpPatch> & { pumpTopic: string };

/**
 * Also fills whatever a stored configuration lacks. The minutes are those of the office preset,
 * 09:00 to midnight.
 */
const DEFAULT_CONFIG: StoredConfig = {
  pumpTopic: '',
  pumpMode: '活跃气氛',
  activeWindowPreset: 'office',
  activeWindowStart: 540,
  activeWindowEnd: 0,
  maxDailyTriggers: 3,
  language: 'auto',
};

interface PumpRow {
  groupID: string;
  userID: string;
  isPumping: 0 | 1;
  config: string;
  heardLanguage: string;
  /**
   * The count in rounds holds for this day only; roundsToday reads it as 0 on any other.
   */
  roundsDay: string;
  rounds: number;
  nextRoundAt: number;
}

/**
 * Stored values win over the defaults, and without a row the defaults stand alone. A setting added
 * later therefore needs a default, but no change to old rows.
 */
const configOf = (row: PumpRow | undefined): StoredConfig => ({
  ...DEFAULT_CONFIG,
  ...(row && (JSON.parse(row.config) as Partial<StoredConfig>)),
});

/** What an earlier owner of the group had set up is not the present one's. */
const pumpRow = ({ db }: Platform, groupID: string, ownerID: string) =>
  db.get<PumpRow>('select * from groupPumps where groupID = ? and userID = ?', groupID, ownerID);

function isOwnGroup({ im }: Platform, groupID: string, userID: string): boolean {
  const group = im.group(groupID);
  // For an unknown group the first comparison already fails, so the status is not read from
  // undefined.
  return group?.ownerUserID === userID && group.status !== GROUP_STATUS.dismissed;
}

export function requireOwnGroup(platform: Platform, groupID: string, userID: string): void {
  if (!isOwnGroup(platform, groupID, userID)) throw notAllowed('Only for the owner of the group');
}

const accountsIn = ({ db, im }: Platform, groupID: string, ownerID: string): AiAccount[] => {
  const members = new Set(im.membersOf(groupID));
  return aiAccountsOf(db, ownerID).filter(({ userID }) => members.has(userID));
};

export function pumpConfigOf(platform: Platform, groupID: string, ownerID: string): GroupPumpConfig {
  const row = pumpRow(platform, groupID, ownerID);
  // Here 0 to 0 means that there are no quiet hours. In dayHours.ts the same pair is the whole
  // day, so don't hand this value to isWithin.
  const quiet = platform.settings.aiQuietHours ?? { start: 0, end: 0 };
  return {
    groupID,
    ...configOf(row),
    isPumping: row?.isPumping === 1,
    maxDailyTriggersLimit: ROUNDS_LIMIT,
    quietStartMinute: quiet.start,
    quietEndMinute: quiet.end,
    timeZone: Intl.DateTimeFormat().resolvedOptions().timeZone,
    inGroup: accountsIn(platform, groupID, ownerID).length,
  };
}

/**
 * A name that is not among the presets, such as 'custom', leads to the configuration's own
 * minutes.
 */
const windowOf = (config: StoredConfig): DaySpan =>
  Object.entries(WINDOW_PRESETS).find(([name]) => name === config.activeWindowPreset)?.[1] ?? {
    start: config.activeWindowStart,
    end: config.activeWindowEnd,
  };

export function changePump(
  platform: Platform,
  groupID: string,
  ownerID: string,
  { isPumping, ...changes }: Partial<StoredConfig> & { isPumping?: boolean },
): void {
  const { db, settings, now } = platform;
  const row = pumpRow(platform, groupID, ownerID);
  const config = { ...configOf(row), ...changes };
  const quiet = settings.aiQuietHours;
  // Only a window that lies wholly in the quiet hours is refused. With quiet hours from 1410 to
  // 450, a window from 0 to 300 fails, while 1380 to 480 passes because it sticks out at both
  // ends.
  if (quiet && config.activeWindowPreset === 'custom' && liesInside(windowOf(config), quiet)) {
    throw badRequest('Nothing would be said in these hours');
  }
  // === binds more tightly than ??, so a change that leaves isPumping out keeps the stored state.
  const isOn = isPumping ?? row?.isPumping === 1;
  // True only when switching from off to on. Saving other settings during a run leaves the time of
  // the next round as it was.
  const begins = isOn && row?.isPumping !== 1;
  // The statement writes a whole row, so the language, count and times that were not changed must
  // be carried over by hand. With no row for this owner they start out empty, and an earlier
  // owner's are not taken over.
  db.run(
    `insert or replace into groupPumps (groupID, userID, isPumping, config, heardLanguage, roundsDay, rounds, nextRoundAt)
     values (?, ?, ?, ?, ?, ?, ?, ?)`,
    groupID,
    ownerID,
    isOn ? 1 : 0,
    JSON.stringify(config),
    row?.heardLanguage ?? '',
    row?.roundsDay ?? '',
    row?.rounds ?? 0,
    begins ? now() + settings.aiPaceMs : (row?.nextRoundAt ?? 0),
  );
  // Sentences already planned for the group go as well; errands of other kinds stay.
  if (!isOn) db.run("delete from aiErrands where targetID = ? and kind in ('opener', 'reaction')", groupID);
}

export function roundsToday(platform: Platform, groupID: string, ownerID: string): number {
  const row = pumpRow(platform, groupID, ownerID);
  // Comparing the day spares a reset at midnight: yesterday's count simply no longer applies.
  return row?.roundsDay === formatIsoDate(platform.now()) ? row.rounds : 0;
}

/** The operator's groups as the overview shows them. */
export function ownGroups(platform: Platform, ownerID: string) {
  const { im } = platform;
  return im.groupsOf(ownerID).flatMap((groupID) => {
    const group = im.group(groupID);
    if (!group || !isOwnGroup(platform, groupID, ownerID)) return [];
    const inGroup = accountsIn(platform, groupID, ownerID).length;
    const isOn = pumpRow(platform, groupID, ownerID)?.isPumping === 1;
    // Having no accounts in the group outranks the switch, so a group that is on but has none
    // shows 'noAccounts'.
    return {
      groupID,
      name: group.groupName,
      faceURL: group.faceURL,
      inGroup,
      pump: inGroup === 0 ? 'noAccounts' : isOn ? 'on' : 'off',
      roundsToday: roundsToday(platform, groupID, ownerID),
    };
  });
}

/**
 * Draws from a copy, one item for each round of flatMap. The copy still holds at least one item at
 * each draw, so randomInt never gets 0, and an empty list gives an empty one.
 */
function shuffled<T>(items: T[]): T[] {
  const rest = [...items];
  return items.flatMap(() => rest.splice(randomInt(rest.length), 1));
}

/**
 * Goes by the account's own habits: with quiet hours from 23:30, an early riser is already asleep
 * at 22:00 while others can still speak.
 */
function isAsleep({ settings, now }: Platform, { chronotype }: AiAccount): boolean {
  const sleep = sleepOf(chronotype, settings.aiQuietHours);
  return sleep !== null && isWithin(minuteOfDay(now()), sleep);
}

/** Those who can say something there now. */
const speakersIn = (platform: Platform, { groupID, userID }: PumpRow) =>
  accountsIn(platform, groupID, userID).filter(
    (account) => account.isActive && !isAsleep(platform, account) && platform.im.mayPost(account.userID, groupID) === 0,
  );

/**
 * The quiet hours bind the group even where its window reaches into them, and the day's rounds
 * must not be used up.
 */
function isTimeFor(platform: Platform, row: PumpRow, config: StoredConfig): boolean {
  const minute = minuteOfDay(platform.now());
  const quiet = platform.settings.aiQuietHours;
  return (
    isWithin(minute, windowOf(config)) &&
    !(quiet && isWithin(minute, quiet)) &&
    roundsToday(platform, row.groupID, row.userID) < config.maxDailyTriggers
  );
}

function startRound(platform: Platform, row: PumpRow): void {
  const { db, settings } = platform;
  const now = platform.now();
  const config = configOf(row);
  const mayBegin =
    isOwnGroup(platform, row.groupID, row.userID) &&
    mayAiSpeak(platform, row.userID) &&
    isTimeFor(platform, row, config);
  // The upper bound is exclusive, so two to four accounts are drawn. If only one is able to speak,
  // the round is an opener without reactions.
  const speakers = mayBegin ? shuffled(speakersIn(platform, row)).slice(0, randomInt(2, 5)) : [];
  if (speakers.length === 0) {
    // Tries again in a minute and leaves the day's count alone. Without the new time the row would
    // stay due.
    db.run('update groupPumps set nextRoundAt = ? where groupID = ?', now + MINUTE_MS, row.groupID);
    return;
  }
  // Spreads the rounds over the window. The office preset has 900 minutes, which makes 300 for
  // each of three rounds; the random factor from 0.7 to 1.2 turns that into 210 to 360 minutes
  // until the next.
  const gap = (lengthOf(windowOf(config)) * MINUTE_MS) / config.maxDailyTriggers;
  // The count, the next time and the errands belong together, or a round could be counted without
  // being said.
  db.transact(() => {
    db.run(
      'update groupPumps set roundsDay = ?, rounds = ?, nextRoundAt = ? where groupID = ?',
      formatIsoDate(now),
      roundsToday(platform, row.groupID, row.userID) + 1,
      now + Math.round(gap * (0.7 + Math.random() * 0.5)),
      row.groupID,
    );
    // The opener is due at once, as its index is 0. With a pace of 10 seconds the reactions follow
    // after 10 to 20, 20 to 40 and 30 to 60 seconds, so the later ones may change places but none
    // is due before the opener.
    for (const [index, { userID }] of speakers.entries()) {
      db.run(
        'insert into aiErrands (userID, kind, speakerID, targetID, dueAt) values (?, ?, ?, ?, ?)',
        row.userID,
        index === 0 ? 'opener' : 'reaction',
        userID,
        row.groupID,
        now + Math.round(index * settings.aiPaceMs * (1 + Math.random())),
      );
    }
  });
}

export function startDueRounds(platform: Platform): void {
  const { db, now } = platform;
  // Asks only for the switch and the time; whether the hour, the owner and the accounts allow a
  // round is for startRound to decide.
  const due = db.all<PumpRow>('select * from groupPumps where isPumping = 1 and nextRoundAt <= ?', now());
  for (const row of due) attempt('A round of the AI', () => startRound(platform, row));
}

function languageIn({ im }: Platform, row: PumpRow, config: StoredConfig): ReplyLanguage {
  // The configured language goes before the one heard in the group. A code that is not in
  // REPLY_LANGUAGES is passed over, and if neither is known, the group's name decides.
  const chosen = [config.language, row.heardLanguage].find((code) => REPLY_LANGUAGES.some((known) => known === code));
  return REPLY_LANGUAGES.find((known) => known === chosen) ?? languageOf(im.group(row.groupID)?.groupName ?? '');
}

/** One sentence of a round, unless something has changed since it began. */
export function speakInGroup(platform: Platform, accountID: string, groupID: string, opens: boolean): void {
  const { db, im } = platform;
  const account = findAiAccount(db, accountID);
  // The row is looked up for the account's owner, so an account speaks only in a round that its
  // own operator set up.
  const row = account && pumpRow(platform, groupID, account.ownerID);
  if (!row?.isPumping || !account?.isActive || !isOwnGroup(platform, row.groupID, row.userID)) return;
  // The account may have left the group or lost the right to post since the round was planned.
  if (im.roleOf(groupID, accountID) === 0 || im.mayPost(accountID, groupID)) return;
  const config = configOf(row);
  const language = languageIn(platform, row, config);
  const said = lastSaid(platform, groupID);
  const { pumpMode, pumpTopic } = config;
  const text = groupSentence(account, { language, pumpMode, pumpTopic, opens }, said);
  // A reaction answers the first entry in the list by somebody other than the account itself. The
  // opener answers nobody.
  const replyToID = opens ? '' : (said.find(({ speakerID }) => speakerID !== accountID)?.speakerID ?? '');
  speak(platform, row.userID, { kind: 'group_message', speakerID: accountID, targetID: groupID, replyToID, text });
}
