import { passwordOf } from '@platform/server/account/secrets';
import type { ImRequests, RequestName } from '@platform/wire';
import { expect, type Page } from '@playwright/test';
import { test } from '../test';
import { startLongChat } from './longChat';
import { openPhone, press, shownPage } from './people';
import { DEMO_PASSWORD } from './platform';

/* Several people change what others see of them and of their groups, against open pages. In the end these show what a
   phone shows that signs in now. A longer run, or another one:
   CHANGES=500 SEED=7 npx playwright test tests/app/randomChanges.test.ts */
const CHANGES = Number(process.env.CHANGES ?? 66);
const SEED = Number(process.env.SEED ?? 1);

const PEOPLE = { alice: '200000001', ben: '200000002', chen: '200000003', dana: '200000004' };
type Name = keyof typeof PEOPLE;
const NAMES = Object.keys(PEOPLE) as Name[];
const WORDS = ['Plumber', 'Lake house', 'Finally without you', 'Saturday', '林悦', 'Boss', 'Soup'];

let state = SEED;
/** a number below the limit */
function pick(limit: number): number {
  state = (state * 48_271 + 11) % 2_147_483_647;
  return state % limit;
}
const oneOf = <T>(items: readonly T[]): T => items[pick(items.length)] as T;

let chat: Awaited<ReturnType<typeof startLongChat>>;
test.beforeAll(async () => {
  chat = await startLongChat({ count: 0 });
});
test.afterAll(() => chat.stop());

async function post(path: string, body: object, token = '') {
  const request = {
    method: 'POST',
    headers: { 'content-type': 'application/json', token },
    body: JSON.stringify(body),
  };
  return (await fetch(`${chat.url}/api${path}`, request)).json();
}

async function tokenOf(name: Name): Promise<string> {
  const body = { account: name, password: passwordOf(DEMO_PASSWORD), deviceID: `changes-of-${name}` };
  const { data, errMsg } = await post('/account/login', body);
  if (!data.chatToken) throw new Error(`${name} cannot sign in: ${errMsg}`);
  return data.chatToken;
}

/** Many changes are refused, as nobody asks first whether they are possible. */
function attempt<M extends RequestName>(by: Name, name: M, argument: ImRequests[M]['p']) {
  try {
    return chat.im.request(PEOPLE[by], name, argument);
  } catch {
    return undefined;
  }
}

const CHANGE = {
  write(by: Name, other: Name, groupID: string) {
    const to = pick(3) > 0 ? { groupID } : { recvID: PEOPLE[other] };
    chat.im.post({ sendID: PEOPLE[by], ...to, contentType: 101, content: { content: `${oneOf(WORDS)}?` } });
  },
  callByName(by: Name, other: Name, groupID: string) {
    const content = { text: '@you', atUserList: [PEOPLE[other]], atUsersInfo: [], isAtSelf: false };
    chat.im.post({ sendID: PEOPLE[by], groupID, contentType: 106, content });
  },
  takeBack(by: Name, _: Name, groupID: string) {
    const conversationID = `sg_${groupID}`;
    const last = attempt(by, 'history', { conversationID, count: 1, before: 1_000_000 })?.messages.at(-1);
    if (last && last.contentType < 1000) chat.im.remove(conversationID, [last.seq], 'all');
  },
  remark: (by: Name, other: Name) =>
    attempt(by, 'updateFriends', { friendUserIDs: [PEOPLE[other]], remark: pick(2) ? oneOf(WORDS) : '' }),
  block: (by: Name, other: Name) => attempt(by, 'addBlack', { toUserID: PEOPLE[other] }),
  unblock: (by: Name, other: Name) => attempt(by, 'removeBlack', PEOPLE[other]),
  renameGroup: (by: Name, _: Name, groupID: string) =>
    attempt(by, 'setGroupInfo', { groupID, groupName: `${oneOf(WORDS)} ${pick(100)}` }),
  announce: (by: Name, _: Name, groupID: string) =>
    attempt(by, 'setGroupInfo', { groupID, notification: pick(2) ? oneOf(WORDS) : '' }),
  nickname: (by: Name, _: Name, groupID: string) =>
    attempt(by, 'setGroupMemberInfo', { groupID, userID: PEOPLE[by], nickname: pick(2) ? `${by} ${pick(100)}` : '' }),
  remove: (by: Name, other: Name, groupID: string) =>
    attempt(by, 'kickGroupMember', { groupID, reason: '', userIDList: [PEOPLE[other]] }),
  add: (by: Name, other: Name, groupID: string) =>
    attempt(by, 'inviteUserToGroup', { groupID, reason: '', userIDList: [PEOPLE[other]] }),
  leave: (by: Name, _: Name, groupID: string) => attempt(by, 'quitGroup', groupID),
  join: (by: Name, _: Name, groupID: string) => attempt(by, 'joinGroup', { groupID, reqMsg: '', joinSource: 3 }),
  handOver: (by: Name, other: Name, groupID: string) =>
    attempt(by, 'transferGroupOwner', { groupID, newOwnerUserID: PEOPLE[other] }),
  found(by: Name, other: Name) {
    const groupInfo = { groupName: `${oneOf(WORDS)} ${pick(100)}`, groupType: 2 };
    const groupID = attempt(by, 'createGroup', { groupInfo, memberUserIDs: [PEOPLE[other]] })?.groupID;
    if (groupID) groups.push(groupID);
  },
};
const groups: string[] = [];

