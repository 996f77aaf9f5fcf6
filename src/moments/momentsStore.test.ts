/*
 * Drives the store on a fake API and checks its state when answers come late, fail or contradict
 * what the user did meanwhile. Except for the test on contacts, each test builds its own store
 * with prepare, whose default answers are overridden one call at a time or for good. For a late
 * answer, a test starts a call with a promise from later, lets something else happen and settles
 * it afterwards. The order of these lines is therefore part of what is tested: moving a mock or a
 * settle changes the case.
 */
import { expect, test, vi } from 'vitest';
import type { Moment, MomentComment, MomentPage } from '@/api/momentsApi';
import type { ImBlockedUser, ImFriend } from '@/im/types';
import { useContactStore } from '@/store/useContactStore';
import { FEED_KEY } from './momentsState';
import { createMomentsStore, momentsStore } from './momentsStore';

/**
 * isMomentGone compares by identity, so only this very object stands for a deleted post; an equal
 * copy would count as an ordinary failure.
 */
const GONE = { errCode: 20304 };

/**
 * The number is both ID and creation time, so m9 is newer than m8.
 */
const moment = (number: number, more: Partial<Moment> = {}): Moment => ({
  id: `m${number}`,
  author: { userID: 'ben', nickname: 'Ben', faceURL: '' },
  content: '',
  images: [],
  createdAt: number,
  likeCount: 0,
  liked: false,
  commentCount: 0,
  pinned: false,
  interactionsDisabled: false,
  ...more,
});

/** Posts with these numbers; the cursor is the last of them. */
const page = (numbers: number[], hasMore = true): MomentPage => {
  const last = numbers.at(-1) ?? 0;
  return { moments: numbers.map((number) => moment(number)), nextCursorAt: last, nextCursorID: `m${last}`, hasMore };
};

/**
 * By default the first page holds 9 and 8; the cursor 8 then leads to 7 and 6, and so on down.
 * From cursor 2 come 1 and 0 with hasMore false, which ends the list.
 */
function prepare() {
  const api = {
    list: vi.fn<(at: number, id: string, author?: string) => Promise<MomentPage>>(async (at) =>
      at === 0 ? page([9, 8]) : page([at - 1, at - 2], at > 3),
    ),
    like: vi.fn<(id: string) => Promise<unknown>>(async () => ({})),
    unlike: vi.fn(async () => ({})),
    remove: vi.fn(async () => ({})),
    listComments: vi.fn(async (): Promise<MomentComment[]> => []),
    addComment: vi.fn<(id: string, content: string, requestID: string) => Promise<unknown>>(async () => ({})),
    deleteComment: vi.fn(async () => ({})),
    isMomentGone: (error: unknown) => error === GONE,
    isCommentGone: () => false,
    selfUserID: () => 'alice',
    // Resolves at once, so that pauses between attempts take no real time.
    sleep: async () => {},
  };
  const store = createMomentsStore(api);
  const feed = () => store.getState().lists[FEED_KEY];
  return { api, store, feed };
}

/** A promise that the test settles. */
function later<T>() {
  let settle = (_: T) => {};
  // The executor runs synchronously, so settle is already the real resolver when it is returned.
  const promise = new Promise<T>((resolve) => {
    settle = resolve;
  });
  return { promise, settle };
}

test('a like that is told of while the posts are being read shows as well', async () => {
  const { api, store } = prepare();
  const slow = later<MomentPage>();
  api.list.mockReturnValueOnce(slow.promise);
  const reads = [store.refreshList('user:alice'), store.refreshListAnew('user:alice')];
  // Queued only after both reads were requested. Had the second gone out at once, it would have
  // received the default page without the like; had it merely joined the first, there would be one
  // call instead of two.
  api.list.mockResolvedValueOnce({ ...page([9]), moments: [moment(9, { likeCount: 1 })] });
  slow.settle(page([9]));
  await Promise.all(reads);
  expect(store.getState().byId.m9?.likeCount).toBe(1);
  expect(api.list).toHaveBeenCalledTimes(2);
});

