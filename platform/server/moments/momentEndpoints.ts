/*
 * Registers the calls under /moment, each with a schema for its body and a handler that gets the
 * parsed body and the caller. Handlers check the request itself, such as sizes, media and posting
 * rate, and leave storage, visibility and notices to the neighbouring modules. Publishing takes
 * the longest path: repeat check, content, permission, rate, then one transaction. Nothing is kept
 * here between calls; what makes repeats harmless is the request ID stored with each post and
 * comment.
 */
import { findUser } from '@platform/server/account/users';
import { planComments } from '@platform/server/aiops/comments';
import type { Db } from '@platform/server/database';
import type { Endpoints } from '@platform/server/http/endpoints';
import { badRequest, notAllowed, Refusal } from '@platform/server/http/refusal';
import { objectOf } from '@platform/server/objects/objectStore';
import type { Platform } from '@platform/server/platform';
import { z } from 'zod';
import { DAY_MS, MINUTE_MS } from '@/base/durations';
import { codePointCount, isLongerThan } from '@/format/graphemes';
import { parseReplyMarker } from '@/moments/replyMarker';
import { createAudience } from './audience';
import { listNotices, markNoticesRead, noticeSummary } from './momentNotices';
import {
  countMomentsSince,
  cursorBefore,
  deleteMoment,
  isPublished,
  listMoments,
  type MomentVideo,
  momentRecords,
  requireMoment,
  storeMoment,
  withdrawMoment,
} from './moments';
import { addComment, deleteComment, likeMoment, listComments, unlikeMoment } from './momentTalk';

/**
 * Counted after trimming for posts, and without the reply marker for comments. The looser limit in
 * `text` is met first, while the body is parsed.
 */
const TEXT_MAX = 1000;
const COMMENT_MAX = 500;
const IMAGES_MAX = 9;
const VIDEO_MAX_SEC = 60;
/**
 * Both windows slide with the clock and count stored posts, including those deleted since.
 */
const POSTS_A_MINUTE = 5;
const POSTS_A_DAY = 50;
/** The app has no words for somebody who likes or comments without end. */
const TALK_BUDGET = { budget: [[60, MINUTE_MS, 20302]] } as const;

const id = z.string().max(100);
const link = z.string().max(1000);
const requestID = z.string().min(1).max(100);
/** a character may be made of several */
const text = z.string().max(20_000);

/**
 * An empty `cursorID` asks for the first page, whatever the time beside it says.
 */
const cursor = { cursorCreatedAt: z.number().int().min(0).default(0), cursorID: id.default('') };

/**
 * Everything but `requestID` has a default, so a post of text alone passes; `durationSec` matters
 * only when there is a video.
 */
const publishBody = z.object({
  content: text.default(''),
  images: z.array(link).max(IMAGES_MAX).default([]),
  video: link.default(''),
  videoCoverURL: link.default(''),
  durationSec: z.number().int().min(1).max(VIDEO_MAX_SEC).default(1),
  requestID,
  /** operators only: their AI accounts comment on it */
  aiComment: z.boolean().default(false),
});

/** The path of an object of ours that is what it is posted as. */
function requireMedia(db: Db, url: string, kind: 'image' | 'video'): string {
  const object = objectOf(db, url);
  // An unknown object gives undefined here, which is refused just like a wrong type.
  if (!object?.mime.startsWith(`${kind}/`)) throw badRequest(`Not a stored ${kind}`);
  return `/object/${object.key}`;
}

/**
 * With 4 posts in the last minute the next one passes and becomes the fifth; with 5 it is refused.
 */
function requireRoomToPost(db: Db, userID: string, now: number) {
  if (countMomentsSince(db, userID, now - MINUTE_MS) >= POSTS_A_MINUTE) throw new Refusal(20300, 'Posting too often');
  if (countMomentsSince(db, userID, now - DAY_MS) >= POSTS_A_DAY) throw new Refusal(20301, 'Enough posts for today');
}

