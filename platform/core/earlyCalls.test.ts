import { afterAll, beforeAll, expect, test } from 'vitest';
import { createTestDevice, newest, say, startStoredServer, type TestServer, textsOf } from './testDevices';

let server: TestServer;

beforeAll(async () => {
  server = await startStoredServer();
});

afterAll(() => server.remove());

test('a reloaded page reads its chat before it has logged in, also without a connection', async () => {
  for (const userID of ['gil', 'hal']) server.port().putUser({ userID, nickname: userID, faceURL: '' });
  server.port().befriend('gil', 'hal');
  const before = await createTestDevice(server, 'gil');
  await before.login();
  await before.seen('OnSyncServerFinish');
  await say(before, { recvID: 'hal' }, 'Hello');

  const device = before.reload();
  device.isOffline = true;
  const reading = device.call('getAdvancedHistoryMessageList', newest('si_gil_hal'));
  const marking = device.call('markConversationMessageAsRead', 'si_gil_hal');
  await expect(device.call('createTextMessage', 'Early')).rejects.toMatchObject({ errCode: 10101 });
  const voice = device.call('createSoundMessageByFile', {
    ...{ uuid: 'voice', sourceUrl: 'blob:voice', soundType: 'webm', duration: 3, dataSize: 2 },
    file: new File(['la'], 'la.webm'),
  });
  const login = device.login();
  expect((await voice).soundElem).toMatchObject({ duration: 3 });
  expect(textsOf((await reading).messageList)).toContain('Hello');
  await marking;
  await login;
  await device.logout();
  await expect(device.call('getSelfUserInfo')).rejects.toMatchObject({ errCode: 10101 });
  device.end();
});
