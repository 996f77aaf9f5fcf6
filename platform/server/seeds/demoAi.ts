/*
 * Fills the demo with AI accounts, a group they talk in, and their answers to one person. The
 * pictures are painted first, as that is asynchronous; `playAi` then plays the events in the past,
 * accounts before the group and the group before its talk. Accounts, faces and lines of talk are
 * tied together by their place in `ACCOUNTS`. What is said goes through the same functions as on a
 * running server.
 */
import { speak } from '@platform/server/aiops/activity';
import { addAiAccount } from '@platform/server/aiops/aiAccounts';
import { runErrands } from '@platform/server/aiops/aiClock';
import { planComments } from '@platform/server/aiops/comments';
import { minuteOfDay } from '@platform/server/aiops/dayHours';
import { changePump } from '@platform/server/aiops/pumps';
import { answerPerson } from '@platform/server/aiops/replies';
import { storeMoment } from '@platform/server/moments/moments';
import type { Platform } from '@platform/server/platform';
import { formatIsoDate } from '@/format/time';
import { groupConversationID } from '@/im/conversationIds';
import type { Media } from './demoMedia';
import { ines, linYue, olive, oskar } from './demoPeople';
import type { Light } from './landscape';
import type { Stage } from './stage';

/**
 * These two count minutes, the unit of all the times before now in here; `NEXT_ROUND_MS` is in
 * milliseconds.
 */
const HOUR = 60;
const DAY = 24 * HOUR;
const NEXT_ROUND_MS = 90 * 60_000;

type Account = Parameters<typeof addAiAccount>[2];

/**
 * The order matters: `TALK` names speakers by index, the first five join the group, and the first
 * one also answers in a private chat. Insert new accounts at the end.
 */
const ACCOUNTS: (Omit<Account, 'faceURL'> & { light: Light })[] = [
  {
    nickname: 'Maya Linden',
    gender: 2,
    language: 'en',
    light: 'dawn',
    roleType: '热心肠',
    styleType: 'B',
    chronotype: 'early',
    age: 32,
    region: 'Bristol',
    occupation: 'Gardener',
    interests: 'balcony vegetables, seed swaps',
    personality: 'Friendly and practical',
    catchphrase: 'Happy to help',
  },
  {
    nickname: 'Jonas Reed',
    gender: 1,
    language: 'en',
    light: 'forest',
    roleType: '质疑者',
    styleType: 'D',
    chronotype: 'normal',
    age: 44,
  },
  { nickname: '小满', gender: 2, language: 'zh', light: 'sea', roleType: '捧场者', styleType: 'C', chronotype: 'late' },
  {
    nickname: 'Theo Marsh',
    gender: 1,
    language: 'en',
    light: 'autumn',
    roleType: '新手',
    styleType: 'A',
    chronotype: 'normal',
  },
  {
    nickname: 'Freya Holm',
    gender: 2,
    language: 'en',
    light: 'night',
    roleType: '老用户',
    styleType: 'B',
    chronotype: 'late',
  },
  {
    nickname: '老周',
    gender: 1,
    language: 'zh',
    light: 'dusk',
    roleType: '潜水员',
    styleType: 'D',
    chronotype: 'early',
    isActive: false,
  },
];

/** What the accounts said in the group, by their place in the list above. */
const TALK: [hoursAgo: number, speaker: number, words: string][] = [
  [50, 0, 'Tell me your best tip on balcony gardens.'],
  [49.98, 4, 'The first month is the hardest, then it runs.'],
  [49.95, 3, 'I am new to this, where do I begin?'],
  [28, 1, 'I have been thinking about balcony gardens. What is your take?'],
  [27.97, 2, 'Love this.'],
  [27.94, 0, 'I wrote down a few tips, shall I post them?'],
  [4, 4, 'Anybody else in the mood for balcony gardens today?'],
  [3.97, 1, 'Is it really that good, though?'],
  [3.94, 3, 'I will try it this weekend.'],
];

