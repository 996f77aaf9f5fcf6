import { expect, test } from 'vitest';
import { apiBase, mediaHosts } from '@/base/config';
import { formatFileSize, keepProgressForward, progressDetailText } from './fileSize';
import { checkMediaUrl, mediaOriginAllowList } from './mediaOrigin';
import { resolveMediaUrl, sizeImageUrl, toRelativeMediaPath } from './mediaUrl';

test('media paths go to the configured hosts and back', () => {
  expect(resolveMediaUrl('/object/a.jpg')).toBe(`${mediaHosts.storageBase}/object/a.jpg`);
  expect(resolveMediaUrl('/avatar/a.jpg')).toBe(`${apiBase}/avatar/a.jpg`);
  expect(resolveMediaUrl('http://localhost:9000/object/a.jpg?x=1#top')).toBe(
    `${mediaHosts.storageBase}/object/a.jpg?x=1`,
  );
  expect(resolveMediaUrl('https://elsewhere.org/a.jpg')).toBe('https://elsewhere.org/a.jpg');
  expect(toRelativeMediaPath('http://127.0.0.1/bucket/object/a.jpg?x=1')).toBe('/object/a.jpg?x=1');
  expect(toRelativeMediaPath('https://elsewhere.org/object/a.jpg')).toBe('https://elsewhere.org/object/a.jpg');
});

const PHOTO = 'https://s/object/a.JPG';
test.each([
  ['a thumbnail', PHOTO, { use: 'thumb' }, `${PHOTO}?type=image&width=512&height=512&format=jpeg`],
  ['a dense screen', PHOTO, { use: 'thumb', px: 100, dpr: 5 }, `${PHOTO}?type=image&width=384&height=384&format=jpeg`],
  ['more than the server scales', PHOTO, { use: 'thumb', px: 400, dpr: 3 }, PHOTO],
  ['an avatar', PHOTO, { use: 'avatar', px: 40, dpr: 2 }, `${PHOTO}?type=image&width=96&height=96`],
  ['a sticker', 'https://s/object/sticker/a.png', { use: 'thumb' }, 'https://s/object/sticker/a.png'],
  ['the original', `${PHOTO}?type=image&width=96&height=96&v=2`, { use: 'original' }, `${PHOTO}?v=2`],
  ['the original, unscaled', `${PHOTO}?type=image&width=96`, { use: 'original' }, PHOTO],
] as const)('%s', (_, url, sizing, expected) => {
  expect(sizeImageUrl(url, sizing)).toBe(expected);
});

test('files come from our own origins only', () => {
  const origins = mediaOriginAllowList({
    imApiBase: 'https://im.host:10002',
    apiBase: 'https://api.host/api',
    mediaBase: '',
    storageBase: 'https://api.host',
  });
  expect(origins).toEqual(['https://im.host:10002', 'https://api.host', 'https://im.host:10005']);
  const reasons = ['x', 'ftp://api.host/a', 'https://a:b@api.host/a', 'https://api.host:1/a'].map((url) => {
    const check = checkMediaUrl(url, origins);
    return check.ok ? 'ok' : check.reason;
  });
  expect(reasons).toEqual(['malformed', 'scheme', 'credentials', 'origin']);
  expect(checkMediaUrl('https://api.host/object/a', origins).ok).toBe(true);
});

test('sizes and progress', () => {
  const MB = 1024 * 1024;
  expect([1024, 1025, MB, 100 * MB, 150 * MB, 1.5 * 1024 * MB, -1, Number.NaN].map(formatFileSize)).toEqual([
    '1024 B',
    '1.0 KB',
    '1.0 MB',
    '100.0 MB',
    '150 MB',
    '1.5 GB',
    '0 B',
    '0 B',
  ]);
  expect(progressDetailText(512, 2048)).toBe('25% · 512 B / 2.0 KB');
  expect(progressDetailText(512, 0)).toBe('512 B');
  expect(keepProgressForward(0.5, 0.4)).toBe(0.5);
});