test('a list that was asked for before a change does not undo it', async () => {
  const { api, store, feed } = prepare();
  await store.refreshList(FEED_KEY);
  const slow = later<MomentPage>();
  api.list.mockReturnValueOnce(slow.promise);
  const refresh = store.refreshList(FEED_KEY);
  await store.deleteMoment('m9');
  api.list.mockResolvedValue(page([10, 8]));
  const posted = store.showOwnPost();
  // This answer still contains m9, which was deleted after the request went out. Taking it over
  // would bring the post back, so the list must come from the later answer with 10 and 8.
  slow.settle(page([9, 8]));
  await Promise.all([refresh, posted]);
  expect(feed()?.ids).toEqual(['m10', 'm8']);
});

test('a next page that comes after a refresh leaves no gap', async () => {
  const { api, store, feed } = prepare();
  await store.refreshList(FEED_KEY);
  const slow = later<MomentPage>();
  api.list.mockReturnValueOnce(slow.promise);
  const more = store.loadMore(FEED_KEY);
  api.list.mockResolvedValueOnce(page([12, 11]));
  await store.refreshList(FEED_KEY);
  // This page follows m8, but the refreshed list now ends at m11. Appending 7 and 6 would hide the
  // posts between, so the page is dropped, and "idle" lets the next one be asked for from m11.
  slow.settle(page([7, 6]));
  await more;
  expect(feed()).toMatchObject({ ids: ['m12', 'm11'], cursorID: 'm11', more: 'idle' });
});

test('a refresh that fails keeps what is shown, and a page that failed can be asked for again', async () => {
  const { api, store, feed } = prepare();
  api.list.mockRejectedValueOnce(new Error('offline'));
  await store.refreshList(FEED_KEY);
  expect(feed()?.phase).toBe('error');
  await store.refreshList(FEED_KEY);
  api.list.mockRejectedValueOnce(new Error('offline'));
  await store.refreshList(FEED_KEY);
  // The phase is "error" only while no first page has ever come. With 9 and 8 in memory, a failed
  // refresh just marks the list as offline.
  expect(feed()).toMatchObject({ phase: 'ready', offline: true, ids: ['m9', 'm8'] });
  api.list.mockRejectedValueOnce(new Error('offline'));
  await store.loadMore(FEED_KEY);
  expect(feed()?.more).toBe('error');
  // The failed page left the cursor at m8, so the retry gets 7 and 6 and appends them.
  await store.retryMore(FEED_KEY);
  expect(feed()?.ids).toEqual(['m9', 'm8', 'm7', 'm6']);
});

test('whoever has scrolled down keeps the place when the connection is back', async () => {
  const { api, store, feed } = prepare();
  const bens = 'user:ben/';
  const shown = () => store.getState().lists[bens];
  for (const key of [FEED_KEY, bens]) {
    await store.refreshList(key);
    await store.loadMore(key);
    api.list.mockRejectedValueOnce(new Error('offline'));
    await store.refreshList(key);
  }
  api.list.mockResolvedValue(page([10, 9]));
  await store.catchUp(bens);
  // The fresh page 10, 9 meets the held list at 9, so m10 goes in front and the older pages stay,
  // along with their cursor m6.
  expect(shown()).toMatchObject({ ids: ['m10', 'm9', 'm8', 'm7', 'm6'], cursorID: 'm6', offline: false });
  await store.catchUp(FEED_KEY);
  // The feed is not moved by the same answer: m10 is only announced through newPosts.
  expect(feed()).toMatchObject({ ids: ['m9', 'm8', 'm7', 'm6'], offline: false });
  expect(store.getState().newPosts).toBe(true);

  // 30 and 29 share no post with the held list, so there may be a gap below 29. The list starts
  // over from this page instead of being joined.
  api.list.mockResolvedValue(page([30, 29]));
  await store.catchUp(bens);
  expect(shown()).toMatchObject({ ids: ['m30', 'm29'], cursorID: 'm29' });
});

