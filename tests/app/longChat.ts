import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { createUser } from '@platform/server/account/registration';
import { openDatabase } from '@platform/server/database';
import { startPlatform } from '@platform/server/main';
import type { ImPort } from '@platform/server/ports';
import type { Page } from '@playwright/test';
import type { PictureElem } from '@/im/types';
import { chatRow, openApp } from './people';
import { DEMO_PASSWORD } from './platform';

export const ALICE = '200000001';
export const BEN = '200000002';
const SENTENCES = [
  'Yes',
  'The path past the chapel is open again since Friday.',
  'I will bring the small stove, two pots and enough tea for everybody. Who has the map, and who takes the early train?',
  'See you there',
  'Do you still have the key to the shed? I left the ladder inside, and the neighbours would like to borrow it on Thursday after work.',
  'Not today',
];
const PICTURE_EVERY = 12;
const GAP_MS = 3 * 60_000;

/** A picture of the demo data, to be sent again and again. */
function demoPicture(im: ImPort, conversationID: string): PictureElem {
  const { messages } = im.request(ALICE, 'history', { conversationID, count: 200, before: 1_000_000 });
  const picture = messages.find(({ contentType }) => contentType === 102)?.pictureElem;
  if (!picture) throw new Error('the demo chat holds no picture');
  return picture;
}

/** The built app on a platform of its own, on which Alice and Ben have written to each other for years. */
export async function startLongChat({ count, unread = 0 }: { count: number; unread?: number }) {
  const dataDir = mkdtempSync(join(tmpdir(), 'vrelmoot-'));
  const platform = await startPlatform({
    port: 0,
    dataDir,
    appDir: resolve('dist'),
    settings: { demoPassword: DEMO_PASSWORD, enforceDevices: false },
  });
  const { im } = platform;
  const db = openDatabase(join(dataDir, 'platform.sqlite'));
  const conversationID = `si_${ALICE}_${BEN}`;
  const picture = demoPicture(im, conversationID);
  const start = Date.now() - count * GAP_MS;

  /** What Ben writes; a text ends with its number. */
  let written = 0;
  const write = (from = BEN, fields: { at?: number; quiet?: boolean } = {}) => {
    written += 1;
    const message = { sendID: from, recvID: from === BEN ? ALICE : BEN, ...fields };
    const content = `${SENTENCES[written % SENTENCES.length]} #${written}`;
    if (written % PICTURE_EVERY === 0) im.post({ ...message, contentType: 102, content: picture });
    else im.post({ ...message, contentType: 101, content: { content } });
  };
  for (let n = 1; n <= count; n += 1) {
    const isUnread = n > count - unread;
    write(isUnread || n % 5 < 3 ? BEN : ALICE, { at: start + n * GAP_MS, quiet: !isUnread });
    // the two messages that the demo data leaves unread count no more
    if (n === count - unread) {
      im.request(ALICE, 'markConversationMessageAsRead', { conversationID, seq: lastSeqOf(im, conversationID) });
    }
  }
  return {
    url: platform.url,
    im,
    /** Ben writes; quietly: it counts as read. */
    write: (quiet = false) => write(BEN, { quiet }),
    /** Ben founds a group, Alice joins, and he writes into it. */
    found(groupName: string, texts: number) {
      const groupInfo = { groupName, groupType: 2 };
      const { groupID } = im.request(BEN, 'createGroup', { groupInfo, memberUserIDs: [] });
      im.request(ALICE, 'joinGroup', { groupID, reqMsg: '', joinSource: 3 });
      for (let n = 1; n <= texts; n += 1) {
        const content = `${SENTENCES[n % SENTENCES.length]} #${n}`;
        im.post({ sendID: BEN, groupID, contentType: 101, content: { content }, quiet: true });
      }
    },
    /** Somebody new, who is a friend of Alice and has not written yet. */
    befriend(nickname: string) {
      im.befriend(createUser({ db, im }, { nickname }), ALICE, false);
    },
    async stop() {
      db.close();
      await platform.close();
      rmSync(dataDir, { recursive: true, force: true });
    },
  };
}

function lastSeqOf(im: ImPort, conversationID: string): number {
  const { messages } = im.request(ALICE, 'history', { conversationID, count: 1, before: 1_000_000 });
  return messages.at(-1)?.seq ?? 0;
}

export const signInAsAlice = (page: Page, url: string) => openApp(page, url, 'alice');

export const rowOfBen = (page: Page) => chatRow(page, 'Ben Castor');
