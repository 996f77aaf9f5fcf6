/*
 * Puts a whole demo world together in two phases. The slow work, painting, storing files, hashing
 * and loading sticker packs, is awaited first; the returned `play` then writes people, wallets,
 * chats, the group and posts in one synchronous run. The caller gets the generated security answer
 * along with it.
 */
import { hashSecret, newReadableCode, passwordOf } from '@platform/server/account/secrets';
import { hashAnswer } from '@platform/server/account/security';
import type { Platform } from '@platform/server/platform';
import { addFavorite } from '@platform/server/stickers/favorites';
import { ensurePacks, requireSticker } from '@platform/server/stickers/stickers';
import { paintAiFaces, playAi } from './demoAi';
import { playBenChat, playNotices, playOtherChats, prepareBenMedia } from './demoChats';
import { playGroup, prepareGroupMedia } from './demoGroup';
import { createMedia } from './demoMedia';
import { playMoments, prepareMomentPhotos } from './demoMoments';
import { alice, createPeople, paintFaces } from './demoPeople';
import { playWallets } from './demoWallet';
import { createStage } from './stage';

/** "What was the name of your first pet?" */
const QUESTION_ID = 4;

/** Of alice, the last one in front. */
const FAVORITES = ['sparrow-hello', 'outside-tea', 'sparrow-love'];

/** People, their chats and a group for a new platform: the pictures now, everything else at once when `play` is called. */
export async function prepareDemo(platform: Platform, password: string, setTime: (time: number | null) => void) {
  const securityAnswer = newReadableCode(8);
  const media = createMedia(platform);
  // Eight jobs, seven names: `ensurePacks` comes last and its result is not taken, but it must be
  // done before `play`, which looks stickers up by id.
  const [faces, benMedia, groupMedia, photos, aiFaces, pwHash, answerHash] = await Promise.all([
    paintFaces(media),
    prepareBenMedia(media),
    prepareGroupMedia(media),
    prepareMomentPhotos(media),
    paintAiFaces(media),
    hashSecret(passwordOf(password)),
    hashAnswer(QUESTION_ID, securityAnswer),
    ensurePacks(platform),
  ]);
  // People come first, as everything after refers to their ids. Nothing in here is awaited.
  const play = () => {
    const stage = createStage(platform, setTime);
    createPeople(platform, stage, faces, { pwHash, questionID: QUESTION_ID, answerHash });
    // The wallet scene hands back a last step, which is held until all other scenes have played.
    const { leaveWithdrawal } = playWallets(platform, stage);
    playBenChat(platform, stage, benMedia);
    playOtherChats(platform, stage);
    playNotices(platform, stage);
    playGroup(platform, stage, groupMedia);
    // Added one by one, so the last id in the list is the most recent favourite.
    for (const id of FAVORITES) addFavorite(platform.db, alice, requireSticker(platform.db, id));
    playMoments(platform, photos, benMedia);
    playAi(platform, stage, aiFaces);
    leaveWithdrawal();
  };
  return { securityAnswer, play };
}
