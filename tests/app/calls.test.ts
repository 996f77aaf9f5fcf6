import { type Browser, expect, type Page } from '@playwright/test';
import { test } from '../test';
import { cuttableCall } from './callNetwork';
import { bubble, openApp, openChat, pageWaits, seeResting, tap, write } from './people';
import { startTestPlatform, type TestPlatform } from './platform';

let platform: TestPlatform;
test.beforeAll(async () => {
  platform = await startTestPlatform();
});
test.afterAll(() => platform.stop());

/** Keeps the connections and devices that a page opens, to ask what arrives and whether a light stays on. */
function watchMedia() {
  const media = { connections: [] as RTCPeerConnection[], tracks: [] as MediaStreamTrack[] };
  const Native = RTCPeerConnection;
  globalThis.RTCPeerConnection = class extends Native {
    constructor(configuration?: RTCConfiguration) {
      super(configuration);
      media.connections.push(this);
    }
  };
  const open = navigator.mediaDevices.getUserMedia.bind(navigator.mediaDevices);
  navigator.mediaDevices.getUserMedia = async (constraints) => {
    const stream = await open(constraints);
    media.tracks.push(...stream.getTracks());
    return stream;
  };
  Object.assign(globalThis, { media });
}
declare const media: { connections: RTCPeerConnection[]; tracks: MediaStreamTrack[] };

const openDevices = (page: Page) =>
  page.evaluate(() => media.tracks.filter(({ readyState }) => readyState === 'live').map(({ kind }) => kind));

/** Sound that was played, and pictures that were shown, since the call began. */
const received = (page: Page) =>
  page.evaluate(async () => {
    const total = { samples: 0, frames: 0 };
    for (const connection of media.connections) {
      if (connection.connectionState === 'closed') continue;
      for (const report of (await connection.getStats()).values()) {
        if (report.type !== 'inbound-rtp') continue;
        total.samples += report.totalSamplesReceived ?? 0;
        total.frames += report.framesDecoded ?? 0;
      }
    }
    return total;
  });

async function expectMore(page: Page, what: 'samples' | 'frames') {
  const before = (await received(page))[what];
  await expect.poll(async () => (await received(page))[what]).toBeGreaterThan(before);
}

async function openPhone(browser: Browser, account: string, chat: string) {
  const context = await browser.newContext({ permissions: ['microphone', 'camera'] });
  await context.addInitScript(watchMedia);
  const page = await context.newPage();
  await openApp(page, platform.url, account);
  await openChat(page, chat);
  return page;
}

const call = (page: Page) => page.getByTestId('call-surface');
const press = (page: Page, name: string) => tap(call(page).getByRole('button', { name, exact: true }));
const record = (page: Page) => page.locator('[data-vq-role="call-record"]').last();

async function dial(page: Page, kind: 'Voice call' | 'Video call') {
  await tap(page.getByRole('button', { name: 'Start a call' }));
  await tap(page.getByRole('dialog').getByText(kind, { exact: true }));
}

test('two people hear and see each other, also after a lost network, and no device stays open', async ({ browser }) => {
  const [alice, ben] = await Promise.all([
    openPhone(browser, 'alice', 'Ben Castor'),
    openPhone(browser, 'ben', 'Alice Moor'),
  ]);
  const line = await cuttableCall(alice, ben);

  // a sheet that is open waits below the call
  await tap(ben.getByRole('button', { name: 'Start a call' }));
  await expect(ben.getByRole('dialog')).toBeVisible();
  await dial(alice, 'Voice call');
  await expect(call(ben)).toContainText('Incoming voice call');
  expect(await openDevices(ben)).toEqual([]);
  await press(ben, 'Accept');
  await Promise.all([expectMore(alice, 'samples'), expectMore(ben, 'samples')]);

  // the small call shines through the backdrop of the sheet
  await press(ben, 'Minimize');
  const small = ben.locator('[data-vq-role="call-pip"]');
  await seeResting(small);
  await small.click({ force: true });

  await press(ben, 'Video');
  await expectMore(alice, 'frames');
  await press(alice, 'Minimize');
  await write(alice, 'I can see you');
  await expect(bubble(ben, 'I can see you')).toBeAttached();
  await tap(alice.locator('[data-vq-role="call-pip"]'));

  line.cut();
  await expect(call(alice)).toContainText('Reconnecting…');
  await expect(call(ben)).toContainText('Waiting for them to reconnect…');
  line.mend();
  await expect(call(alice)).not.toContainText('Reconnecting…');
  await Promise.all([expectMore(alice, 'samples'), expectMore(ben, 'samples')]);

  await press(alice, 'End');
  await expect(call(ben)).toHaveCount(0);
  for (const page of [alice, ben]) {
    await expect(record(page)).toContainText('Duration');
    await expect.poll(() => openDevices(page)).toEqual([]);
  }
  line.close();
  await expect(ben.getByRole('dialog')).toBeVisible();
});

test('a call rings on every device, is answered on one, and can be declined or given up', async ({ browser }) => {
  const [alice, ben, tablet] = await Promise.all([
    openPhone(browser, 'alice', 'Ben Castor'),
    openPhone(browser, 'ben', 'Alice Moor'),
    openPhone(browser, 'ben', 'Alice Moor'),
  ]);
  await dial(alice, 'Video call');
  await expect(call(ben)).toContainText('Incoming video call');
  await expect(call(tablet)).toContainText('Incoming video call');
  await press(ben, 'Accept');
  await expect(tablet.getByText('Answered on another device')).toBeVisible();
  await Promise.all([expectMore(alice, 'frames'), expectMore(ben, 'frames')]);
  // so soon it would count as half of a double tap on "Accept", which stood there
  await pageWaits(ben, 2000);
  await press(ben, 'End');
  await expect(call(alice)).toHaveCount(0);

  // whoever reached for "End" just now must not call back
  await pageWaits(alice, 600);
  await tap(record(alice));
  await press(ben, 'Decline');
  await expect(call(tablet)).toHaveCount(0);
  await expect(record(alice)).toContainText('Declined by them');

  await dial(ben, 'Voice call');
  await expect(call(alice)).toBeVisible();
  await press(ben, 'Cancel');
  await expect(call(alice)).toHaveCount(0);
  await expect(record(alice)).toContainText('Canceled by them');
  for (const page of [alice, ben, tablet]) await expect.poll(() => openDevices(page)).toEqual([]);
});
