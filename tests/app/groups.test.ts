/*
 * Takes a group from its creation to its end on three phones and checks that a change made on one
 * appears on the others. The phones stay open throughout, and a step relies on the page where an
 * earlier one left each person: one often remains on the chat and another on the group's info, to
 * see changes arrive without a reload. The number of members is followed along the way from 3 to 4
 * and down to 2. The platform is started once for the file.
 */
import { expect, type Page } from '@playwright/test';
import { test } from '../test';
import {
  buttonOf,
  choose,
  composerInput,
  confirm,
  openChat,
  openPhone,
  press,
  reload,
  shownPage,
  tap,
  write,
} from './people';
import { startTestPlatform, type TestPlatform } from './platform';

let platform: TestPlatform;
test.beforeAll(async () => {
  platform = await startTestPlatform();
});
test.afterAll(() => platform.stop());

/**
 * Keeps trying until the visible page has the path, so it also serves as the wait after a press.
 */
const isAt = (page: Page, path: RegExp) => expect(shownPage(page)).toHaveAttribute('data-path', path);

/** Picks people or chats by their names. */
async function pick(page: Page, done: RegExp, ...names: string[]): Promise<void> {
  // The picker must be the visible page first, or the names could be sought on the page beneath. A
  // name may be listed more than once there, hence the first match.
  await isAt(page, /^\/picker/);
  for (const name of names) await tap(shownPage(page).getByRole('checkbox', { name }).first());
  await press(page, done);
}

async function openInfo(page: Page): Promise<void> {
  await press(page, 'Chat info');
  await isAt(page, /\/info$/);
}

/**
 * Counts the names on the info page. For somebody who is no longer in the group it comes to 0, not
 * to the number of those who remain.
 */
const members = (page: Page) => shownPage(page).locator('[data-vq-role="mg-name"]');
const notice = (page: Page, text: string) => shownPage(page).getByRole('note').filter({ hasText: text });

