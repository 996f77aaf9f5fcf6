/*
 * Stores the fixed posts above under the official account, so that there is something to read from
 * the start.
 */
import type { Db } from '@platform/server/database';
import { storeMoment } from '@platform/server/moments/moments';
import { OFFICIAL_ACCOUNT_ID } from '@/format/names';

/** The newest first; everybody reads them, in either language. */
const POSTS = [
  {
    pinned: true,
    content:
      'Welcome to Moments! What you post here, only your friends see. Comments are read by all friends of whoever posted.\n欢迎！你在这里发布的内容，只有好友能看到；评论则会被发布者的所有好友看到。',
  },
  {
    pinned: true,
    content: 'We never ask for your password or a login code.\n我们绝不会向你索要密码或登录验证码。',
  },
  {
    pinned: false,
    content:
      'Hello! This is the official account. News about the app comes from here.\n你好！这里是官方账号，应用的最新消息会在这里发布。',
  },
];

/** A new person's feed is not empty. */
export function postOfficialMoments(db: Db) {
  // Read once, so that the posts lie exactly one minute apart. The first gets the present time and
  // the third is two minutes old, which makes the order of the array the order in time.
  const now = Date.now();
  for (const [index, post] of POSTS.entries()) {
    storeMoment(db, { userID: OFFICIAL_ACCOUNT_ID, requestID: `first-${index}`, at: now - index * 60_000, ...post });
  }
}
