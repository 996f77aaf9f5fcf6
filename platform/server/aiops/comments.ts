/*
 * Lets an operator's AI accounts comment on a post, in two steps that run apart. planComments
 * draws a few active accounts and stores an errand for each with a later due time; nothing appears
 * under the post yet. commentOnMoment writes one comment: it picks a ready-made line by the
 * account's style and the language of the post. Since the two share no memory, the second looks up
 * the account, the post and the comments already there afresh.
 */
import { randomInt } from 'node:crypto';
import { newID } from '@platform/server/account/secrets';
import { addComment } from '@platform/server/moments/momentTalk';
import type { Platform } from '@platform/server/platform';
import { logSaid } from './activity';
import { aiAccountsOf, findAiAccount } from './aiAccounts';
import { MOMENT_COMMENTS } from './groupPhrases';
import { mayAiSpeak } from './operators';
import { languageOf } from './voiceKnowledge';

/**
 * An upper limit for one post: with two active accounts there are two comments.
 */
const COMMENTS_MAX = 3;
/** A comment takes longer than an answer. */
const PACES_APART = 6;

/** The operator's AI accounts will say something under a new post of hers, one after the other. */
export function planComments(platform: Platform, operatorID: string, momentID: string): void {
  const { db, settings, now } = platform;
  if (!mayAiSpeak(platform, operatorID)) return;
  const speakers = aiAccountsOf(db, operatorID).filter(({ isActive }) => isActive);
  for (let place = 1; place <= COMMENTS_MAX && speakers.length > 0; place++) {
    // Taking the speaker out of the array keeps an account from being drawn twice. The loop stops
    // at an empty array because randomInt throws for a bound of 0.
    const [speaker] = speakers.splice(randomInt(speakers.length), 1);
    if (!speaker) return;
    // Places count from 1, so even the first comment waits. With a pace of 10 seconds the three
    // are due after 60, 120 and 180 seconds.
    db.run(
      "insert into aiErrands (userID, kind, speakerID, targetID, dueAt) values (?, 'comment', ?, ?, ?)",
      operatorID,
      speaker.userID,
      momentID,
      now() + place * PACES_APART * settings.aiPaceMs,
    );
  }
}

export function commentOnMoment(platform: Platform, accountID: string, momentID: string): void {
  const { db } = platform;
  const account = findAiAccount(db, accountID);
  const moment = db.get<{ content: string }>('select content from moments where id = ? and deletedAt = 0', momentID);
  // The account may have been switched off, or the post deleted, since the comment was planned.
  if (!account?.isActive || !moment) return;
  // a post of pictures alone has no language
  const language = /\p{L}/u.test(moment.content) ? languageOf(moment.content) : account.language === 'en' ? 'en' : 'zh';
  const lines = (MOMENT_COMMENTS[account.styleType] ?? MOMENT_COMMENTS.A)?.[language];
  const said = db
    .all<{ content: string }>('select content from momentComments where momentID = ?', momentID)
    .map(({ content }) => content);
  // Compares with whole comments under the post, whoever wrote them, so two accounts of the same
  // style don't say the same thing.
  const fresh = (lines ?? []).filter((line) => !said.includes(line));
  // With nothing fresh left the bound is still 1, which randomInt accepts; the entry at 0 is then
  // undefined and no comment is written.
  const text = fresh[randomInt(Math.max(1, fresh.length))];
  if (!text) return;
  // The comment and its log entry belong together: the entry carries the ID that addComment
  // returns, so this order is needed.
  db.transact(() => {
    const comment = { momentID, userID: accountID, content: text, requestID: newID(), at: platform.now() };
    const commentID = addComment(platform, comment);
    logSaid(platform, account.ownerID, {
      kind: 'moment_comment',
      speakerID: accountID,
      targetID: momentID,
      text,
      commentID,
    });
  });
}