test('a heart shows at once, goes back when it failed, and no older answer undoes it', async () => {
  const { api, store } = prepare();
  await store.refreshList(FEED_KEY);
  const shown = () => store.getState().byId.m9;
  const slowList = later<MomentPage>();
  api.list.mockReturnValueOnce(slowList.promise);
  const refresh = store.refreshList(FEED_KEY);
  const like = store.toggleLike('m9');
  expect(shown()).toMatchObject({ liked: true, likeCount: 1 });
  // A second tap while the first is still under way is ignored, which undefined tells apart from
  // success and failure.
  expect(await store.toggleLike('m9')).toBeUndefined();
  expect(await like).toBe(true);
  // This answer was requested before the like and says likeCount 0; the heart must survive it.
  slowList.settle(page([9, 8]));
  await refresh;
  expect(shown()).toMatchObject({ liked: true, likeCount: 1 });

  api.unlike.mockRejectedValueOnce(new Error('offline'));
  expect(await store.toggleLike('m9')).toBe(false);
  expect(shown()).toMatchObject({ liked: true, likeCount: 1 });
  // A post that is gone is no failure to report: the result is true, and m8 leaves the list.
  api.like.mockRejectedValueOnce(GONE);
  expect(await store.toggleLike('m8')).toBe(true);
  expect(store.getState().lists[FEED_KEY]?.ids).toEqual(['m9']);
});

test('a comment whose answer was lost is sent again under the same ID', async () => {
  const { api, store } = prepare();
  await store.refreshList(FEED_KEY);
  // Three timeouts use up the attempts of the first call, so it gives false; the second call
  // succeeds with the fourth request. A timeout leaves open whether the comment arrived, which is
  // why all four must carry one request ID.
  for (const _ of [1, 2, 3]) api.addComment.mockRejectedValueOnce(new Error('timeout'));
  expect(await store.addComment('m9', 'Yes!', 'm9.')).toBe(false);
  expect(await store.addComment('m9', 'Yes!', 'm9.')).toBe(true);
  expect(api.addComment).toHaveBeenCalledTimes(4);
  expect(new Set(api.addComment.mock.calls.map(([, , requestID]) => requestID)).size).toBe(1);
  // An error with this code is not tried again: the count rises by one, from four to five.
  api.addComment.mockRejectedValueOnce({ errCode: 20303 });
  expect(await store.addComment('m9', 'No', 'm9.')).toBe(false);
  expect(api.addComment).toHaveBeenCalledTimes(5);
});

test('a comment that was deleted and written anew shows its new words to whoever refreshes', async () => {
  const { api, store } = prepare();
  const ben = { userID: 'ben', nickname: 'Ben', faceURL: '' };
  const shown = () => store.getState().comments.m9?.map(({ content }) => content);
  // The count stays 1 although c1 gives way to c2, so it cannot reveal the change. The two routine
  // reads below leave the comments alone; only refreshFeedAll loads them anew.
  api.list.mockResolvedValue({ ...page([9]), moments: [moment(9, { commentCount: 1 })] });
  await store.refreshList(FEED_KEY);
  api.listComments.mockResolvedValueOnce([{ id: 'c1', author: ben, content: 'Snwo!' }]);
  await store.ensureComments('m9');
  api.listComments.mockResolvedValue([{ id: 'c2', author: ben, content: 'Snow!' }]);
  // one of many notices, and the look at each minute
  await store.refreshListAnew(FEED_KEY);
  await store.checkNewPosts();
  expect(api.listComments).toHaveBeenCalledTimes(1);
  await store.refreshFeedAll();
  await vi.waitFor(() => expect(shown()).toEqual(['Snow!']));
});

test('comments that did not come are asked for again, but not those of a post that is gone', async () => {
  const { api, store } = prepare();
  await store.refreshList(FEED_KEY);
  api.listComments.mockRejectedValueOnce(new Error('offline'));
  await store.ensureComments('m9');
  api.listComments.mockRejectedValueOnce(GONE);
  // Gives no promise to wait for, hence the waitFor. The answer GONE removes m9 and with it the
  // reason to ask, so the next loadMissed adds no third call.
  store.loadMissed();
  await vi.waitFor(() => expect(store.getState().byId.m9).toBeUndefined());
  store.loadMissed();
  expect(api.listComments).toHaveBeenCalledTimes(2);
});

// Only a post that is newer than those shown and by somebody else counts. 10 is above 9; 5 is
// below it and merely moved up; the last 10 is alice's own, and alice is the signed-in user.
test.each<[string, MomentPage, boolean]>([
  ['a friend has posted', page([10, 9]), true],
  ['a post was deleted and an older one took its place', page([9, 5]), false],
  [
    'the user has posted elsewhere',
    { ...page([9]), moments: [moment(10, { author: { userID: 'alice', nickname: '', faceURL: '' } })] },
    false,
  ],
])('new posts are announced: %s', async (_, latest, expected) => {
  const { api, store } = prepare();
  await store.refreshList(FEED_KEY);
  api.list.mockResolvedValueOnce(latest).mockResolvedValueOnce(page([], false));
  await store.checkNewPosts();
  expect(store.getState().newPosts).toBe(expected);
});