/**
 * The faces come back in the order of `ACCOUNTS`, whichever is finished first, so `playAi` can
 * pair them by index.
 */
export const paintAiFaces = async (media: Media) => ({
  faces: await Promise.all(ACCOUNTS.map(({ light }, index) => media.avatar(olive, light, index + 300))),
  group: await media.avatar(olive, 'forest', 330),
});

/** What the accounts say by themselves: under a post of Olive's, and to what she writes to one of them. */
function playAnswers(platform: Platform, { at, read }: Stage, accountID: string) {
  // in the middle of the day, when nobody sleeps
  const noon = minuteOfDay(Date.now()) + 12 * HOUR;
  // `noon` is the number of minutes since 12:00 yesterday: at 15:00 it is 900 + 720 = 1620, which
  // is 27 hours ago.
  const post = { userID: olive, content: 'The first seedlings are out. Who needs some?', requestID: 'demo-seedlings' };
  const momentID = storeMoment(platform.db, { ...post, at: Date.now() - noon * 60_000 });
  at(noon, () => planComments(platform, olive, momentID));
  // One and ten minutes after the post, as a smaller number lies nearer to now.
  for (const minutes of [1, 10]) at(noon - minutes, () => runErrands(platform));
  const content = { content: 'Twelve people have asked for seedlings already.' };
  const told = at(noon, () => platform.im.post({ sendID: olive, recvID: accountID, contentType: 101, content }));
  at(noon - 1, () => answerPerson(platform, accountID, olive, told.seq));
  // One past the message just posted is the place of an answer that directly follows it, so the
  // chat starts out read.
  read(olive, { ...told, seq: told.seq + 1 });
}

/** Olive's AI accounts, a group that they keep lively, and what they said on three days. */
export function playAi(platform: Platform, stage: Stage, pictures: Awaited<ReturnType<typeof paintAiFaces>>) {
  const { db, im } = platform;
  const { at } = stage;
  // Six days back, a day before the group, which needs these IDs as its members.
  const accountIDs = at(6 * DAY, () =>
    ACCOUNTS.map(({ light: _, ...account }, index) =>
      addAiAccount(platform, olive, { ...account, faceURL: pictures.faces[index] ?? '' }),
    ),
  );
  const groupInfo = { groupName: 'Balcony Gardens', faceURL: pictures.group, groupType: 2 };
  const { groupID } = at(5 * DAY, () =>
    im.request(olive, 'createGroup', { groupInfo, memberUserIDs: accountIDs.slice(0, 5) }),
  );
  for (const userID of [ines, oskar, linYue]) at(5 * DAY - HOUR, () => im.addMember(groupID, userID));
  changePump(platform, groupID, olive, { isPumping: true, pumpTopic: 'balcony gardens' });
  // Makes it look as if today's first round is over and the next is due in 90 minutes. It has to
  // come after `changePump`, because an update changes only a row that exists.
  db.run(
    'update groupPumps set nextRoundAt = ?, rounds = 1, roundsDay = ? where groupID = ?',
    Date.now() + NEXT_ROUND_MS,
    formatIsoDate(Date.now()),
    groupID,
  );
  // Fractions of an hour space the lines: 50 and 49.98 hours are 3000 and 2998.8 minutes, so the
  // answer comes 1.2 minutes later.
  for (const [hoursAgo, speaker, text] of TALK) {
    const speakerID = accountIDs[speaker];
    if (!speakerID) continue;
    at(hoursAgo * HOUR, () => speak(platform, olive, { kind: 'group_message', speakerID, targetID: groupID, text }));
  }
  if (accountIDs[0]) playAnswers(platform, stage, accountIDs[0]);
  // Without any activity `max` gives null, which becomes 0. Otherwise this is the last thing the
  // accounts did in the group, and `olive` has read everything up to it.
  const seq = db.get<{ seq: number }>('select max(seq) as seq from aiActivity where targetID = ?', groupID)?.seq ?? 0;
  im.request(olive, 'markConversationMessageAsRead', { conversationID: groupConversationID(groupID), seq });
}
