/*
 * Runs the host against a made-up facade and looks at what it posts. `startHost` fills in the
 * event methods, lets a test add operations or a `started` promise, and collects the messages in
 * `posted`. Answers arrive after `handleCall` has returned, so the tests wait for them there.
 */
import { expect, test, vi } from 'vitest';
import type { SdkFacade } from './sdkFacade';
import { createSdkHost } from './sdkHost';
import type { HostMessage } from './workerProtocol';

/** Posts like a real channel: what cannot be copied between threads throws. */
function startHost(facade: object) {
  const posted: HostMessage[] = [];
  const sdk = { on: vi.fn(), off: vi.fn(), emit: vi.fn(), ...facade } as SdkFacade;
  const host = createSdkHost(sdk, (message) => posted.push(structuredClone(message)));
  return { sdk, host, posted };
}

test('results, failures and events that cannot be copied travel as JSON', async () => {
  const secret = () => {};
  const { sdk, host, posted } = startHost({
    read: async () => ({ name: 'a', secret }),
    fail: async () => Promise.reject({ errCode: 5, secret }),
    crash: async () => Promise.reject(new TypeError('no')),
  });
  host.handleCall(1, 'read', []);
  await vi.waitFor(() => expect(posted).toHaveLength(1));
  host.handleCall(2, 'fail', []);
  await vi.waitFor(() => expect(posted).toHaveLength(2));
  host.handleCall(3, 'crash', []);
  await vi.waitFor(() => expect(posted).toHaveLength(3));
  // `createSdkHost` has replaced `emit` on this very object, so the call runs the wrapper, which
  // posts at once and needs no wait.
  sdk.emit('OnConnecting', { data: 1, secret });

  expect(posted).toMatchObject([
    { t: 'res', id: 1, ok: true, value: { name: 'a' } },
    { t: 'res', id: 2, ok: false, error: { errCode: -32602, data: { errCode: 5 } } },
    { t: 'res', id: 3, ok: false, error: { __sdkWorkerError: true, name: 'TypeError', message: 'no' } },
    { t: 'event', event: 'OnConnecting', data: { data: 1 } },
  ]);
});

test('a core that failed to start refuses every call', async () => {
  const { host, posted } = startHost({ started: Promise.resolve(null), read: async () => 1 });
  // Waiting for `ready` matters: the host refuses calls only after it has seen the failed start.
  // `read` exists, so the refusal below cannot mean an unknown method.
  await vi.waitFor(() => expect(posted).toMatchObject([{ t: 'ready', ok: false }]));
  host.handleCall(1, 'read', []);
  await vi.waitFor(() => expect(posted[1]).toMatchObject({ t: 'res', ok: false, error: { errCode: -32501 } }));
});
