/*
 * Tests the sharing and lifetime of thumbnails, together with the loading of the HEIC decoder and
 * the reading of picked files into memory. Fakes with counted calls replace the slow work, and the
 * order of acquiring and releasing decides which copy is let go.
 */
import { expect, test, vi } from 'vitest';
import { createHeicConverter } from './heicConverter';
import { createThumbCache, thumbPxFor } from './localThumbs';
import { materializeFiles } from './pickMedia';

// 300 × 3 = 900 takes the next size up, 1024; 900 × 3 = 2700 is above them all and takes the
// largest. A ratio of 9 counts as 3, and one that is no number as 1.
test.each([
  [120, 2, 256],
  [300, 3, 1024],
  [900, 3, 2048],
  [900, 9, 2048],
  [0, Number.NaN, 256],
])('%s CSS pixels at %sx take a copy of %s', (size, ratio, px) => {
  expect(thumbPxFor(size, ratio)).toBe(px);
});

test('thumbnails are made one at a time, shared, and let go when many are unused', async () => {
  let making = 0;
  const make = vi.fn(async (source: string) => {
    making += 1;
    expect(making).toBe(1);
    await Promise.resolve();
    making -= 1;
    if (source === 'broken') throw new Error('broken');
    return `thumb of ${source}`;
  });
  const revoke = vi.fn();
  const acquire = createThumbCache({ make, revoke });

  const [first, second] = [acquire('a', 256), acquire('a', 256)];
  expect(await Promise.all([first.promise, second.promise])).toEqual(['thumb of a', 'thumb of a']);
  expect(make).toHaveBeenCalledTimes(1);
  first.release();
  // A second release of the same handle must not count, or it would take away the use that the
  // other handle still has.
  first.release();

  await expect(acquire('broken', 256).promise).rejects.toThrow();
  await expect(acquire('broken', 256).promise).rejects.toThrow();
  expect(make).toHaveBeenCalledTimes(3);

  const others = Array.from({ length: 17 }, (_, index) => acquire(`${index}`, 256));
  await Promise.all(others.map(({ promise }) => promise));
  for (const { release } of others) release();
  // Sixteen unused copies are kept, so the seventeenth pushes out the oldest. The copy of "a" is
  // no candidate while it is held.
  await vi.waitFor(() => expect(revoke.mock.calls).toEqual([['thumb of 0']]));
  // still in use all the time
  second.release();
  await vi.waitFor(() => expect(revoke).toHaveBeenLastCalledWith('thumb of 1'));
});

test('a thumbnail that nobody waits for any more is not made', async () => {
  const make = vi.fn(async () => 'thumb');
  const { promise, release } = createThumbCache({ make, revoke: () => {} })('gone', 256);
  // This runs in the same turn as the request, so the job finds no users when it begins.
  release();
  await expect(promise).rejects.toThrow();
  expect(make).not.toHaveBeenCalled();
});

test('the HEIC decoder is loaded once, and past a cached failure', async () => {
  const heicTo = vi.fn(async () => new Blob(['jpeg']));
  const load = vi.fn().mockRejectedValueOnce(new Error('offline')).mockResolvedValue({ heicTo });
  const convert = createHeicConverter(load, 'https://app/heic.js');
  const photo = new Blob(['heic']);
  await expect(Promise.all([convert(photo), convert(photo)])).rejects.toThrow('offline');
  await Promise.all([convert(photo), convert(photo)]);
  // Each pair shares one load; the failed one is forgotten, and the next gets a new address.
  expect(load.mock.calls).toEqual([['https://app/heic.js'], ['https://app/heic.js?_r=1']]);
});

test('picked pictures are read into memory while they fit', async () => {
  const MB = 1024 * 1024;
  const file = (name: string, size: number, reads: (() => Promise<ArrayBuffer>)[] = []) => {
    const arrayBuffer = vi.fn(async () => new ArrayBuffer(0));
    for (const read of reads) arrayBuffer.mockImplementationOnce(read);
    return { name, size, type: 'image/jpeg', lastModified: 1, arrayBuffer } as unknown as File;
  };
  const fail = () => Promise.reject(new Error('taken back'));
  const files = [
    file('first', 30 * MB, [fail]),
    file('larger than one may be', 40 * MB),
    file('unreadable', 10 * MB, [fail, fail]),
    file('second', 30 * MB),
    file('above the budget', 5 * MB),
  ];
  const onFail = vi.fn();
  const kept = await materializeFiles(files, { wait: async () => {}, onFail });
  // A false marks a copy in memory. Both files of 30 MB are read, the first at its second try, and
  // then 5 MB more no longer fit. Files passed over for their size are not reported as failures.
  expect(kept.map((one, index) => one === files[index])).toEqual([false, true, true, false, true]);
  expect(onFail.mock.calls.map(([name]) => name)).toEqual(['unreadable']);
});