/** All chats as their rows read, from the top to the bottom, also when a page lies over them. */
const chatsOn = (page: Page) => page.getByTestId('conversation-row').allTextContents();

async function openGroup(page: Page, groupID: string, part: 'info' | 'members'): Promise<void> {
  const row = page.locator(`[data-conversation-id="sg_${groupID}"]`).getByTestId('conversation-row');
  // by the keyboard: the rows go on moving
  await row.press('Enter');
  await press(page, 'Chat info');
  if (part === 'members') await press(page, /^View all/);
  await expect(shownPage(page)).toHaveAttribute('data-path', new RegExp(`/${part}$`));
}

test('after many changes by several people, open pages show what a new phone shows', async ({ browser }) => {
  test.slow();
  console.log(`SEED=${SEED} CHANGES=${CHANGES}`);
  const tokens = new Map(await Promise.all(NAMES.map(async (name) => [name, await tokenOf(name)] as const)));
  // a stranger's new name is told to nobody who has no chat with that person yet
  for (const name of NAMES) if (name !== 'dana') chat.im.befriend(PEOPLE[name], PEOPLE.dana, false);
  const memberUserIDs = [PEOPLE.ben, PEOPLE.chen];
  const groupInfo = { groupName: 'Walks', groupType: 2 };
  const { groupID: walks } = chat.im.request(PEOPLE.alice, 'createGroup', { groupInfo, memberUserIDs });
  groups.push(walks);
  const openPhones = () =>
    Promise.all(
      (['alice', 'ben'] as const).map((name) =>
        openPhone(browser, chat.url, name, { viewport: { width: 390, height: 2400 } }),
      ),
    );
  const open = await openPhones();
  await Promise.all(open.map((page, index) => openGroup(page, walks, index === 0 ? 'info' : 'members')));

  const done: string[] = [];
  for (let count = 0; count < CHANGES; count += 1) {
    const [by, other, groupID] = [oneOf(NAMES), oneOf(NAMES), oneOf(groups)];
    if (pick(8) === 0) {
      const nickname = `${by} ${oneOf(['Moor', 'Castor', 'Lind'])} ${pick(100)}`;
      done.push(`${by} is now ${nickname}`);
      await post('/user/update', { nickname }, tokens.get(by));
    } else {
      const what = oneOf(Object.keys(CHANGE)) as keyof typeof CHANGE;
      done.push(`${by} ${what} ${other} ${groupID}`);
      CHANGE[what](by, other, groupID);
    }
    // chats of the same millisecond may stand in any order
    for (const now = Date.now(); Date.now() === now; ) await new Promise(setImmediate);
    // now and then the pages come to see a state in between
    if (pick(6) === 0) await open[0]?.evaluate(() => new Promise((resolve) => requestAnimationFrame(resolve)));
  }
  const same = (read: (page: Page) => Promise<unknown>, page: Page, fresh: Page) =>
    expect(async () => expect(await read(page)).toEqual(await read(fresh)), done.join('\n')).toPass({
      timeout: 30_000,
    });
  const fresh = await openPhones();
  await Promise.all(
    open.map(async (page, index) => {
      const other = fresh[index] as Page;
      await same(chatsOn, page, other);
      // the list of members closes when its reader has to go
      const isList = await page.getByTestId('group-members').isVisible();
      await openGroup(other, walks, isList ? 'members' : 'info');
      await same((phone) => shownPage(phone).innerText(), page, other);
    }),
  );
});
