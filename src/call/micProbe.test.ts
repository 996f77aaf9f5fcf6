import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { probeMicrophone } from './micProbe';

const stream = { id: 'microphone' };
let now = 0;

/** A device with this permission, which answers a request for its microphone after a while. */
function device(prior: PermissionState | null, takes: number, answer: string, kinds = ['audioinput']) {
  vi.stubGlobal('window', { isSecureContext: true });
  vi.stubGlobal('MediaRecorder', class {});
  vi.stubGlobal('navigator', {
    permissions: { query: async () => (prior ? { state: prior } : Promise.reject(new TypeError('unknown name'))) },
    mediaDevices: {
      enumerateDevices: async () => kinds.map((kind) => ({ kind })),
      getUserMedia: async () => {
        now += takes;
        if (answer !== 'granted') throw new DOMException('', answer);
        return stream;
      },
    },
  });
}

beforeEach(() => void vi.spyOn(performance, 'now').mockImplementation(() => now));
afterEach(() => {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

test.each([
  ['allowed long ago', 'granted', 900, 'granted', { status: 'granted', stream, prompted: false }],
  ['just allowed', 'prompt', 900, 'granted', { status: 'granted', stream, prompted: true }],
  ['allowed for this visit only', 'prompt', 100, 'granted', { status: 'granted', stream, prompted: false }],
  [
    'just allowed, to a browser that keeps its state',
    null,
    900,
    'granted',
    { status: 'granted', stream, prompted: true },
  ],
  ['allowed long ago, to such a browser', null, 100, 'granted', { status: 'granted', stream, prompted: false }],
  ['refused by the person', null, 2000, 'NotAllowedError', { status: 'denied', prompted: true }],
  ['refused without a question', null, 100, 'NotAllowedError', { status: 'blocked', prompted: false }],
  ['blocked', 'denied', 0, 'granted', { status: 'blocked', prompted: false }],
  ['used by another app', 'granted', 100, 'NotReadableError', { status: 'busy', prompted: false }],
] as const)('a microphone that is %s', async (_, prior, takes, answer, expected) => {
  device(prior, takes, answer);
  expect(await probeMicrophone()).toEqual(expected);
});

test('a device with a camera only has no microphone; one that lists nothing is asked', async () => {
  device('prompt', 100, 'granted', ['videoinput']);
  expect(await probeMicrophone()).toEqual({ status: 'no-device', prompted: false });
  device('prompt', 100, 'granted', []);
  expect((await probeMicrophone()).status).toBe('granted');
});
