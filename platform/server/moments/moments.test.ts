/*
 * Runs the moments endpoints against a started test platform, with demo people who call them over
 * their own tokens and listen on live connections. Each test begins with `prepare`, which gives it
 * a platform and a set of helpers of its own. The tests follow whole stories: friends talking,
 * friendships ending, repeated requests, long talks, limits on posting and official posts.
 * Refusals are checked by their error codes.
 */
import { join } from 'node:path';
import { openDatabase } from '@platform/server/database';
import { connect } from '@platform/server/testConnection';
import { PASSWORD, startTestPlatform } from '@platform/server/testing';
import { expect, test } from 'vitest';
import type { MomentAuthor } from '@/api/momentsApi';

/** The demo people: ben, chen and alice are friends of each other; dana knows none of them. */
async function prepare() {
  const platform = await startTestPlatform({ demoData: true, demoPassword: PASSWORD });
  const names = ['alice', 'ben', 'chen', 'dana'] as const;
  // Everybody signs in at once. Each sign-in yields two tokens: `chatToken` for the endpoints and
  // `imToken` for the live connection.
  const people = Object.fromEntries(
    await Promise.all(names.map(async (name) => [name, (await platform.signIn(name)).data])),
  );
  // Takes the person first and the call second, so `as('ben')` can be used for any path.
  const as = (name: (typeof names)[number]) => async (path: string, body: object) =>
    platform.call(`/moment${path}`, body, people[name].chatToken);
  const screen = (name: (typeof names)[number]) => connect(platform.url(), people[name].imToken);
  const idOf = (name: (typeof names)[number]): string => people[name].userID;

  // The content doubles as the request ID, so posting the same words twice in one test counts as a
  // repeat. The ID comes from ben's own list, newest first, because publishing does not return it.
  const post = async (content: string) => {
    await as('ben')('/publish', { content, requestID: content });
    const { moments } = (await as('ben')('/list', { authorID: idOf('ben') })).data;
    expect(moments[0].content).toBe(content);
    return moments[0].id as string;
  };
  // Reads the first page alone.
  const feedOf = async (name: (typeof names)[number]): Promise<string[]> =>
    (await as(name)('/list', {})).data.moments.map(({ content }: { content: string }) => content);
  const commentsFor = async (name: (typeof names)[number], momentID: string) =>
    (await as(name)('/comment/list', { momentID })).data.comments;
  return { ...platform, as, screen, idOf, post, feedOf, commentsFor };
}

test('friends talk under a post and hear of it; nobody else sees any of it', async () => {
  const { as, screen, post, feedOf, commentsFor } = await prepare();
  const id = await post('Bread day');
  // Connected before the like and the comments, so that their signals find an open screen.
  const ben = await screen('ben');
  const chen = await screen('chen');

  expect(await feedOf('chen')).toContain('Bread day');
  await as('chen')('/like', { id });
  // The number is left open; what matters here is that the signal arrives.
  expect(await ben.nextCustom('moments_notify_new')).toMatchObject({ data: { unreadCount: expect.any(Number) } });
  await as('chen')('/comment/add', { momentID: id, content: 'Rye?', requestID: 'c1' });
  const [question] = await commentsFor('ben', id);
  // Names chen's comment in the marker, so chen is told of a reply and ben of a comment.
  await as('alice')('/comment/add', { momentID: id, content: `[[re:${question.id}]]Always`, requestID: 'c2' });
  await chen.nextCustom('moments_notify_new');
  const { notifications } = (await as('chen')('/notify/list', {})).data;
  // The content comes without its marker.
  expect(notifications[0]).toMatchObject({ type: 'reply', content: 'Always', momentID: id, momentDigest: 'Bread day' });
  // a notice leads to its post, however far down that is by now
  await post('Later');
  // 'Later' is newer by now, so this post comes first just because `fromID` starts the page at it.
  expect((await as('chen')('/list', { fromID: id })).data.moments[0].id).toBe(id);
  expect((await as('chen')('/list', { fromID: 'gone' })).errCode).toBe(20304);
  // Newest first: alice's answer, chen's question, chen's like.
  const told = (await as('ben')('/notify/list', {})).data.notifications.slice(0, 3);
  expect(told.map(({ type }: { type: string }) => type)).toEqual(['comment', 'comment', 'like']);

  expect(await feedOf('dana')).not.toContain('Bread day');
  // For a stranger the post exists but is closed: 20303, not the 20304 of a post that is gone.
  expect((await as('dana')('/like', { id })).errCode).toBe(20303);
  expect((await as('dana')('/comment/list', { momentID: id })).errCode).toBe(20303);
  expect((await as('dana')('/comment/add', { momentID: id, content: 'Hi', requestID: 'c3' })).errCode).toBe(20303);
  // Chen can see the post, but it is not his to delete.
  expect((await as('chen')('/delete', { id })).errCode).toBe(1002);
  // Owning the post gives ben no right over chen's comment, and the answer is the same as for a
  // comment that is gone.
  expect((await as('ben')('/comment/delete', { id: question.id })).errCode).toBe(20305);
});

