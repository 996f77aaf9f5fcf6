/*
 * Drives uploads, links and deletions over HTTP against a platform started for each test. Files go
 * in through the upload route and are judged by error code, status, headers or the size of the
 * picture that comes back. Where a test needs a past that requests cannot make, it changes the
 * database or the data folder directly. Cleaning up goes on after a restart has returned, so its
 * results are polled for.
 */
import { mkdir, readdir, rm, utimes, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { passwordOf } from '@platform/server/account/secrets';
import { openDatabase } from '@platform/server/database';
import type { Settings } from '@platform/server/settings';
import { PASSWORD, startTestPlatform } from '@platform/server/testing';
import type { OutgoingMessage } from '@platform/wire';
import sharp from 'sharp';
import { expect, test } from 'vitest';

/**
 * One colour keeps the file small at any size. The Exif entry is there so that a test can see
 * whether it is lost in scaling.
 */
const picture = (width = 1200, height = 600) =>
  sharp({ create: { width, height, channels: 3, background: 'teal' } })
    .withExif({ IFD0: { Copyright: 'where I live' } })
    .jpeg()
    .toBuffer();

/**
 * Starts a platform with one registered person, whose IM token upload uses unless another is
 * given. The empty uuid makes every upload a new object, even of the same bytes; pass one to test
 * repetition.
 */
async function prepare(settings: Partial<Settings> = {}) {
  const platform = await startTestPlatform(settings);
  const { data } = await platform.register('sender');
  const upload = async (name: string, content: Uint8Array<ArrayBuffer> | string, uuid = '', token = data.imToken) => {
    const form = new FormData();
    form.set('uuid', uuid);
    form.set('name', name);
    form.set('file', new Blob([content]), name);
    const response = await fetch(`${platform.url()}/api/im/object/upload`, {
      method: 'POST',
      headers: { token },
      body: form,
    });
    return (await response.json()) as { errCode: number; data: { url: string } };
  };
  return { ...platform, upload, chatToken: data.chatToken as string, userID: data.userID as string };
}

test('a picture is served whole, scaled down without its metadata, and by its name', async () => {
  const { upload, restart, url } = await prepare();
  const bytes = new Uint8Array(await picture());
  const first = await upload('1_walk.JPG', bytes, 'upload-1');
  // Both calls send the same uuid, so the second must find the row of the first. Keys are random:
  // a second object would show in a different link.
  expect(first).toEqual(await upload('1_walk.JPG', bytes, 'upload-1'));
  await restart();

  // Only the path of the link is kept and put behind the address that holds after the restart.
  const link = `${url()}${new URL(first.data.url).pathname}`;
  const whole = await fetch(link);
  expect(new Uint8Array(await whole.arrayBuffer())).toEqual(bytes);
  expect(whole.headers.get('access-control-allow-origin')).toBe('*');
  // The box is square and the picture is 1200 by 600: the width shrinks to 256, and the height
  // follows to 128 instead of filling the box.
  const small = await fetch(`${link}?type=image&width=256&height=256`);
  const metadata = await sharp(Buffer.from(await small.arrayBuffer())).metadata();
  expect(metadata).toMatchObject({ format: 'jpeg', width: 256, height: 128 });
  expect(metadata.exif).toBeUndefined();
  // The name has a letter outside ASCII, spaces and quotes, which would break a plain header
  // value. 山 is three bytes in UTF-8, hence %E5%B1%B1.
  const named = await fetch(`${link}?filename=${encodeURIComponent('山 "1".jpg')}`);
  expect(named.headers.get('content-disposition')).toBe("attachment; filename*=UTF-8''%E5%B1%B1%20%221%22.jpg");
  // Both ends of a range count, so 10-19 is ten bytes, the same as slice(10, 20).
  const part = await fetch(link, { headers: { range: 'bytes=10-19' } });
  expect(part.status).toBe(206);
  expect(new Uint8Array(await part.arrayBuffer())).toEqual(bytes.slice(10, 20));
});

test('a file that is not what it says, a type that is not taken and a stranger are refused', async () => {
  const { upload, url, call, chatToken } = await prepare();
  const page = '<script>alert(1)</script>';
  // Nothing in the page matches a signature, so the content is unknown. For "photo.jpg" that is
  // the end, as pictures are known by content alone; "film.mp4" would need the content mp4; html
  // and svg are in no table.
  expect((await upload('photo.jpg', page)).errCode).toBe(1703);
  expect((await upload('film.mp4', page)).errCode).toBe(1703);
  expect((await upload('page.html', page)).errCode).toBe(1703);
  expect((await upload('drawing.svg', '<svg/>')).errCode).toBe(1703);
  expect((await upload('../../notes.txt', 'hello', '', 'no token')).errCode).toBe(1503);

  // The same page is taken as a text, since documents may hold anything. What matters is how it
  // comes back: as plain text, to be downloaded, with nosniff so that a browser does not make a
  // page of it.
  const notes = new URL((await upload('../../notes.txt', page)).data.url).pathname;
  const served = await fetch(`${url()}${notes}`);
  expect(served.headers.get('content-type')).toBe('text/plain; charset=utf-8');
  expect(served.headers.get('content-disposition')).toBe('attachment');
  expect(served.headers.get('x-content-type-options')).toBe('nosniff');
  // Objects are looked up by key in the table, not by path on the disk, so a path that is no key
  // gets 404 even where such a file exists.
  for (const path of ['/object/', '/object/../platform.sqlite', '/object/%2e%2e/push-keys.json', '/platform.sqlite']) {
    expect((await fetch(`${url()}${path}`)).status).toBe(404);
  }
  expect((await call('/user/update', { faceURL: 'https://evil.example/object/a.jpg' }, chatToken)).errCode).toBe(1001);
});

test('everyday documents and pictures without a proper name are taken; what is lost on the disk is not there', async () => {
  const { upload, url, dataDir } = await prepare();
  const photo = new Uint8Array(await picture(30, 30));
  // "towns.csv" begins with BM like a bitmap and stays a table only because fileTypeOf asks for
  // document names before it looks at the content. The PDF has a line break before its mark, and
  // the last two are pictures whose names say nothing of it.
  const files: [name: string, content: Uint8Array<ArrayBuffer> | string, mime: string][] = [
    ['statement.xls', '<html><table></table></html>', 'application/vnd.ms-excel'],
    [
      'Budget with password.xlsx',
      '\u00d0\u00cf\u0011\u00e0',
      'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
    ],
    ['towns.csv', 'BM;Bermuda', 'text/csv; charset=utf-8'],
    ['notes.txt', 'h\0i\0', 'text/plain; charset=utf-8'],
    ['scan.pdf', '\n%PDF-1.7', 'application/pdf'],
    ['cloud album 17', photo, 'image/jpeg'],
    ['holiday.jfif', photo, 'image/jpeg'],
  ];
  for (const [name, content, mime] of files) {
    const { errCode, data } = await upload(name, content);
    expect(errCode, name).toBe(0);
    expect((await fetch(`${url()}${new URL(data.url).pathname}`)).headers.get('content-type'), name).toBe(mime);
  }
  const link = `${url()}${new URL((await upload('Contract.txt', 'signed')).data.url).pathname}?filename=Contract.txt`;
  // The rows stay while the files go, so findObject still succeeds and only the check for the file
  // on the disk can answer 404.
  await rm(join(dataDir, 'objects'), { recursive: true });
  const answer = await fetch(link);
  expect([answer.status, await answer.text()]).toEqual([404, '']);
});

test('what is too large is refused with an answer, and the server goes on', async () => {
  const { upload, call } = await prepare({ uploadMaxBytes: 200_000, pictureMaxBytes: 20_000 });
  // One byte above uploadMaxBytes.
  expect((await upload('log.txt', new Uint8Array(200_001).fill(97))).errCode).toBe(1702);
  // A real JPEG at the front and zeros up to 20,001 bytes: far below the limit for uploads, but
  // one byte above that for pictures, which applies because the content is a picture.
  const large = new Uint8Array(20_001);
  large.set(new Uint8Array(await picture(10, 10)));
  expect((await upload('photo.jpg', large)).errCode).toBe(1702);
  expect((await call('/account/check_username', `"${'x'.repeat(8 * 1024 * 1024)}"`)).errCode).toBe(1001);
  // An ordinary request afterwards shows that the 8 MiB body has not brought the server down.
  expect((await call('/account/check_username', { account: 'still1' })).data.available).toBe(true);
});

test('what was posted goes with the post or the account, what was sent to others stays', async () => {
  const platform = await prepare({ deletionCoolOffDays: 0 });
  const { upload, call, chatToken, url } = platform;
  const bytes = new Uint8Array(await picture(300, 300));
  // Four uploads of the same bytes are four objects. "sent" is never posted, "first" and "second"
  // are in one post each, and "both" is in two.
  const names = ['sent', 'first', 'both', 'second'] as const;
  const links = await Promise.all(
    names.map(async (name) => new URL((await upload(`${name}.jpg`, bytes)).data.url).pathname),
  );
  const [, first, both, second] = links;
  const post = (requestID: string, images: unknown[]) => call('/moment/publish', { requestID, images }, chatToken);
  // Asks for scaled pictures, so that scaled copies exist as well and have to go with their
  // originals.
  const left = async () => {
    const answers = await Promise.all(links.map((link) => fetch(`${url()}${link}?type=image&width=64&height=64`)));
    return names.filter((_, index) => answers[index]?.status === 200);
  };
  await post('later', [both, second]);
  await post('sooner', [first, both]);
  expect(await left()).toEqual(names);
  const { moments } = (await call('/moment/list', {}, chatToken)).data;
  const { id } = moments.find(({ images }: { images: { url: string }[] }) => images[0]?.url === first);
  await call('/moment/delete', { id }, chatToken);
  // Deleting "sooner" drops its hold on "first" and "both", but "later" still holds "both", so
  // only "first" goes.
  expect(await left()).toEqual(['sent', 'both', 'second']);

  await call('/account/deletion/apply', { password: passwordOf(PASSWORD) }, chatToken);
  await platform.restart();
  expect(await left()).toEqual(['sent']);
  const files = async () =>
    (await readdir(platform.dataDir, { recursive: true })).filter((name) => /jpe?g$/.test(name));
  // What remains is the file of "sent" and its scaled copy. The rows are gone before the files
  // are, hence the polling.
  await expect.poll(files).toHaveLength(2);
});

test('a picture that others have in a chat outlives a post of the same one, also after an update', async () => {
  const { upload, url, dataDir, call, register, chatToken, userID, im } = await prepare();
  const friend = await register('friend');
  im().befriend(userID, friend.userID);
  const { pathname } = new URL((await upload('threat.jpg', new Uint8Array(await picture(30, 30)))).data.url);
  // The path in url is what makes the message a holder: holdObjects looks for "/object/" in its
  // text.
  const sourcePicture = { uuid: '', type: 'image/jpeg', size: 1, width: 30, height: 30, url: pathname };
  const message = { clientMsgID: 'threat', contentType: 102, pictureElem: { sourcePicture } } as OutgoingMessage;
  im().request(userID, 'sendMessage', { recvID: friend.userID, groupID: '', message });

  const postAndDelete = async (requestID: string) => {
    await call('/moment/publish', { requestID, images: [pathname] }, chatToken);
    const [{ id }] = (await call('/moment/list', {}, chatToken)).data.moments;
    expect((await call('/moment/delete', { id }, chatToken)).errCode).toBe(0);
    return (await fetch(`${url()}${pathname}`)).status;
  };
  expect(await postAndDelete('first')).toBe(200);
  // as an earlier version has left it
  const db = openDatabase(join(dataDir, 'platform.sqlite'));
  // Forgets every holder and marks all messages as not yet noted. If the next deletion trusted
  // heldObjects as it stands, the picture would seem unused although the message still has it.
  db.exec('delete from heldObjects; insert into oldMessages select 1, max(rowid) from im_messages');
  db.close();
  // holdObjects notes the old messages before it removes what was dropped, so the message holds
  // the picture again in time.
  expect(await postAndDelete('second')).toBe(200);
});

test('a picture goes with the last message that has it, and one that was never used after a week', async () => {
  const { upload, url, dataDir, restart, register, userID, im } = await prepare();
  const friend = await register('friend');
  im().befriend(userID, friend.userID);
  const bytes = new Uint8Array(await picture(30, 30));
  const names = ['deleted', 'forwarded', 'unused', 'new'] as const;
  const [deleted, forwarded, unused, latest] = await Promise.all(
    names.map(async (name) => new URL((await upload(`${name}.jpg`, bytes)).data.url).pathname),
  );
  const send = (clientMsgID: string, recvID: string, link = '') => {
    const sourcePicture = { uuid: '', type: 'image/jpeg', size: 1, width: 30, height: 30, url: link };
    const message = { clientMsgID, contentType: 102, pictureElem: { sourcePicture } } as OutgoingMessage;
    return im().request(userID, 'sendMessage', { recvID, groupID: '', message }).message;
  };
  // "forwarded" is in two messages to different people. Only the two to the friend are removed
  // below, so the third still holds it, while "deleted" loses its only holder.
  const sent = [send('1', friend.userID, deleted), send('2', friend.userID, forwarded)];
  send('3', userID, forwarded);
  im().remove(
    sent[0]?.conversationID ?? '',
    sent.map(({ seq }) => seq),
    'all',
  );
  const statuses = () =>
    Promise.all([deleted, forwarded, unused, latest].map(async (link) => (await fetch(`${url()}${link}`)).status));
  expect(await statuses()).toEqual([404, 200, 200, 200]);

  const db = openDatabase(join(dataDir, 'platform.sqlite'));
  // 700,000,000 ms are about 8.1 days, just over a week. All but "new" are aged, "forwarded" too,
  // which shows that age alone does not remove what a message holds.
  db.run('update objects set createdAt = createdAt - 700000000 where key <> ?', latest?.slice('/object/'.length) ?? '');
  db.close();
  await restart();
  await expect.poll(statuses).toEqual([404, 200, 404, 200]);
});

test('a small file with a picture that fills the memory of its viewers is refused', async () => {
  const { upload } = await prepare();
  const bytes = new Uint8Array(await picture(16, 16));
  // the head of the drawn data: its marker, length and precision, then height and width
  const head = bytes.findIndex((byte, at) => byte === 0xff && bytes[at + 1] === 0xc0);
  expect((await upload('small.jpg', bytes)).errCode).toBe(0);
  // DataView writes the high byte first, as JPEG does, so height and width both become 0x7fff, or
  // 32,767: over a thousand million pixels in a file as small as before. The unchanged bytes were
  // taken just above, so only the size can be the cause.
  new DataView(bytes.buffer).setUint32(head + 5, 0x7fff7fff);
  expect((await upload('bomb.jpg', bytes)).errCode).toBe(1702);
});

test('no picture fills the memory of a phone, whatever its file is called', async () => {
  const { upload, url } = await prepare();
  const huge = sharp({ create: { width: 6000, height: 4000, channels: 3, background: 'teal' } });
  const bytes = { gif: await huge.gif().toBuffer(), png: await huge.png().toBuffer() };
  const pathOf = async (name: string, content: Buffer) =>
    new URL((await upload(name, new Uint8Array(content))).data.url).pathname;
  // Sends the header that browsers send for a picture in a page, and gives the size of what comes
  // back, or the status if there is no picture.
  const drawn = async (path: string, query = '') => {
    const answer = await fetch(`${url()}${path}${query}`, { headers: { 'sec-fetch-dest': 'image' } });
    if (answer.status !== 200) return answer.status;
    const { width, height } = await sharp(Buffer.from(await answer.arrayBuffer())).metadata();
    return [width, height];
  };
  for (const kind of ['gif', 'png'] as const) {
    const path = await pathOf(`huge.${kind}`, bytes[kind]);
    // 6000 by 4000 is 24 million pixels; 5016 by 3344 keeps the ratio of 3 to 2 with 16,773,504.
    // At a width of 64 the height is 42.7, rounded to 43.
    expect([await drawn(path), await drawn(path, '?type=image&width=64')]).toEqual([
      [5016, 3344],
      [64, 43],
    ]);
    // Without that header and without type=image the original comes back, byte for byte.
    expect((await (await fetch(`${url()}${path}`)).arrayBuffer()).byteLength).toBe(bytes[kind].length);
  }
  // A GIF of 900 by 900, or 810,000 pixels, is served as it is even when a width of 64 is asked
  // for; from 1300 by 1300, or 1,690,000, it is scaled. Without a wanted width all three keep
  // their size.
  for (const [side, listedSide] of [
    [2500, 64],
    [1300, 64],
    [900, 900],
  ] as const) {
    const moving = sharp({ create: { width: side, height: side, channels: 3, background: 'teal' } });
    const path = await pathOf('moving.gif', await moving.gif().toBuffer());
    expect([await drawn(path), await drawn(path, '?type=image&width=64')]).toEqual([
      [side, side],
      [listedSide, listedSide],
    ]);
  }
  // The name makes it a zip whatever it holds, so it can be downloaded but is not drawn as a
  // picture.
  const letter = await pathOf('letter.zip', bytes.png);
  expect([await drawn(letter), await drawn(letter, '?type=image&width=64')]).toEqual([404, 404]);
  expect((await fetch(`${url()}${letter}`)).status).toBe(200);
  // The first 2000 bytes still say PNG and give the size, so the upload is taken; only drawing it
  // fails.
  expect(await drawn(await pathOf('cut.png', bytes.png.subarray(0, 2000)))).toBe(404);
  // A bitmap has its width at byte 18 and its height at byte 22, low byte first. A negative height
  // means rows from top to bottom, so the sign must not make the 900 million pixels look like few.
  const bitmap = Buffer.alloc(100);
  bitmap.write('BM');
  bitmap.writeInt32LE(30_000, 18);
  bitmap.writeInt32LE(-30_000, 22);
  expect((await upload('wall.bmp', new Uint8Array(bitmap))).errCode).toBe(1702);
});

test("large pictures of one person hold up nobody else's", async () => {
  const { upload, url, register } = await prepare();
  const other = (await register('other')).data.imToken;
  const pathOf = async (name: string, size: number, token?: string) => {
    const { data } = await upload(name, new Uint8Array(await picture(size, size)), '', token);
    return new URL(data.url).pathname;
  };
  const [large, small] = [await pathOf('large.jpg', 6000), await pathOf('small.jpg', 90, other)];
  const open = (path: string, width: number) => fetch(`${url()}${path}?type=image&width=${width}`);
  let done = 0;
  // All eight widths are asked for at once and not awaited, so that there is work waiting when the
  // other person's picture is opened.
  const opened = [64, 96, 128, 192, 256, 384, 512, 768].map(async (width) => {
    await open(large, width);
    done += 1;
  });
  await open(small, 64);
  // Were requests served strictly in order, all eight would be done by now.
  expect(done).toBeLessThan(4);
  // Lets the rest finish, so that no request outlives the test.
  await Promise.all(opened);
});

test('a former profile picture is gone', async () => {
  const { upload, call, chatToken, url } = await prepare();
  const bytes = new Uint8Array(await picture(300, 300));
  const [old, latest] = [(await upload('old.jpg', bytes)).data.url, (await upload('latest.jpg', bytes)).data.url];
  // The second change takes the first picture out of use. The nickname is changed afterwards
  // without a faceURL, which must not count as giving up the picture.
  for (const faceURL of [old, latest]) expect((await call('/user/update', { faceURL }, chatToken)).errCode).toBe(0);
  expect((await call('/user/update', { nickname: 'Rosa' }, chatToken)).errCode).toBe(0);
  const statusOf = async (link: string) => (await fetch(`${url()}${new URL(link).pathname}`)).status;
  expect([await statusOf(old), await statusOf(latest)]).toEqual([404, 200]);
});

test('files that nothing leads to are gone, those of a broken picture at once', async () => {
  const platform = await prepare();
  const { upload, url, dataDir, restart } = platform;
  // Without compression the pixels alone take 270,000 bytes, so the cut at 200,000 surely goes
  // through the drawn data and leaves the head whole.
  const bytes = new Uint8Array(
    await sharp(await picture(300, 300))
      .png({ compressionLevel: 0 })
      .toBuffer(),
  );
  const link = new URL((await upload('cut.png', bytes.slice(0, 200_000))).data.url).pathname;
  // Looks at the folder too, since a file may have png only in the path to it.
  const files = async () =>
    (await readdir(dataDir, { recursive: true, withFileTypes: true })).flatMap((entry) =>
      entry.isFile() && /png/.test(entry.name + entry.parentPath) ? [entry.name] : [],
    );
  for (const width of [64, 96, 64]) await fetch(`${url()}${link}?type=image&width=${width}`);
  // Three failed attempts, two of them at the same width, must leave nothing beside the upload
  // itself.
  expect(await files()).toHaveLength(1);
  expect(await readdir(join(dataDir, 'uploads'))).toEqual([]);

  // One file in the store without a row, one unfinished scaled copy, and one in the folder for
  // verification.
  const left = ['objects/202601/left.png', `scaled/${link.slice('/object/'.length)}.64.png.f00d`, 'verification/png'];
  for (const name of left) {
    const file = join(dataDir, name);
    await mkdir(join(file, '..'), { recursive: true });
    await writeFile(file, '');
    // Dated one second after the start of 1970, so that they count as old and not as files still
    // being written.
    await utimes(file, 1, 1);
  }
  expect(await files()).toHaveLength(4);
  await restart();
  await expect.poll(files).toHaveLength(1);
  // The one file left is the upload: broken or not, it has a row, and it is still served whole.
  expect((await fetch(`${url()}${link}`)).status).toBe(200);
});
