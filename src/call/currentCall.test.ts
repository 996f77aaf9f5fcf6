import { beforeEach, expect, test, vi } from 'vitest';
import type { ImMessage } from '@/im/types';
import { useUserStore } from '@/store/useUserStore';
import type { CallSignal } from './callEvents';
import { buildCallInvitation, encodeCallSignal } from './callSignals';
import { useCallStore } from './useCallStore';

const server = vi.hoisted(() => ({
  sent: [] as string[],
  registerCall: () => Promise.resolve<unknown>({}),
  isDeaf: false,
}));

vi.mock('@/im/imsdk', () => ({ IMSDK: {} }));
vi.mock('./ringing', () => ({ setRingMode: () => {} }));
vi.mock('./callPermissions', () => ({ callPermissions: undefined }));
vi.mock('./lazyRoom', () => ({
  preloadCallRoomModule: () => {},
  warmUpCallRoom: () => {},
  createLazyRoomPort: () => ({ subscribe: () => () => {}, connect: async () => {}, disconnect: async () => {} }),
}));
vi.mock('./callSignals', async (importActual) => ({
  ...(await importActual<typeof import('./callSignals')>()),
  callSignaling: {
    registerCall: () => server.registerCall(),
    reportFinish: async () => {},
    getToken: async () => ({ serverUrl: '/room', token: 't', iceServers: [] }),
    async send(signal: string, { roomID }: { roomID: string }) {
      if (server.isDeaf) await new Promise(() => {});
      server.sent.push(`${signal} ${roomID}`);
    },
  },
}));
vi.mock('./callApi', async (importActual) => ({
  ...(await importActual<typeof import('./callApi')>()),
  postCallFinish: async (_: string, reason: string) => void server.sent.push(`finish ${reason}`),
}));
const stored = new Map<string, string>();
vi.stubGlobal('sessionStorage', {
  getItem: (key: string) => stored.get(key) ?? null,
  setItem: (key: string, value: string) => stored.set(key, value),
  removeItem: (key: string) => stored.delete(key),
});

const calls = await import('./currentCall');
const { endUnmetCall } = await import('./unmetCall');

const ben = { userID: 'ben', nickname: 'Ben', faceURL: '' };
let rooms = 0;
const newRoom = () => `room ${++rooms}`;

const invitationOf = (inviterUserID: string, roomID: string) =>
  buildCallInvitation({ inviterUserID, inviteeUserID: 'alice', roomID, mediaType: 'audio', platformID: 5 });

/** `writer`: who really sends it */
function signal(kind: CallSignal, roomID: string, { inviter = 'ben', writer = '', groupID = '' } = {}) {
  const sendID = writer || inviter;
  const data = encodeCallSignal(kind, invitationOf(inviter, roomID));
  const message = {
    contentType: 110,
    clientMsgID: `${kind} ${roomID} ${sendID}`,
    sendID,
    groupID,
    customElem: { data },
  };
  return { ...message, senderNickname: inviter } as unknown as ImMessage;
}

const shown = () => {
  const { ui } = useCallStore.getState();
  return ui && `${ui.phase} ${ui.peer.userID}`;
};
const settled = () => new Promise((resolve) => setTimeout(resolve, 0));

beforeEach(() => {
  calls.setCallsEnabled(false);
  server.sent = [];
  server.isDeaf = false;
  server.registerCall = () => Promise.resolve({});
  useUserStore.setState({ selfInfo: { ...useUserStore.getState().selfInfo, userID: 'alice' } });
  calls.setCallsEnabled(true);
});

test('only a genuine invitation rings', () => {
  const room = newRoom();
  calls.receiveCallSignals([signal('invite', room, { inviter: 'ben', writer: 'mallory' })]);
  calls.receiveCallSignals([signal('invite', room, { groupID: 'choir' })]);
  expect(shown()).toBeNull();
  calls.receiveCallSignals([signal('invite', room)]);
  expect(shown()).toBe('ringingIn ben');
  // nor does anybody else call it off
  calls.receiveCallSignals([signal('cancel', room, { inviter: 'ben', writer: 'mallory' })]);
  expect(shown()).toBe('ringingIn ben');
  calls.receiveCallSignals([signal('cancel', room)]);
  expect(shown()).toBeNull();
});

test('an invitation waits for the app, unless it is called off or grows old', () => {
  const early = (at = Date.now()) => {
    calls.setCallsEnabled(false);
    const room = newRoom();
    calls.receiveCallSignals([signal('invite', room)], at);
    return room;
  };
  early();
  calls.setCallsEnabled(true);
  expect(shown()).toBe('ringingIn ben');

  const cancelled = early();
  calls.receiveCallSignals([signal('cancel', cancelled)]);
  calls.setCallsEnabled(true);
  expect(shown()).toBeNull();

  early(Date.now() - 61_000);
  calls.setCallsEnabled(true);
  expect(shown()).toBeNull();
});

test('who calls during a call hears that one is busy', async () => {
  calls.startOutgoingCall(ben, 'audio');
  await settled();
  expect(shown()).toBe('ringingOut ben');
  expect(calls.startOutgoingCall(ben, 'audio')).toBe(false);
  const room = newRoom();
  calls.receiveCallSignals([signal('invite', room, { inviter: 'chen' })]);
  expect(server.sent).toContain(`busy ${room}`);
  expect(shown()).toBe('ringingOut ben');
});

