/*
 * Lets a user search among their own friends. The IM side supplies the friends' IDs and the user's
 * remarks on them, the database supplies the account rows, and both are joined by user ID.
 * Filtering and paging then happen in memory, so a page is cut from matches and not from the whole
 * friend list.
 */
import { findUsers } from '@platform/server/account/users';
import type { Endpoints } from '@platform/server/http/endpoints';
import type { Platform } from '@platform/server/platform';
import { z } from 'zod';
import { containsWords } from '@/format/searchFold';

const searchBody = z.object({
  keyword: z.string().trim().max(100),
  pagination: z
    .object({ pageNumber: z.number().int().min(1), showNumber: z.number().int().min(1).max(100) })
    .default({ pageNumber: 1, showNumber: 10 }),
});

export function addFriendEndpoints({ db, im }: Platform, { user }: Endpoints) {
  user('/friend/search', searchBody, ({ keyword, pagination }, { userID }) => {
    const remarks = new Map(im.friendsOf(userID).map((friend) => [friend.userID, friend.remark]));
    const found = findUsers(db, [...remarks.keys()])
      .map((friend) => ({ ...friend, remark: remarks.get(friend.userID) ?? '' }))
      .filter((friend) => [friend.userID, friend.nickname, friend.remark].some((text) => containsWords(text, keyword)));
    // Pages count from 1: page 3 of 10 starts at index 20. A page past the end is empty.
    const start = (pagination.pageNumber - 1) * pagination.showNumber;
    return {
      users: found.slice(start, start + pagination.showNumber).map((friend) => ({
        userID: friend.userID,
        nickname: friend.nickname,
        remark: friend.remark,
        faceURL: friend.faceURL,
      })),
    };
  });
}
