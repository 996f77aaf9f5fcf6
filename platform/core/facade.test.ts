import { expect, test, vi } from 'vitest';
import { NATIVE_SDK_METHODS } from '@/im/nativeMethods';
import type { Core } from './createCore';
import type { CoreEnvironment } from './environment';
import { createFacade } from './facade';

/** Only the shells' own runtimes have these. */
const SHELL_ONLY = /^(initSDK|getLoginStatus|updateFcmToken|uploadLogs|create\w+FromFullPath)$/;

function facadeOver(core: Partial<Core>) {
  let emit: CoreEnvironment['emit'] = () => {};
  const sdk = createFacade((given) => {
    emit = given;
    const idle = { login: async () => {}, logout: async () => {}, getUnsentMessages: async () => [] };
    return { ...idle, opening: () => null, operations: () => null, ...core };
  });
  return { sdk, emit: (...event: Parameters<CoreEnvironment['emit']>) => emit(...event) };
}

test('the facade has every operation that the app knows, and nothing else', () => {
  const { sdk } = facadeOver({});
  const missing = Object.keys(NATIVE_SDK_METHODS).filter((name) => !SHELL_ONLY.test(name) && !(name in sdk));
  expect(missing).toEqual([]);
  expect('toString' in sdk || 'constructor' in sdk).toBe(false);
});

test('answers and refusals are plain records with the operation ID of the caller', async () => {
  const operations = { getSelfUserInfo: async () => 'me', getUsersInfo: async (ids: string[]) => ids.join() };
  const { sdk } = facadeOver({ operations: () => operations as unknown as ReturnType<Core['operations']> });
  const call = (name: string, ...args: unknown[]) => (sdk[name] as (...given: unknown[]) => Promise<unknown>)(...args);
  expect(await call('getSelfUserInfo', 'op1')).toEqual({ data: 'me', operationID: 'op1' });
  expect(await call('getUsersInfo', ['a', 'b'], 'op2')).toEqual({ data: 'a,b', operationID: 'op2' });
  await expect(call('getBlackList', 'op3')).rejects.toEqual({
    errCode: 10101,
    errMsg: 'not logged in',
    operationID: 'op3',
  });
});

test('events go through the member that the host replaces', () => {
  const { sdk, emit } = facadeOver({});
  const [handler, posted] = [vi.fn(), vi.fn()];
  const emitToHandlers = sdk.emit;
  sdk.emit = (event, payload) => {
    posted(event);
    emitToHandlers(event, payload);
  };
  sdk.on('OnConnectFailed', handler);
  emit('OnConnectFailed', undefined, { errCode: 90004, errMsg: 'no connection' });
  sdk.off('OnConnectFailed', handler);
  emit('OnConnectFailed');
  expect(posted).toHaveBeenCalledTimes(2);
  expect(handler.mock.calls).toEqual([[{ errCode: 90004, errMsg: 'no connection', data: undefined, operationID: '' }]]);
});