test('a look for new posts takes away what is deleted, and everything of somebody who has ended the friendship', async () => {
  const { api, store, feed } = prepare();
  const byDana = { author: { userID: 'dana', nickname: '', faceURL: '' } };
  const moments = [moment(8), moment(7, byDana), moment(6), moment(5), moment(4, byDana)];
  api.list.mockResolvedValueOnce({ ...page([4]), moments });
  await store.refreshList(FEED_KEY);
  // The page 8, 5 shows that m6 is gone, but m4 lies below its end and proves nothing by its
  // absence. It is dana's own empty list that takes away m4 along with m7.
  api.list.mockImplementation(async (_, __, author) => (author === 'dana' ? page([], false) : page([8, 5])));
  await store.checkNewPosts();
  expect(feed()?.ids).toEqual(['m8', 'm5']);
});

test('whoever is blocked is no longer heard under the posts of others', async () => {
  const { api, store } = prepare();
  const by = (userID: string): MomentComment => {
    const author = { userID, nickname: '', faceURL: '' };
    return { id: userID, author, content: '' };
  };
  await store.refreshList(FEED_KEY);
  api.listComments.mockResolvedValueOnce([by('dana'), by('ben')]);
  await store.ensureComments('m9');
  await store.ensureComments('m8');
  api.listComments.mockResolvedValueOnce([by('ben')]);
  store.forgetAuthor('dana');
  await vi.waitFor(() => expect(store.getState().comments.m9).toEqual([by('ben')]));
  // Two calls came from ensureComments and one from forgetAuthor: only m9, where dana had written,
  // is loaded again, not m8.
  expect(api.listComments).toHaveBeenCalledTimes(3);
});

test('friends who are lost and strangers who are blocked leave Moments', () => {
  // Uses the shared store, as that is the one which follows the contact store. Adding ben as a
  // friend must not trigger anything; blocking dana and losing ben must, in this order.
  const forget = vi.spyOn(momentsStore, 'forgetAuthor');
  useContactStore.setState({ friendList: [{ userID: 'ben' } as ImFriend], friendListLoadState: 'ready' });
  useContactStore.setState({ blackList: [{ userID: 'dana' } as ImBlockedUser] });
  useContactStore.setState({ friendList: [] });
  expect(forget.mock.calls).toEqual([['dana'], ['ben']]);
});

test('a post is looked for four pages down, and no further', async () => {
  const { api, store } = prepare();
  api.list.mockImplementation(async (at) => (at === 0 ? page([99]) : page([at - 1])));
  await store.refreshList(FEED_KEY);
  const onFound = vi.fn();
  expect(await store.locate('m95', onFound)).toBe(true);
  expect(await store.locate('m90', onFound)).toBe(false);
  expect(onFound).toHaveBeenCalledTimes(1);
  // Each page holds one post: 99 at the top, then 98 to 95 make four pages down. The search for
  // m90 leaves the list no longer than that.
  expect(store.getState().lists[FEED_KEY]?.ids).toHaveLength(5);

  // written on another device while this one shows the feed
  api.list.mockResolvedValueOnce(page([100, 99]));
  expect(await store.locate('m100', onFound)).toBe(true);
});

test('nothing of the former user comes back after a change of the user', async () => {
  const { api, store, feed } = prepare();
  await store.refreshList(FEED_KEY);
  const slowList = later<MomentPage>();
  api.list.mockReturnValueOnce(slowList.promise);
  const refresh = store.refreshList(FEED_KEY);
  api.addComment.mockRejectedValueOnce(new Error('timeout'));
  const comment = store.addComment('m9', 'Secret', 'm9.');
  // Comes while a read and a failed comment are both pending. The fake user ID stays alice
  // throughout, so the reset alone must make the store discard the late page and give up repeating
  // the comment.
  store.reset();
  slowList.settle(page([9]));
  await Promise.all([refresh, comment]);
  expect(feed()).toBeUndefined();
  expect(api.addComment).toHaveBeenCalledTimes(1);
});
