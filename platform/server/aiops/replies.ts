import { findUser, type UserRow } from '@platform/server/account/users';
import type { Platform } from '@platform/server/platform';
import type { AiReplyConfig } from '@/aiops/reply/replyConfig';
import { DAY_MS } from '@/base/durations';
import { formatIsoDate } from '@/format/time';
import { pairConversationID } from '@/im/conversationIds';
import { CHAT_CONTENT_TYPES, type ImMessage } from '@/im/types';
import { lastSaid, speak } from './activity';
import { findAiAccount } from './aiAccounts';
import { aiSettingsOf, isAiOperator, mayAiSpeak } from './operators';
import { accountVoice, operatorVoice } from './personaVoices';
import { answerOf, firstWordsOf, type Voice } from './voice';
import { languageOf } from './voiceKnowledge';

/** Whoever is silent for longer than this may hear from the AI, and then not again for a while. */
const SILENT_MS = 3 * DAY_MS;
const REACH_AGAIN_MS = 30 * DAY_MS;

/** What people send to each other, and of that what has words. "You're now friends" is no message of theirs. */
const WRITTEN = Object.values(CHAT_CONTENT_TYPES);
const WORDED = [CHAT_CONTENT_TYPES.text, CHAT_CONTENT_TYPES.atText, CHAT_CONTENT_TYPES.quote];

interface Speaker {
  operatorID: string;
  voice: Voice;
}

/** Chosen people of the operator's own; the AI talks to no other AI. */
function isInScope(operator: UserRow, { mode, userList = [] }: Partial<AiReplyConfig>, person: UserRow): boolean {
  if (person.kind !== 'person' || person.tenantID !== operator.tenantID) return false;
  return userList.includes(person.userID) === (mode === 'include');
}

/**
 * Who answers this person in the name of `speakerID` now; null when nobody may. People can write to somebody whom they
 * have blocked, the AI does not do it for them.
 */
function speakerTo(platform: Platform, speakerID: string, personID: string): Speaker | null {
  const { db, im } = platform;
  const [speaker, person] = [findUser(db, speakerID), findUser(db, personID)];
  if (!speaker || person?.kind !== 'person') return null;
  if (speaker.kind === 'ai') {
    const account = findAiAccount(db, speakerID);
    if (!account?.isActive || !mayAiSpeak(platform, account.ownerID) || im.mayReach(speakerID, personID)) return null;
    return { operatorID: account.ownerID, voice: accountVoice(account) };
  }
  if (!isAiOperator(db, speakerID)) return null;
  const { isPaused, replyConfig } = aiSettingsOf(db, speakerID);
  if (isPaused || !replyConfig?.enabled || !isInScope(speaker, replyConfig, person)) return null;
  return im.mayReach(speakerID, personID)
    ? null
    : { operatorID: speakerID, voice: operatorVoice(speakerID, replyConfig) };
}

/** To understand a text of a million letters would keep everybody waiting. */
const HEARD_MAX = 2000;

const wordsOf = ({ textElem, atTextElem, quoteElem }: ImMessage): string =>
  (textElem?.content ?? atTextElem?.text ?? quoteElem?.text ?? '').slice(0, HEARD_MAX);

/**
 * A message that somebody wrote on a device. What the server posts never comes here, so the AI answers neither itself
 * nor the AI of another operator.
 */
export function hearMessage(platform: Platform, message: ImMessage): void {
  const { db, settings, now } = platform;
  const { sendID, recvID, groupID, contentType, seq } = message;
  if (groupID) {
    const words = wordsOf(message);
    const language = languageOf(words);
    if (words) {
      db.run(
        'update groupPumps set heardLanguage = ? where groupID = ? and heardLanguage <> ?',
        language,
        groupID,
        language,
      );
    }
    return;
  }
  if (sendID === recvID) return;
  // whoever writes in person needs nobody to answer for them
  const waiting = "from aiErrands where kind = 'answer' and speakerID = ? and targetID = ?";
  db.run(`delete ${waiting}`, sendID, recvID);
  if (contentType === CHAT_CONTENT_TYPES.custom) return;
  const speaker = speakerTo(platform, recvID, sendID);
  if (!speaker) return;
  db.transact(() => {
    // several messages in a row get one answer
    const earlier = db.get<{ dueAt: number }>(`select dueAt ${waiting}`, recvID, sendID);
    db.run(`delete ${waiting}`, recvID, sendID);
    db.run(
      "insert into aiErrands (userID, kind, speakerID, targetID, seq, dueAt) values (?, 'answer', ?, ?, ?, ?)",
      speaker.operatorID,
      recvID,
      sendID,
      seq,
      earlier?.dueAt ?? now() + settings.aiPaceMs,
    );
  });
}

const countAnswers = ({ db }: Platform, speakerID: string, personID: string) =>
  db.get<{ count: number }>(
    'select count(*) as count from aiActivity where targetID = ? and speakerID = ?',
    personID,
    speakerID,
  )?.count ?? 0;

/** The answer that was put off, unless it is not wanted any more. */
export function answerPerson(platform: Platform, speakerID: string, personID: string, seq: number): void {
  const speaker = speakerTo(platform, speakerID, personID);
  const conversationID = pairConversationID(speakerID, personID);
  const message = platform.im.message(speakerID, conversationID, seq);
  if (!speaker || !message) return;
  // a game, money or a call answers too, and is written by the server
  if ((platform.im.lastFrom(personID, speakerID, WRITTEN)?.seq ?? 0) > seq) return;
  const said = lastSaid(platform, personID).map(({ text }) => text);
  const text = answerOf(speaker.voice, wordsOf(message), countAnswers(platform, speakerID, personID), said);
  // What has come after it waits for the operator.
  platform.im.request(speakerID, 'markConversationMessageAsRead', { conversationID, seq });
  speak(platform, speaker.operatorID, { kind: 'private_reply', speakerID, targetID: personID, text });
}

/** Once a day the AI writes first: to somebody who used to write and has been silent for some days. */
export function reachOut(platform: Platform, operatorID: string): void {
  const { db, im } = platform;
  const now = platform.now();
  const { replyConfig, reachedOutOn } = aiSettingsOf(db, operatorID);
  if (!replyConfig?.enabled || !replyConfig.proactiveEnabled || reachedOutOn === formatIsoDate(now)) return;
  const wasReached = (userID: string) =>
    db.get(
      "select 1 from aiActivity where targetID = ? and speakerID = ? and kind = 'dm_proactive' and createdAt > ?",
      userID,
      operatorID,
      now - REACH_AGAIN_MS,
    ) !== undefined;
  const silent = im.mutualFriendsOf(operatorID).find((userID) => {
    const lastAt = im.lastFrom(operatorID, userID, WRITTEN)?.sendTime ?? 0;
    return lastAt > 0 && lastAt < now - SILENT_MS && !wasReached(userID) && speakerTo(platform, operatorID, userID);
  });
  const speaker = silent ? speakerTo(platform, operatorID, silent) : null;
  db.transact(() => {
    db.run('update aiSettings set reachedOutOn = ? where userID = ?', formatIsoDate(now), operatorID);
    if (!silent || !speaker) return;
    const latest = im.lastFrom(operatorID, silent, WORDED);
    const text = firstWordsOf(speaker.voice, latest ? wordsOf(latest) : '', countAnswers(platform, operatorID, silent));
    speak(platform, operatorID, { kind: 'dm_proactive', speakerID: operatorID, targetID: silent, text });
  });
}
