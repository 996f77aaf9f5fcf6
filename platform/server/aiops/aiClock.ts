import { attempt, repeat } from '@platform/server/attempt';
import type { Platform } from '@platform/server/platform';
import { findAiAccount } from './aiAccounts';
import { commentOnMoment } from './comments';
import { afterQuiet, isWithin, minuteOfDay, sleepOf } from './dayHours';
import { mayAiSpeak } from './operators';
import { speakInGroup, startDueRounds } from './pumps';
import { answerPerson, reachOut } from './replies';

const EVERY_MS = 500;
const REACH_OUT_EVERY_MS = 60_000;
/** A group's talk that was cut off by a pause of the server is over; a single answer is still welcome later. */
const TALK_OVER_MS = 600_000;

interface Errand {
  id: number;
  userID: string;
  kind: 'answer' | 'opener' | 'reaction' | 'comment';
  speakerID: string;
  targetID: string;
  seq: number;
  dueAt: number;
}

function run(platform: Platform, { kind, speakerID, targetID, seq }: Errand): void {
  if (kind === 'answer') answerPerson(platform, speakerID, targetID, seq);
  else if (kind === 'comment') commentOnMoment(platform, speakerID, targetID);
  else speakInGroup(platform, speakerID, targetID, kind === 'opener');
}

/** Lets the AI say all that is due, but nothing in the hours in which the speaker sleeps. */
export function runErrands(platform: Platform): void {
  const { db, settings, now } = platform;
  for (const errand of db.all<Errand>('select * from aiErrands where dueAt <= ? order by dueAt, id limit 50', now())) {
    const isTalk = errand.kind === 'opener' || errand.kind === 'reaction';
    const sleep = sleepOf(findAiAccount(db, errand.speakerID)?.chronotype ?? '', settings.aiQuietHours);
    const wakesAt = afterQuiet(now(), sleep);
    if (!isTalk && wakesAt > now()) {
      db.run('update aiErrands set dueAt = ? where id = ?', wakesAt, errand.id);
      continue;
    }
    db.run('delete from aiErrands where id = ?', errand.id);
    if (isTalk && errand.dueAt < now() - TALK_OVER_MS) continue;
    if (mayAiSpeak(platform, errand.userID)) attempt('A sentence of the AI', () => run(platform, errand));
  }
}

function reachOutForAll(platform: Platform): void {
  const { db, settings, now } = platform;
  if (settings.aiQuietHours && isWithin(minuteOfDay(now()), settings.aiQuietHours)) return;
  for (const { userID } of db.all<{ userID: string }>("select userID from aiSettings where replyConfig <> ''")) {
    if (mayAiSpeak(platform, userID)) attempt('A first word of the AI', () => reachOut(platform, userID));
  }
}

/** Lets the AI speak when it is time, also for what came due while the server was down. */
export function startAiClock(platform: Platform): () => void {
  const stops = [
    repeat(EVERY_MS, 'Rounds of the AI', () => startDueRounds(platform)),
    repeat(EVERY_MS, 'Errands of the AI', () => runErrands(platform)),
    repeat(REACH_OUT_EVERY_MS, 'First words of the AI', () => reachOutForAll(platform)),
  ];
  return () => {
    for (const stop of stops) stop();
  };
}
