import { openDatabase } from '@platform/server/database';
import { connect } from '@platform/server/testConnection';
import { PASSWORD, startTestPlatform } from '@platform/server/testing';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import type { ImMessage } from '@/im/types';
import { addFavorite, deleteFavorites, favoritesOf, favoriteTables, moveFavoritesToFront } from './favorites';
import { type StickerRow, stickerTables } from './stickers';

async function prepare() {
  const platform = await startTestPlatform({ demoData: true, demoPassword: PASSWORD });
  const people = Object.fromEntries(
    await Promise.all(['alice', 'ben', 'dana'].map(async (name) => [name, (await platform.signIn(name)).data])),
  );
  const as = (name: string) => (path: string, body: object) =>
    platform.call(`/sticker${path}`, body, people[name].chatToken);
  const upload = async (name: string, uploadID: string, bytes: Uint8Array<ArrayBuffer> | string) => {
    const form = new FormData();
    form.set('uploadID', uploadID);
    form.set('file', new Blob([bytes], { type: 'image/png' }), 'picture.png');
    const init = { method: 'POST', headers: { token: people[name].chatToken }, body: form };
    return (await fetch(`${platform.url()}/api/sticker/favorite/upload`, init)).json();
  };
  const conversationID = `si_${people.alice.userID}_${people.ben.userID}`;
  const screen = await connect(platform.url(), people.ben.imToken);
  const { messages } = (await screen.request('history', { conversationID, after: 0, count: 100 })).d;
  const fromChat = (matches: (message: ImMessage) => unknown) => {
    const { clientMsgID, seq } = messages.find(matches);
    return { conversationID, clientMsgID, seq };
  };
  return { as, upload, url: platform.url, fromChat };
}

test('the packs come once, and again only when they have changed', async () => {
  const { as, url } = await prepare();
  const { rev, packs } = (await as('dana')('/list', { rev: 0 })).data;
  expect(packs.map(({ id }: { id: string }) => id)).toEqual(['sparrow', 'outside']);
  expect((await as('dana')('/list', { rev })).data).toEqual({ notModified: true, rev });
  const { items } = (await as('dana')('/pack/items', { packID: 'outside', rev: 0 })).data;
  expect(items).toHaveLength(8);
  expect((await fetch(url() + items[0].url)).headers.get('content-type')).toBe('image/webp');
  expect((await as('dana')('/pack/items', { packID: 'gone', rev: 0 })).errCode).toBe(21401);
});

test('stickers made of large pictures hold up nobody else', async () => {
  const { upload } = await prepare();
  const picture = async (size: number, r: number) => {
    const create = { width: size, height: size, channels: 3, background: { r, g: 0, b: 0 } } as const;
    return new Uint8Array(await sharp({ create }).png().toBuffer());
  };
  const large = await Promise.all(Array.from({ length: 12 }, (_, red) => picture(6000, red)));
  let done = 0;
  const added = large.map(async (bytes, index) => {
    const { errCode } = await upload('ben', `large-${index}`, bytes);
    done += 1;
    return errCode;
  });
  await Promise.race(added);
  expect((await upload('alice', 'small', await picture(90, 99))).errCode).toBe(0);
  expect(done).toBeLessThan(6);
  expect(await Promise.all(added)).toEqual(Array(12).fill(0));
});

test('a picture or sticker of a chat joins the favourites of whoever is in that chat', async () => {
  const { as, url, fromChat } = await prepare();
  const photo = fromChat(({ contentType }) => contentType === 102);
  const { added, item } = (await as('ben')('/favorite/add', photo)).data;
  expect([added, Math.max(item.width, item.height), item.animated]).toEqual([true, 512, false]);
  expect((await sharp(await (await fetch(url() + item.thumbUrl)).arrayBuffer()).metadata()).format).toBe('webp');
  expect((await as('ben')('/favorite/add', photo)).data).toMatchObject({ added: false, existed: true, item });
  expect((await as('alice')('/favorite/add', photo)).data).toMatchObject({ added: true, item });

  const sticker = fromChat(({ customElem }) => customElem?.description === '[sticker]');
  expect((await as('ben')('/favorite/add', sticker)).data.item.id).toBe('sparrow-happy');
  const words = fromChat(({ contentType }) => contentType === 101);
  expect((await as('ben')('/favorite/add', words)).errCode).toBe(21432);
  expect((await as('ben')('/favorite/add', { ...photo, clientMsgID: sticker.clientMsgID })).errCode).toBe(21432);
  expect((await as('dana')('/favorite/add', photo)).errCode).toBe(1002);
});

test('an uploaded picture is taken once, for what it is', async () => {
  const { as, upload } = await prepare();
  const frame = (background: string) => ({ create: { width: 40, height: 30, channels: 4, background } }) as const;
  const frames = await Promise.all(['red', 'teal'].map((colour) => sharp(frame(colour)).png().toBuffer()));
  const moving = new Uint8Array(
    await sharp(frames, { join: { animated: true } })
      .gif()
      .toBuffer(),
  );
  const first = await upload('dana', 'upload-1', moving);
  expect(first.data).toMatchObject({ added: true, item: { width: 40, height: 30, animated: true } });
  expect(await upload('dana', 'upload-1', moving)).toEqual(first);
  expect((await upload('dana', 'upload-2', moving)).data).toMatchObject({ added: false, existed: true });
  expect((await as('dana')('/favorite/list', { rev: 0 })).data.count).toBe(1);

  expect((await upload('dana', 'upload-3', '<svg xmlns="http://www.w3.org/2000/svg"/>')).errCode).toBe(21406);
  expect((await upload('dana', 'upload-4', moving.slice(0, 40))).errCode).toBe(21412);
  expect((await upload('dana', 'upload-5', new Uint8Array(2 * 1024 * 1024 + 1))).errCode).toBe(21405);
});

test('favourites keep their order and their limit', () => {
  const db = openDatabase(':memory:');
  db.exec(stickerTables + favoriteTables);
  const add = (stickerID: string) => {
    db.run(`insert into stickers values (?1, '', ?1, '', 1, 1, 0, ?1)`, stickerID);
    return addFavorite(db, 'ann', { stickerID } as StickerRow);
  };
  for (let index = 1; index <= 300; index += 1) add(`${index}`);
  const shown = () => favoritesOf(db, 'ann').items.map(({ id }) => id);
  expect(shown().slice(0, 3)).toEqual(['300', '299', '298']);
  expect(() => add('one more')).toThrow(expect.objectContaining({ errCode: 21430 }));

  const { rev } = favoritesOf(db, 'ann');
  expect(moveFavoritesToFront(db, 'ann', ['7', '2']).rev).toBeGreaterThan(rev);
  expect(shown().slice(0, 3)).toEqual(['7', '2', '300']);
  expect(() => moveFavoritesToFront(db, 'ann', ['7', 'one more'])).toThrow(expect.objectContaining({ errCode: 21409 }));
  expect(deleteFavorites(db, 'ann', ['7', 'gone'])).toEqual({ rev: rev + 2, count: 299 });
  expect(deleteFavorites(db, 'ann', ['7'])).toEqual({ rev: rev + 2, count: 299 });
  expect(deleteFavorites(db, 'ben', ['2']).count).toBe(0);
});
