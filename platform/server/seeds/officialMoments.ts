import { OFFICIAL_ID } from '@platform/server/account/users';
import type { Db } from '@platform/server/database';
import { storeMoment } from '@platform/server/moments/moments';

/** The newest first; everybody reads them, in either language. */
const POSTS = [
  {
    pinned: true,
    content:
      'Welcome to Moments! Here you see what your friends post, and only your friends see what you post.\n欢迎来到好友动态！这里会显示好友发布的内容，你的动态也只有好友能看到。',
  },
  {
    pinned: true,
    content:
      'Nobody from our team will ever ask for your password or a login code. Keep both to yourself.\n我们的工作人员绝不会向你索要密码或登录验证码，请勿告诉任何人。',
  },
  {
    pinned: false,
    content:
      'Hello! This is the official account. News about the app comes from here.\n你好！这里是官方账号，应用的最新消息会在这里发布。',
  },
];

/** A new person's feed is not empty. */
export function postOfficialMoments(db: Db) {
  const now = Date.now();
  for (const [index, post] of POSTS.entries()) {
    storeMoment(db, { userID: OFFICIAL_ID, requestID: `first-${index}`, at: now - index * 60_000, ...post });
  }
}
