/*
 * Checks both directions of the phone bridge against a mocked `VrelImSdk` plugin; the other
 * plugins stay real. Calls go through `nativeInvoke`, and the tests look at the method and
 * arguments that reach `shell.invoke`, at the staging of files before it and at the result that
 * comes back. Events go the other way, through `mapNativeImEvent`, which needs no plugin call.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { mapNativeImEvent } from './nativeEvents';
import { nativeInvoke } from './nativeInvoke';

/**
 * `vi.mock` is moved above the imports, so what its factory uses must be hoisted as well. The
 * file's name serves as its ID and ends up in the path, which lets a test read the staged name
 * from the arguments.
 */
const shell = vi.hoisted(() => ({
  invoke: vi.fn(),
  stageFileOpen: vi.fn(async ({ name }: { name: string }) => ({ id: name })),
  stageFileAppend: vi.fn(async () => {}),
  stageFileClose: vi.fn(async ({ id }: { id: string }) => ({ path: `/staged/${id}` })),
  stageFileDiscard: vi.fn(async () => {}),
  stageFileRelease: vi.fn(async () => {}),
}));
vi.mock('@/base/plugins', async (load) => ({ ...(await load<object>()), VrelImSdk: shell }));

beforeEach(() => {
  vi.clearAllMocks();
  // Clearing forgets the calls but keeps implementations, so an answer set by one test would stay
  // for the next without this default.
  shell.invoke.mockResolvedValue({ errCode: 0, errMsg: '', data: '' });
  vi.stubGlobal(
    'FileReader',
    class {
      result = 'data:;base64,AAAA';
      onload = () => {};
      readAsDataURL() {
        // Fires after the current code has run, so a handler set after `readAsDataURL` is still
        // called. The content is the same for any file.
        queueMicrotask(() => this.onload());
      }
    },
  );
});

// Columns: operation, its argument, the method the phone gets, and the arguments after the
// operation ID. An undefined method means that the name stays the same. The first three rows all
// become `setConversation` with just the changed field as JSON text.
test.each([
  ['pinConversation', { conversationID: 'c', isPinned: true }, 'setConversation', ['c', '{"isPinned":true}']],
  ['setConversationRecvMessageOpt', { conversationID: 'c', opt: 2 }, 'setConversation', ['c', '{"recvMsgOpt":2}']],
  ['resetConversationGroupAtType', 'c', 'setConversation', ['c', '{"groupAtType":0}']],
  ['createTextAtMessage', { text: 't', atUserIDList: ['1'], atUsersInfo: [] }, undefined, ['t', '["1"]', '[]', '']],
  ['getFriendApplicationListAsRecipient', undefined, undefined, ['{"handleResults":[],"offset":0,"count":0}']],
  ['updateFcmToken', 'token', undefined, ['token', 0]],
  ['deleteFriend', '7', undefined, ['7']],
])('%s', async (operation, argument, method, args) => {
  await nativeInvoke(operation, argument, 'op');
  expect(shell.invoke).toHaveBeenCalledWith({ method: method ?? operation, args: ['op', ...args] });
});

// With no argument to send, the second parameter is read as the operation ID.
test('an operation without argument takes its operation ID first; results arrive parsed', async () => {
  shell.invoke.mockResolvedValue({ errCode: 0, errMsg: '', data: '[{"blockUserID":"9"}]' });
  await expect(nativeInvoke('getBlackList', 'op')).resolves.toMatchObject({
    data: [{ blockUserID: '9', userID: '9' }],
    operationID: 'op',
  });
  expect(shell.invoke).toHaveBeenCalledWith({ method: 'getBlackList', args: ['op'] });
});

test('a voice message hands its file over as a copy and gets back what the phone leaves out', async () => {
  // The phone's answer has a `dataSize` of 0 and no `soundType`; both are expected back from the
  // call's own argument.
  shell.invoke.mockResolvedValue({ errCode: 0, errMsg: '', data: { soundElem: { duration: 3, dataSize: 0 } } });
  const file = new File(['xyz'], 'rec');
  const result = await nativeInvoke('createSoundMessageByFile', { file, soundType: 'm4a', duration: 3, dataSize: 3 });
  expect(shell.invoke.mock.lastCall?.[0]).toMatchObject({
    method: 'createSoundMessageFromFullPath',
    args: [expect.any(String), '/staged/rec.m4a', 3],
  });
  expect(result.data).toEqual({ soundElem: { duration: 3, dataSize: 3, soundType: 'm4a' } });
  expect(shell.stageFileRelease).toHaveBeenCalledWith({ paths: ['/staged/rec.m4a'] });
});

test('a file that cannot be copied fails the call and leaves nothing behind', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  // An empty path counts as a failed copy, even though closing did not reject.
  shell.stageFileClose.mockResolvedValueOnce({ path: '' });
  const result = await nativeInvoke('createFileMessageByFile', { file: new File(['x'], 'a.pdf'), fileName: 'a.pdf' });
  // The failure arrives as a resolved result with an error code; `createDesktopSdk` is what turns
  // such a code into a rejection.
  expect(result.errCode).toBe(10000);
  expect(shell.stageFileDiscard).toHaveBeenCalledWith({ id: 'a.pdf' });
  expect(shell.invoke).not.toHaveBeenCalled();
});

// One native event may become several, one or none: a new message is told both singly and as a
// list, while upload progress and unknown names yield nothing.
test.each([
  [{ m: 'onConnecting', a: [] }, [['OnConnecting', undefined]]],
  [
    { m: 'onRecvNewMessage', a: ['{"seq":1}'] },
    [
      ['OnRecvNewMessage', { seq: 1 }],
      ['OnRecvNewMessages', [{ seq: 1 }]],
    ],
  ],
  [{ m: 'onRecvOfflineNewMessages', a: ['[]'] }, [['onRecvOfflineNewMessages', []]]],
  [{ m: 'onBlackAdded', a: ['{"blockUserID":"9"}'] }, [['OnBlackAdded', { blockUserID: '9', userID: '9' }]]],
  [{ m: 'partSize', a: [1] }, []],
  [{ m: 'onSomethingNew', a: [] }, []],
])('the phone says %o', (native, events) => {
  // Compares just name and data, so other fields of an event may change unnoticed here.
  expect(mapNativeImEvent(native).map(([event, { data }]) => [event, data])).toEqual(events);
});
