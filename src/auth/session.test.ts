// @vitest-environment jsdom
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';

const sdkLogout = vi.hoisted(() => vi.fn(async () => {}));
const startImSession = vi.hoisted(() => vi.fn());
/** gets the token that the server is told to forget */
const leaveServer = vi.hoisted(() => vi.fn());
const deleteSdkDatabases = vi.hoisted(() => vi.fn(async () => 1));
vi.mock('@/diagnostics/localDbCleanup', () => ({ deleteSdkDatabases, deleteIndexedDbQuietly: vi.fn() }));
/**
 * Answers with no unsent messages unless a test sets others.
 */
const getUnsentMessages = vi.hoisted(() => vi.fn(async () => ({ data: [] as object[] })));
vi.mock('@/im/imsdk', () => ({ IMSDK: { logout: sdkLogout, getUnsentMessages } }));
vi.mock('@/im/session/startImSession', () => ({ startImSession }));
vi.mock('@/im/session/conversationSnapshot', () => ({
  hydrateConversationSnapshot: vi.fn(),
  stopSnapshotWriter: vi.fn(),
}));
vi.mock('@/notifications/nativePush', () => ({ stopShellPush: vi.fn() }));
vi.mock('@/notifications/serviceWorkerBridge', () => ({ closeShownNotifications: vi.fn() }));
vi.mock('./leftSessions', () => ({
  finishLeftSessions: () => {},
  // Reads the token at the moment of the call, so a sign-out that removed the credentials first
  // would show up here as null.
  signOutThisDevice: async () => leaveServer(localStorage.getItem('vrel_chat_token')),
}));

const reply = (userID: string) => ({
  errCode: 0,
  errMsg: '',
  errDlt: '',
  data: { chatToken: `chat of ${userID}`, imToken: `im of ${userID}`, userID },
});

/** A page as the browser loads it: new modules over the storage that is there. */
async function openPage() {
  // Has to come before the imports: they then build fresh module state, while localStorage carries
  // over as it does between real page loads.
  vi.resetModules();
  const session = await import('./session');
  // Imported after the reset, so this is the same store instance that `session` writes to.
  const { useSessionPhaseStore } = await import('./useSessionPhaseStore');
  const { terminateSession } = await import('@/api/sessionPolicy');
  session.restoreSignInAtStart();
  return { ...session, terminateSession, phase: () => useSessionPhaseStore.getState().phase.kind };
}

async function signIn(userID: string) {
  const page = await openPage();
  // No number comes back when signing in is not allowed; the 0 satisfies the type, and the
  // expectation below shows whether the sign-in went through.
  const generation = page.beginFormSignIn() ?? 0;
  expect(page.completeSignIn(generation, reply(userID))).toBe(true);
  // Stands for stored chats of this user, so that tests can see whether a wipe reached them.
  localStorage.setItem(`vq.convSnap.v2.${userID}`, 'chats');
  return page;
}

const reload = vi.fn();
/** gets what a page does when another tab has changed the storage */
const addEventListener = vi.fn<(type: string, listener: () => void) => void>();

beforeEach(() => {
  localStorage.clear();
  // Forgets the calls but keeps the default implementations of the mocks.
  vi.clearAllMocks();
  // Listeners are recorded instead of registered, so pages of earlier tests hear nothing and a
  // test can call one by hand.
  vi.stubGlobal('addEventListener', addEventListener);
  vi.stubGlobal('location', { origin: 'http://localhost', pathname: '/', replace: reload });
});

/** The page is gone before the core has answered, and with it the time after which a sign-out goes on without it. */
function leaveInTheMiddle(page: Awaited<ReturnType<typeof openPage>>): void {
  // Frozen time keeps the time limit of the sign-out from running out, which would let the
  // abandoned page finish its work.
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  // Just this one logout hangs; the page opened next gets a normal answer again.
  sdkLogout.mockImplementationOnce(() => new Promise(() => {}));
  void page.signOut();
}

test('a session is taken up again until its user signs out', async () => {
  expect((await openPage()).phase()).toBe('signedOut');
  await signIn('7');
  const page = await openPage();
  expect(page.phase()).toBe('ready');
  // Once for the sign-in and once for the page that took the session up again.
  expect(startImSession).toHaveBeenCalledTimes(2);

  await page.signOut();
  expect(reload).toHaveBeenCalledExactlyOnceWith('/');
  expect([localStorage.getItem('vrel_im_token'), localStorage.getItem('vq.convSnap.v2.7')]).toEqual([null, null]);
  expect((await openPage()).phase()).toBe('signedOut');
});

// The pairs count deletions after the next page has opened and again after the next sign-in. [0,
// 1] means that the messages outlived the start and went when user 8 came.
test.each([
  ['after a sign-out', 'passwordChanged', '7', [1, 1]],
  ['when somebody else comes after a session that expired', 'tokenExpired', '8', [0, 1]],
  ['not for whom an expired session was', 'tokenExpired', '7', [0, 0]],
] as const)('the messages kept here are deleted: %s', async (_, reason, next, deletions) => {
  const former = await signIn('7');
  former.terminateSession(reason);
  await former.signOut();
  // Deletions by the former page must not count, just those from the next page on.
  deleteSdkDatabases.mockClear();
  const page = await openPage();
  // Read before the sign-in, because the list of calls goes on growing.
  const atStart = deleteSdkDatabases.mock.calls.length;
  page.completeSignIn(page.beginFormSignIn() ?? 0, reply(next));
  expect([atStart, deleteSdkDatabases.mock.calls.length]).toEqual(deletions);
});