test('who has dropped out of a call and calls again is no disturbance', async () => {
  const invite = (inviter: string) => {
    const room = newRoom();
    calls.receiveCallSignals([signal('invite', room, { inviter })]);
    return room;
  };
  invite('ben');
  calls.dispatchCallCommand({ type: 'accept' });
  calls.dispatchCallCommand({ type: 'peerJoined' });
  // from another device, while the two talk
  const another = invite('ben');
  calls.dispatchCallCommand({ type: 'peerLeft' });
  const disturbing = invite('chen');
  expect(shown()).toBe('active ben');

  const again = invite('ben');
  expect(shown()).toBe('ringingIn ben');
  expect(useCallStore.getState().ui?.callId).toBe(again);
  await settled();
  expect(server.sent.filter((sent) => sent.startsWith('busy'))).toEqual([`busy ${another}`, `busy ${disturbing}`]);
});

test('a call that the server has ended rings no longer at the caller', async () => {
  calls.startOutgoingCall(ben, 'audio');
  await settled();
  const record = (callId: string) => {
    const data = JSON.stringify({
      customType: 205,
      data: { callId, mediaType: 'audio', status: 'missed', duration: 0 },
    });
    return { contentType: 110, clientMsgID: callId, sendID: 'alice', customElem: { data } } as unknown as ImMessage;
  };
  calls.receiveCallSignals([record(newRoom())]);
  expect(shown()).toBe('ringingOut ben');
  calls.receiveCallSignals([record(useCallStore.getState().ui?.callId ?? '')]);
  expect(shown()).toBeNull();
});

test('two people who call each other at the same moment reach each other', async () => {
  let refuse = (_: unknown) => {};
  server.registerCall = () =>
    new Promise((_, reject) => {
      refuse = reject;
    });
  calls.startOutgoingCall(ben, 'audio');
  const room = newRoom();
  calls.receiveCallSignals([signal('invite', room)]);
  expect(shown()).toBe('dialing ben');
  await settled();
  refuse({ errCode: 20604 });
  await settled();
  expect(shown()).toBe('ringingIn ben');
  expect(useCallStore.getState().ui?.callId).toBe(room);
  expect(server.sent).not.toContain(`busy ${room}`);
});

test.each(['dialing', 'ringingOut'])(
  'of two calls that cross while one is %s, the same one goes on at both',
  async (phase) => {
    // the smaller ID keeps its call
    for (const [callee, isKept] of [
      ['ben', true],
      ['adam', false],
    ] as const) {
      calls.startOutgoingCall({ userID: callee, nickname: callee, faceURL: '' }, 'audio');
      if (phase === 'ringingOut') await settled();
      expect(shown()).toBe(`${phase} ${callee}`);
      const room = newRoom();
      calls.receiveCallSignals([signal('invite', room, { inviter: callee })]);
      await settled();
      expect(shown()).toBe(`${isKept ? 'ringingOut' : 'ringingIn'} ${callee}`);
      expect(server.sent.join()).not.toContain('busy');
      // nobody else calls it off
      calls.receiveCallSignals([signal('cancel', room, { inviter: callee, writer: 'mallory' })]);
      // the own call comes to nothing: the other one still waits
      calls.dispatchCallCommand({ type: 'cancel' });
      expect(useCallStore.getState().ui?.callId).toBe(room);
      calls.dispatchCallCommand({ type: 'reject' });
    }
  },
);

test('"accept" on the phone’s own screen answers the call, once', async () => {
  const invite = { ...invitationOf('ben', newRoom()) };
  await calls.handleNativeCallAction({ action: 'accept', invite, caller: 'Ben' });
  expect(shown()).toBe('connecting ben');
  calls.dispatchCallCommand({ type: 'cancel' });
  await calls.handleNativeCallAction({ action: 'accept', invite, caller: 'Ben' });
  calls.receiveCallSignals([signal('invite', invite.roomID)]);
  expect(shown()).toBeNull();
});

const ring = () => calls.receiveCallSignals([signal('invite', newRoom())]);
const answer = async () => {
  ring();
  calls.dispatchCallCommand({ type: 'accept' });
  await settled();
};
const dial = async () => {
  calls.startOutgoingCall(ben, 'audio');
  await settled();
};
test.each<[string, () => unknown, string[]]>([
  ['has answered', answer, ['finish missed']],
  ['calls', dial, ['finish cancelled']],
  // which comes again by itself
  ['rings', ring, []],
  [
    'has answered without a network',
    () => {
      server.isDeaf = true;
      return answer();
    },
    [],
  ],
  ['talks', () => answer().then(() => calls.dispatchCallCommand({ type: 'peerJoined' })), []],
  ['has given up', () => dial().then(() => calls.dispatchCallCommand({ type: 'cancel' })), []],
])('a page that begins anew while it %s', async (_, run, expected) => {
  await run();
  endUnmetCall();
  endUnmetCall();
  expect(server.sent.filter((sent) => sent.startsWith('finish'))).toEqual(expected);
});
