import { randomInt } from 'node:crypto';
import type { ReplyLanguage } from '@/aiops/reply/replyConfig';
import type { AiAccount } from './aiAccounts';
import { ROLE_REACTIONS, ROUND_OPENERS } from './groupPhrases';
import { accountVoice } from './personaVoices';
import { languageOf } from './voiceKnowledge';
import { inManner, isSpaced, mannersOf } from './voiceManners';

interface Round {
  language: ReplyLanguage;
  pumpMode: string;
  pumpTopic: string;
  /** whether this sentence begins the round */
  opens: boolean;
}

const anyOf = (lines: readonly string[]): string => (lines.length > 0 ? (lines[randomInt(lines.length)] ?? '') : '');

/** Without a topic somebody may begin with an interest of their own. */
function openersFor({ interests }: AiAccount, { language, pumpMode, pumpTopic }: Round): readonly string[] {
  const own = interests.split(/[,，、]/).map((interest) => interest.trim());
  const topic = pumpTopic || anyOf(['', ...own.filter((interest) => interest && languageOf(interest) === language)]);
  const openers = (ROUND_OPENERS[pumpMode] ?? ROUND_OPENERS.活跃气氛)?.[language];
  return (topic ? openers?.topic.map((line) => line.replace('{topic}', () => topic)) : openers?.plain) ?? [];
}

/** What an account says in a group, in its own manner: nothing that was said there lately, if there is something else. */
export function groupSentence(account: AiAccount, round: Round, said: readonly { text: string }[]): string {
  const { language, opens } = round;
  const reactions = (ROLE_REACTIONS[account.roleType] ?? ROLE_REACTIONS.旁观者)?.[language] ?? [];
  const manners = mannersOf(accountVoice(account).style);
  const lines = (opens ? openersFor(account, round) : reactions).map((line) => inManner(language, line, manners));
  const fresh = lines.filter((line) => !said.some(({ text }) => text.startsWith(line)));
  const line = anyOf(fresh.length > 0 ? fresh : lines);
  const { catchphrase } = account;
  const isFitting = catchphrase && languageOf(catchphrase) === language && randomInt(4) === 0;
  return isFitting ? `${line}${isSpaced(language) ? ' ' : ''}${catchphrase}` : line;
}
