import { hashSecret, newReadableCode, passwordOf } from '@platform/server/account/secrets';
import { hashAnswer } from '@platform/server/account/security';
import type { Platform } from '@platform/server/platform';
import { playBenChat, playNotices, playOtherChats, prepareBenMedia } from './demoChats';
import { playGroup, prepareGroupMedia } from './demoGroup';
import { createMedia } from './demoMedia';
import { createPeople, paintFaces } from './demoPeople';
import { createStage } from './stage';

/** "What was the name of your first pet?" */
const QUESTION_ID = 4;

/** People, their chats and a group for a new platform: the pictures now, everything else at once when `play` is called. */
export async function prepareDemo(platform: Platform, password: string, setTime: (time: number | null) => void) {
  const securityAnswer = newReadableCode(8);
  const media = createMedia(platform);
  const [faces, benMedia, groupMedia, pwHash, answerHash] = await Promise.all([
    paintFaces(media),
    prepareBenMedia(media),
    prepareGroupMedia(media),
    hashSecret(passwordOf(password)),
    hashAnswer(QUESTION_ID, securityAnswer),
  ]);
  const play = () => {
    const stage = createStage(platform, setTime);
    createPeople(platform, stage, faces, { pwHash, questionID: QUESTION_ID, answerHash });
    playBenChat(platform, stage, benMedia);
    playOtherChats(platform, stage);
    playNotices(platform, stage);
    playGroup(platform, stage, groupMedia);
  };
  return { securityAnswer, play };
}