test('whom one side removed or blocked sees nothing more, and is not heard either', async () => {
  const { as, screen, idOf, post, feedOf, commentsFor } = await prepare();
  const id = await post('Only for friends');
  await as('chen')('/like', { id });
  await as('chen')('/comment/add', { momentID: id, content: 'Hello', requestID: 'c1' });
  // Asks anew at each call, so it shows who is heard at that moment.
  const actors = async (): Promise<string[]> =>
    (await as('ben')('/notify/list', {})).data.notifications.map(({ actor }: { actor: MomentAuthor }) => actor.userID);
  expect(await actors()).toContain(idOf('chen'));

  const ben = await screen('ben');
  // One side is enough: ben removes chen, and chen loses sight of ben's posts.
  await ben.request('deleteFriend', idOf('chen'));
  expect(await feedOf('chen')).not.toContain('Only for friends');
  // Listing a closed author gives an empty list, while commenting under the post is refused.
  expect((await as('chen')('/list', { authorID: idOf('ben') })).data.moments).toEqual([]);
  expect((await as('chen')('/comment/add', { momentID: id, content: 'Still?', requestID: 'c2' })).errCode).toBe(20303);
  // The earlier like and comment are still stored; they are filtered out when the notices are
  // read.
  expect(await actors()).not.toContain(idOf('chen'));
  // Alice is still a friend of both, yet chen's comment under ben's post has vanished for her too.
  expect(await commentsFor('alice', id)).toEqual([]);

  // under the post of a friend of both they are as good as strangers to each other, in both directions
  await as('alice')('/publish', { content: 'Tea', requestID: 'tea' });
  const tea = (await as('alice')('/list', { authorID: idOf('alice') })).data.moments[0].id;
  await as('ben')('/comment/add', { momentID: tea, content: 'Green', requestID: 'c3' });
  expect(await commentsFor('chen', tea)).toEqual([]);
  // Alice hears both, so the ID of ben's comment is fetched through her.
  const [green] = await commentsFor('alice', tea);
  await as('chen')('/comment/add', { momentID: tea, content: `[[re:${green.id}]]Black`, requestID: 'c4' });
  // The one comment is ben's own. Chen's answer was accepted, but ben neither sees it nor is told
  // of it.
  expect(await commentsFor('ben', tea)).toHaveLength(1);
  expect(await actors()).not.toContain(idOf('chen'));

  const alice = await screen('alice');
  // Here the one who blocks is the reader: alice no longer gets ben's posts and cannot like them.
  await alice.request('addBlack', { toUserID: idOf('ben') });
  expect(await feedOf('alice')).not.toContain('Only for friends');
  expect((await as('alice')('/like', { id })).errCode).toBe(20303);
});

test('a request that is repeated does its work once', async () => {
  const { as, post, feedOf, commentsFor, idOf } = await prepare();
  const id = await post('Once');
  // `post` used 'Once' as request ID as well, so this is the same request again.
  await as('ben')('/publish', { content: 'Once', requestID: 'Once' });
  expect((await feedOf('ben')).filter((content) => content === 'Once')).toHaveLength(1);

  const comment = { momentID: id, content: 'Me too', requestID: 'c1' };
  // The repeat is answered as a success, not as an error.
  for (const _ of [1, 2]) expect((await as('chen')('/comment/add', comment)).errCode).toBe(0);
  const [said, ...others] = await commentsFor('ben', id);
  expect(others).toEqual([]);
  await as('chen')('/comment/delete', { id: said.id });
  // Repeating a request does not bring a deleted comment back, whereas the same words under a new
  // ID are accepted.
  expect((await as('chen')('/comment/add', comment)).errCode).toBe(20305);
  await as('chen')('/comment/add', { ...comment, requestID: 'c2' });

  const unread = async () => (await as('ben')('/notify/summary', {})).data.unreadCount;
  const before = await unread();
  for (const path of ['/like', '/like', '/unlike', '/like']) await as('chen')(path, { id });
  // Four calls add one notice: the second like changes nothing, and the third meets the notice
  // left by the first.
  expect(await unread()).toBe(before + 1);
  const [moment] = (await as('chen')('/list', { authorID: idOf('ben') })).data.moments;
  // Two comments were stored, but the deleted one is not counted.
  expect(moment).toMatchObject({ likeCount: 1, liked: true, commentCount: 1 });

  expect((await as('ben')('/delete', { id })).errCode).toBe(0);
  expect((await as('ben')('/delete', { id })).errCode).toBe(20304);
  // what has been deleted since does not come back, and nobody is told that it is out
  expect((await as('ben')('/publish', { content: 'Once', requestID: 'Once' })).errCode).toBe(20304);
  expect(await feedOf('ben')).not.toContain('Once');
  // a post is taken back, also before it comes
  await as('ben')('/publish', { content: 'Oops', requestID: 'late' });
  // 'late' is withdrawn after it was published; 'later' is withdrawn before, and twice, which
  // succeeds each time.
  for (const requestID of ['late', 'later', 'later'])
    expect((await as('ben')('/withdraw', { requestID })).errCode).toBe(0);
  await as('ben')('/publish', { content: 'Oops', requestID: 'later' });
  expect(await feedOf('chen')).not.toContain('Oops');
  // `before` included the notice of comment 'c2', and the like made it one more. Deleting the post
  // removed both, which leaves one less than `before`.
  expect(await unread()).toBe(before - 1);
});

