/*
 * Fills the moments feed with posts, likes and comments whose times are worked out from the age of
 * each post. Photos are painted beforehand; the video and the four walk pictures are borrowed from
 * Ben's chat, so no second copy is stored. Older posts are played first, then Alice's notices are
 * marked as read, then the latest posts follow.
 */
import { markNoticesRead } from '@platform/server/moments/momentNotices';
import { type MomentVideo, storeMoment } from '@platform/server/moments/moments';
import { addComment, likeMoment } from '@platform/server/moments/momentTalk';
import type { Platform } from '@platform/server/platform';
import { MINUTE_MS } from '@/base/durations';
import { withReplyMarker } from '@/moments/replyMarker';
import type { prepareBenMedia } from './demoChats';
import type { Media } from './demoMedia';
import { alice, ben, chen, ines, linYue, olive, oskar } from './demoPeople';
import type { Light } from './landscape';

const HOUR = 60;
const DAY = 24 * HOUR;

/**
 * Nine photos; where a light comes back, the place number still differs, as it runs from 70 to 78
 * with the index.
 */
const LOOP: Light[] = ['dawn', 'forest', 'sea', 'autumn', 'dawn', 'forest', 'dusk', 'sea', 'night'];

const HUT_BOOK = `The hut book, word for word, because you asked.
Day one: rain. Day two: rain, but warmer.
Day three: found the path that is not on the map, and found out why it is not on the map.
Day four: the bridge is gone, the river is not.
Day five: pancakes. Everybody is friends again.
Day six: somebody has taken my left boot for a flower pot. It suits the violets.
Day seven: home. I would do it all again, with other socks.`;

/**
 * The inner `Promise.all` calls turn `boots` and `loop` into lists of addresses, while `sunrise`
 * is a single one.
 */
export async function prepareMomentPhotos(media: Media) {
  const [sunrise, boots, loop] = await Promise.all([
    media.photo(ines, 'dawn', 61),
    Promise.all([media.photo(alice, 'autumn', 62), media.photo(alice, 'forest', 63)]),
    Promise.all(LOOP.map((light, index) => media.photo(oskar, light, 70 + index))),
  ]);
  return { sunrise, boots, loop };
}

type Photos = Awaited<ReturnType<typeof prepareMomentPhotos>>;
type BenMedia = Awaited<ReturnType<typeof prepareBenMedia>>;

interface Post {
  minutesAgo: number;
  from: string;
  content: string;
  images?: string[];
  video?: MomentVideo;
  likes?: string[];
  /** `answers` counts from the first comment */
  comments?: { from: string; words: string; answers?: number }[];
}

/**
 * The request id is built from `minutesAgo`, so posts need different ages to get different ids. A
 * post of 540 minutes ago has an age of 32,400,000 ms and is stored with that much taken from now.
 */
function playPost(platform: Platform, { minutesAgo, from, likes = [], comments = [], ...post }: Post) {
  const age = minutesAgo * MINUTE_MS;
  const at = Date.now() - age;
  const momentID = storeMoment(platform.db, { ...post, userID: from, requestID: `demo-${minutesAgo}`, at });
  for (const [index, userID] of likes.entries()) {
    // Likes come at 10%, 15%, 20% of the post's age, so for a post nine hours old the first
    // arrives after 54 minutes. Being a share of the age, they stay in the past for fewer than 18
    // likes. Rounding keeps the time a whole number of milliseconds.
    likeMoment(platform, momentID, userID, Math.round(at + age * (0.1 + index / 20)));
  }
  const commentIDs: string[] = [];
  for (const [index, { from: userID, words, answers }] of comments.entries()) {
    // Only comments already added have an id in the list, so `answers` must point to an earlier
    // one. The test is against `undefined` because 0, the first comment, is a valid target.
    const content = withReplyMarker(words, answers === undefined ? undefined : commentIDs[answers]);
    const requestID = `demo-${minutesAgo}-${index}`;
    // Comments start half way through the post's age and go on in steps of a tenth; a sixth one
    // would land on the present moment.
    const commentAt = Math.round(at + age * (0.5 + index / 10));
    commentIDs.push(addComment(platform, { momentID, userID, content, requestID, at: commentAt }));
  }
}

/** What alice and her friends have posted this week. */
export function playMoments(platform: Platform, photos: Photos, { walk, video }: BenMedia) {
  // `videoElem` is optional in the message type, hence the defaults.
  const { videoUrl: url = '', snapshotUrl: coverURL = '', duration: durationSec = 0 } = video.videoElem ?? {};
  const older: Post[] = [
    {
      minutesAgo: 6 * DAY,
      from: alice,
      content: 'New boots, old trail.',
      images: photos.boots,
      likes: [ines, oskar, linYue],
    },
    { minutesAgo: 5 * DAY, from: oskar, content: HUT_BOOK, likes: [alice, ben] },
    {
      minutesAgo: 4 * DAY,
      from: ben,
      content: 'The hills did this for exactly six seconds.',
      video: { url, coverURL, durationSec },
      likes: [alice, olive, ines],
    },
    {
      minutesAgo: 2 * DAY,
      from: ben,
      content: 'Four of the good ones',
      images: walk.map(({ pictureElem }) => pictureElem?.sourcePicture?.url ?? ''),
      likes: [alice, chen],
    },
  ];
  const latest: Post[] = [
    {
      minutesAgo: DAY,
      from: linYue,
      content: '阳台上的番茄终于红了，谁要来尝尝？',
      likes: [alice, chen],
      comments: [{ from: chen, words: '给我留两个！' }],
    },
    {
      minutesAgo: 9 * HOUR,
      from: oskar,
      content: 'The ridge loop, from the chapel to the hut and back',
      images: photos.loop,
      likes: [ben],
      comments: [{ from: ben, words: 'Next time wake me too' }],
    },
    {
      minutesAgo: 3 * HOUR,
      from: alice,
      content: 'Does anybody have a long ladder?',
      likes: [oskar],
      comments: [
        { from: ben, words: 'In the shed, where else' },
        { from: alice, words: 'Of course it is', answers: 0 },
      ],
    },
    { minutesAgo: 25, from: ines, content: 'Up at five. Worth it.', images: [photos.sunrise], likes: [ben] },
  ];
  for (const post of older) playPost(platform, post);
  // Stands between the two loops, so when it runs only the older posts have brought Alice any
  // notices. Moving it below the second loop would take in the latest likes and answers too.
  markNoticesRead(platform, alice, Date.now());
  for (const post of latest) playPost(platform, post);
}