test('messages that nobody may come back to are deleted before anybody taps', async () => {
  const page = await signIn('7');
  deleteSdkDatabases.mockClear();
  page.terminateSession('tokenExpired');
  // Gives work queued by the termination a turn, so that the check below does not pass merely by
  // being early.
  await Promise.resolve();
  expect(sdkLogout).not.toHaveBeenCalled();
  // A second, stricter reason must still take effect on a session that has already ended.
  page.terminateSession('deviceRemoved');
  await vi.waitFor(() => expect(deleteSdkDatabases).toHaveBeenCalled());
  // the core would hold them open
  expect(sdkLogout).toHaveBeenCalledBefore(deleteSdkDatabases);
});

test('texts that were not sent wait for their writer when the session is ended from outside', async () => {
  const page = await signIn('7');
  const unsent = { clientMsgID: 'm1', conversationID: 'si_7_8', recvID: '8', status: 1, createTime: Date.now() };
  getUnsentMessages.mockResolvedValue({ data: [{ ...unsent, textElem: { content: 'from the tunnel' } }] });
  page.terminateSession('passwordChanged');
  // The text is copied out of the core asynchronously, under a key made of the user and the
  // message ID.
  await vi.waitFor(() => expect(localStorage.getItem('vrel:unstoredtexts:7:m1')).toContain('from the tunnel'));
  const next = await openPage();
  expect(deleteSdkDatabases).toHaveBeenCalled();
  // The writer's own return must not remove the text either.
  next.completeSignIn(next.beginFormSignIn() ?? 0, reply('7'));
  expect(localStorage.getItem('vrel:unstoredtexts:7:m1')).toContain('from the tunnel');
});

test('nobody signs in while the former user is being wiped', async () => {
  const page = await signIn('7');
  const wiped = page.signOut();
  // Checked before the wipe is awaited: the phase has to change at once, or a sign-in could slip
  // in between.
  expect(page.phase()).toBe('signedOut');
  expect(page.beginFormSignIn()).toBeUndefined();
  // Awaited so that the rest of the wipe does not run into the next test.
  await wiped;
});

test('an app that was closed in the middle of a sign-out opens signed out', async () => {
  const page = await signIn('7');
  leaveInTheMiddle(page);
  // Proves that the page was really left halfway: the credentials are still there for the next one
  // to find.
  expect(localStorage.getItem('vrel_im_token')).not.toBeNull();

  const next = await openPage();
  expect(next.phase()).toBe('signedOut');
  // One call over both pages, with the token read while it was still stored.
  expect(leaveServer).toHaveBeenCalledExactlyOnceWith('chat of 7');
  expect([localStorage.getItem('vrel_im_token'), localStorage.getItem('vq.convSnap.v2.7')]).toEqual([null, null]);
  // The mark of that sign-out does not touch who signs in after it.
  next.completeSignIn(next.beginFormSignIn() ?? 0, reply('8'));
  expect((await openPage()).phase()).toBe('ready');
});

test('a reply that comes after its attempt has ended signs nobody in', async () => {
  const page = await openPage();
  const generation = page.beginFormSignIn() ?? 0;
  page.settleFormSignIn(generation, 'signedOut');
  // The generation was valid when the attempt began; settling it makes the late reply count for
  // nothing.
  expect(page.completeSignIn(generation, reply('7'))).toBe(false);
  expect(localStorage.getItem('vrel_im_token')).toBeNull();
});

test('a session that the app ends itself leaves no chats behind, though its credentials go first', async () => {
  const page = await signIn('7');
  // Works in two steps: the call itself removes the credentials, and the function it returns wipes
  // the chats.
  const end = page.endSessionLocally();
  expect(localStorage.getItem('vrel_im_token')).toBeNull();
  await end();
  expect(localStorage.getItem('vq.convSnap.v2.7')).toBeNull();
  expect(sdkLogout).not.toHaveBeenCalled();
});

test.each<[string, (tab: Awaited<ReturnType<typeof openPage>>) => Promise<void>]>([
  ['whose session has ended', (tab) => tab.endSessionLocally()()],
  ['that is signed out late', (tab) => tab.signOut()],
])('a tab %s leaves the person signed in who came after it in another tab', async (_, end) => {
  // This page keeps its old state in memory while two others sign user 7 out and user 8 in over
  // the same storage.
  const former = await signIn('7');
  await (await openPage()).signOut();
  await signIn('8');
  await end(former);
  // The late ending must notice that the stored credentials are no longer its own.
  expect(localStorage.getItem('vrel_im_token')).toBe('im of 8');
  expect((await openPage()).phase()).toBe('ready');
});

/**
 * Takes the newest listener, that of the page opened last, which plays the other tab.
 */
const hearOfStorage = () => addEventListener.mock.calls.findLast(([type]) => type === 'storage')?.[1]();

test('a session that ends in one tab leaves the others to what the server tells them', async () => {
  const page = await signIn('7');
  await openPage();
  // The returned wipe is left uncalled: the credentials alone are gone, and that must not reload
  // the other tab.
  page.endSessionLocally();
  hearOfStorage();
  expect(reload).not.toHaveBeenCalled();
});

test('a sign-out takes the other tabs along, which store nothing of the person after it', async () => {
  const page = await signIn('7');
  await openPage();
  leaveInTheMiddle(page);
  // Comes from the same module registry as the page opened last, so it shares the storage state
  // that the listener changes.
  const { writeLocal } = await import('@/base/storage');
  hearOfStorage();
  expect(reload).toHaveBeenCalledOnce();
  writeLocal('vrel:draftledger:7', 'typed as the page went');
  writeLocal('vrel.theme', 'dark');
  // The draft belongs to a person and is refused, while the theme belongs to the browser and is
  // still written.
  expect([localStorage.getItem('vrel:draftledger:7'), localStorage.getItem('vrel.theme')]).toEqual([null, 'dark']);
});