export function addMomentEndpoints(platform: Platform, { user }: Endpoints) {
  const { db, im, settings } = platform;

  const listBody = z.object({ ...cursor, authorID: id.default(''), fromID: id.default('') });
  user('/moment/list', listBody, ({ authorID, fromID, ...page }, { userID }) => {
    const audience = createAudience(im, userID);
    // An author whom the reader may not see leaves no authors, so the answer is an empty list and
    // not a refusal.
    const authors = authorID ? [authorID].filter(audience.sees) : audience.authors();
    // `fromID` wins over the page's own cursor. `cursorBefore` lengthens the ID, and 'abc' sorts
    // before 'abc~', so the named post itself opens the page.
    const { rows, next } = listMoments(db, authors, fromID ? cursorBefore(requireMoment(db, fromID)) : page);
    return { moments: momentRecords(db, rows, userID, audience), ...next };
  });

  user('/moment/publish', publishBody, ({ requestID, aiComment, ...post }, { userID, isAdmin }) => {
    // the answer to the first one got lost
    if (isPublished(db, userID, requestID)) return;
    // The trimmed text is what is measured and stored, so blanks alone count as no text.
    const content = post.content.trim();
    if (codePointCount(content) > TEXT_MAX) throw badRequest('The text is too long');
    const images = post.images.map((url) => requireMedia(db, url, 'image'));
    // The cover passes the same check as the video, so a video without a stored picture as its
    // cover is refused.
    const video: MomentVideo | undefined = post.video
      ? {
          url: requireMedia(db, post.video, 'video'),
          coverURL: requireMedia(db, post.videoCoverURL, 'image'),
          durationSec: post.durationSec,
        }
      : undefined;
    if (video && images.length > 0) throw badRequest('Either pictures or a video');
    if (!content && !video && images.length === 0) throw badRequest('There is nothing in it');
    if (findUser(db, userID)?.mayPostMoments === 0) throw new Refusal(20306, 'May not post');
    // Comes after the repeat check, so repeating the fifth post of a minute still succeeds.
    if (settings.rateLimits) requireRoomToPost(db, userID, Date.now());
    // If planning the comments throws, the post is not kept either.
    db.transact(() => {
      const momentID = storeMoment(db, { userID, content, images, video, requestID });
      // For anybody but an operator the wish is passed over and the post goes out without it.
      if (aiComment && isAdmin) planComments(platform, userID, momentID);
    });
  });

  // Publishing answers without a post ID, so the request ID is what a client can name its post by.
  user(
    '/moment/withdraw',
    z.object({ requestID }),
    ({ requestID }, { userID }) => withdrawMoment(platform, userID, requestID),
    TALK_BUDGET,
  );

  user('/moment/delete', z.object({ id }), ({ id }, { userID }) => {
    const moment = requireMoment(db, id);
    // A post that is gone was already refused one step earlier, with a different code.
    if (moment.userID !== userID) throw notAllowed('Not a post of yours');
    deleteMoment(platform, moment);
  });

  user('/moment/like', z.object({ id }), ({ id }, { userID }) => likeMoment(platform, id, userID), TALK_BUDGET);
  user('/moment/unlike', z.object({ id }), ({ id }, { userID }) => unlikeMoment(platform, id, userID), TALK_BUDGET);

  // The time in the cursor is not passed on: `listComments` looks it up from the comment's ID.
  user('/moment/comment/list', z.object({ momentID: id, ...cursor }), ({ momentID, cursorID }, { userID }) =>
    listComments(platform, momentID, userID, cursorID),
  );

  user(
    '/moment/comment/add',
    z.object({ momentID: id, content: text, requestID }),
    ({ momentID, content, requestID }, { userID }) => {
      // The marker is taken off just for measuring; the content is stored with it, because
      // `addComment` reads from it who is answered.
      const said = parseReplyMarker(content).text;
      if (!said.trim() || isLongerThan(said, COMMENT_MAX)) throw badRequest('Too short or too long');
      addComment(platform, { momentID, userID, content, requestID });
    },
    TALK_BUDGET,
  );

  user('/moment/comment/delete', z.object({ id }), ({ id }, { userID }) => deleteComment(platform, id, userID));

  user('/moment/notify/list', z.object(cursor), (from, { userID }) => listNotices(platform, userID, from));

  // Without `before`, everything up to now is marked as read.
  user(
    '/moment/notify/read',
    z.object({ all: z.literal(true), before: z.number().int().min(0).optional() }),
    ({ before = Date.now() }, { userID }) => markNoticesRead(platform, userID, before),
  );

  user('/moment/notify/summary', z.object({}), (_, { userID }) => noticeSummary(platform, userID));
}