test('all comments of a long talk can be read, page by page', async () => {
  const { dataDir, as, post, idOf } = await prepare();
  // Writes to the platform's database file directly, so the 501 comments pass no endpoint and
  // cause no notices.
  const db = openDatabase(join(dataDir, 'platform.sqlite'));
  const id = await post('Which colour?');
  // Whole-number division gives neighbours the same time: 2 and 3 get 1, 4 and 5 get 2. Comments
  // can then be told apart by time and ID together, not by time alone. Comment 1 has time 0 to
  // itself and is the oldest.
  db.run(
    `with recursive n(i) as (select 1 union all select i + 1 from n where i < 501)
     insert into momentComments (id, momentID, userID, content, requestID, createdAt)
     select 'c' || i, ?, ?, i, 'r' || i, i / 2 from n`,
    id,
    idOf('chen'),
  );
  db.close();
  // An undefined `cursorID` drops out of the JSON, so the default for the first page applies.
  const page = async (cursorID?: string) => (await as('ben')('/comment/list', { momentID: id, cursorID })).data;
  const first = await page();
  expect([first.comments.length, first.hasMore]).toEqual([500, true]);
  // The first page ends with 'c2', so one comment is left for the second.
  expect(await page(first.comments.at(-1).id)).toMatchObject({ comments: [{ content: '1' }], hasMore: false });
});

test('only stored media of the right kind are posted, and not without end', async () => {
  const { as, idOf } = await prepare();
  // The same request ID serves for all attempts, since a refused post stores nothing that would
  // make the next one a repeat.
  const refused = async (post: object) => (await as('ben')('/publish', { requestID: 'r', ...post })).errCode;
  expect(await refused({ content: '  ' })).toBe(1001);
  expect(await refused({ images: ['https://elsewhere.example/object/202601/x.jpg'] })).toBe(1001);
  // One character over the limit for posts, yet well within what the schema lets through.
  expect(await refused({ content: 'a'.repeat(1001) })).toBe(1001);
  const { moments } = (await as('alice')('/list', {})).data;
  const video = moments.find((moment: { video?: object }) => moment.video).video;
  // Both objects are stored, but each is offered as the other kind: a video among the pictures,
  // then a picture as the video.
  expect(await refused({ images: [video.url] })).toBe(1001);
  expect(await refused({ video: video.coverURL, videoCoverURL: video.coverURL })).toBe(1001);
  expect(await refused({ video: video.url, videoCoverURL: video.coverURL, durationSec: 6 })).toBe(0);

  // With the video accepted above, these four make five posts within the minute.
  for (const n of [2, 3, 4, 5]) await as('ben')('/publish', { content: `${n}`, requestID: `${n}` });
  // A repeat is recognised before the rate is checked; the sixth new post is refused.
  expect((await as('ben')('/publish', { content: '5', requestID: '5' })).errCode).toBe(0);
  expect((await as('ben')('/publish', { content: '6', requestID: '6' })).errCode).toBe(20300);
  expect((await as('ben')('/list', { authorID: idOf('ben') })).data.moments[0].content).toBe('5');
});

test('the official posts are for everybody, the pinned ones first, and stay without comments', async () => {
  const { as } = await prepare();
  const { moments } = (await as('dana')('/list', { authorID: '10000' })).data;
  // Dana has no friends among the demo people and still gets these posts. The pinned ones lead the
  // first page.
  expect(moments.map(({ pinned }: { pinned: boolean }) => pinned)).toEqual([true, true, false]);
  // 20307 rather than 20303: the post is visible to her, but closed to likes.
  expect((await as('dana')('/like', { id: moments[0].id })).errCode).toBe(20307);
});