test('three people in a group, from its first to its last day', async ({ browser }) => {
  test.slow();
  const [alice, ben, chen] = await Promise.all(
    ['alice', 'ben', 'chen'].map((name) => openPhone(browser, platform.url, name)),
  );
  // The phones come from a mapped array, so to the type checker each could be undefined; this
  // rules it out for the rest of the test.
  if (!alice || !ben || !chen) throw new Error('three phones are needed');

  await test.step('a group is made', async () => {
    await press(alice, 'New');
    await choose(alice, 'New group');
    await pick(alice, /^Done/, 'Ben Castor', '陈知遥');
    await press(alice, 'Create');
    await isAt(alice, /^\/chat\/sg_/);
    await expect(notice(alice, 'You created the group')).toBeVisible();
    await expect(composerInput(alice)).toBeVisible();
    for (const page of [ben, chen]) {
      // No name was given, so the chat goes by the names of the two who were picked.
      await openChat(page, 'Ben Castor, 陈知遥');
      // The same event is worded for its reader: the person who made the group reads 'You', the
      // others read the name.
      await expect(notice(page, 'Alice Moor created the group')).toBeVisible();
    }
  });

  await test.step('its name and announcement reach everybody', async () => {
    await openInfo(alice);
    await press(alice, 'Edit group name');
    await shownPage(alice).getByRole('textbox').fill('Lake house');
    await press(alice, 'Save');
    await isAt(alice, /\/info$/);
    await press(alice, /^Group announcement/);
    await shownPage(alice).getByRole('textbox').fill('The key is under the third stone');
    await press(alice, 'Publish');
    await isAt(alice, /\/info$/);
    await expect(buttonOf(alice, /^Group announcement/)).toContainText('third stone');
    await openInfo(ben);
    await expect(shownPage(ben).getByText('Lake house')).toBeVisible();
    // An ordinary member sees the name but gets no button to change it. The line before proves
    // that the info has loaded, so the 0 means something.
    await expect(buttonOf(ben, 'Edit group name')).toHaveCount(0);
    await press(ben, /^Group announcement/);
    await expect(ben.getByTestId('announcement-text')).toHaveText('The key is under the third stone');
    await press(ben, 'Back');
  });

  await test.step('muted, only the managers write', async () => {
    await press(alice, 'Group permissions');
    await tap(shownPage(alice).getByRole('switch', { name: /^Mute all/ }));
    // The field vanishes from a chat that was already open, without a reload. Writing after the
    // second tap on the switch shows that it comes back.
    await expect(composerInput(chen)).toHaveCount(0);
    await tap(shownPage(alice).getByRole('switch', { name: /^Mute all/ }));
    await write(chen, 'Finally');
    await press(alice, 'Back');
  });

  await test.step('somebody asks to join and is let in', async () => {
    await press(alice, 'Group permissions');
    await tap(shownPage(alice).getByRole('switch', { name: /^Require approval/ }));
    await press(alice, 'Back');
    await press(ben, 'Add');
    await pick(ben, /^Done/, 'Ines Duarte');
    await expect(ben.getByText('Invitation sent. The owner or an admin needs to approve it.')).toBeVisible();
    // The invited person is not counted until somebody approves: 3 here, and 4 on this same open
    // page after Accept.
    await expect(members(ben)).toHaveCount(3);
    await alice.getByTestId('tab-contacts').waitFor({ state: 'attached' });
    await press(alice, 'Back');
    // Two steps, from the info to the chat and from there to the list, where the tabs can be
    // reached.
    await press(alice, 'Back');
    await tap(alice.getByTestId('tab-contacts'));
    await press(alice, /^Group requests/);
    await expect(alice.getByTestId('group-request-line').first()).toHaveText(
      'Ben Castor invited Ines Duarte to join Lake house',
    );
    await tap(buttonOf(alice, 'View').first());
    await press(alice, 'Accept');
    await expect(members(ben)).toHaveCount(4);
    await press(alice, 'Back');
    // Returns to the chats, because the next step opens the group from there.
    await tap(alice.getByTestId('tab-chats'));
  });

  await test.step('another owner', async () => {
    await openChat(alice, 'Lake house');
    await openInfo(alice);
    await press(alice, 'Group permissions');
    await press(alice, 'Transfer ownership');
    await tap(alice.getByTestId('group-member-row').filter({ hasText: 'Ben Castor' }));
    await confirm(alice, 'Confirm');
    await isAt(alice, /\/info$/);
    // The roles have changed places on both phones: the former owner may now leave but no longer
    // set permissions, and the new one, whose info page was open already, is offered to disband.
    await expect(buttonOf(alice, 'Leave group')).toBeVisible();
    await expect(buttonOf(alice, 'Group permissions')).toHaveCount(0);
    await expect(buttonOf(ben, 'Disband group')).toBeVisible();
  });

  await test.step('one is removed, one leaves', async () => {
    // Opened before the removal, so that the page of the person removed is seen to lose its
    // members and its button while it is on the screen.
    await openInfo(chen);
    await press(ben, 'Remove');
    await pick(ben, /^Remove/, '陈知遥');
    await expect(members(ben)).toHaveCount(3);
    await expect(members(chen)).toHaveCount(0);
    await expect(buttonOf(chen, 'Leave group')).toHaveCount(0);
    await press(alice, 'Leave group');
    await confirm(alice, 'Leave group');
    await isAt(alice, /^\/chats$/);
    // Of the 4 members one was removed and one left, which leaves the owner and the person invited
    // later.
    await expect(members(ben)).toHaveCount(2);
  });

  await test.step('the end', async () => {
    await press(ben, 'Disband group');
    await confirm(ben, 'Disband group');
    await ben.waitForURL(/#\/chats$/);
    // After a reload the chat cannot come from the memory of the page. It can still be opened and
    // read, but has no field to write in.
    await reload(ben);
    await openChat(ben, 'Lake house');
    await expect(composerInput(ben)).toHaveCount(0);
    // From the info back to the chat, which remains with a notice of who did the removing.
    await press(chen, 'Back');
    await expect(notice(chen, 'Ben Castor removed you from the group')).toBeVisible();
    await expect(composerInput(chen)).toHaveCount(0);
  });
});
