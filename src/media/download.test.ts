import { afterEach, expect, test, vi } from 'vitest';
import { mediaHosts } from '@/base/config';
import { toBase64 } from '@/base/toBase64';
import { downloadFile, fetchBlobWithProgress, isDownloadAborted } from './download';
import { maySaveMedia } from './saveMedia';
import { isUploadOf, parseUploadComplete, uniqueUploadName } from './upload';

vi.mock('@/im/imsdk', () => ({ IMSDK: {} }));

const OWN = mediaHosts.storageBase;
const fetched = vi.spyOn(globalThis, 'fetch');
afterEach(() => fetched.mockReset());

test.each([
  [`${OWN}/object/a.jpg`, true],
  ['blob:https://elsewhere.org/1', true],
  ['DATA:image/png;base64,AA==', true],
  ['https://elsewhere.org/object/a.jpg', false],
  ['file:///etc/passwd', false],
  ['javascript:alert(1)', false],
  ['', false],
])('whether %s may be saved: %s', (url, expected) => {
  expect(maySaveMedia(url)).toBe(expected);
});

test('a file from elsewhere is refused before anything is asked for', async () => {
  await expect(downloadFile('https://elsewhere.org/object/a.pdf', 'a.pdf')).rejects.toMatchObject({
    code: 'UNTRUSTED',
  });
  expect(fetched).not.toHaveBeenCalled();
});

test('a download reports its progress, and why it failed', async () => {
  const reports: unknown[] = [];
  fetched.mockResolvedValueOnce(new Response('12345', { headers: { 'content-length': '5', 'content-type': 'a/b' } }));
  const blob = await fetchBlobWithProgress('x', { onProgress: (progress) => reports.push(progress) });
  expect([await blob.text(), blob.type]).toEqual(['12345', 'a/b']);
  expect(reports).toEqual([
    { loaded: 0, total: 5 },
    { loaded: 5, total: 5 },
  ]);

  fetched.mockResolvedValueOnce(new Response('', { status: 404 }));
  await expect(fetchBlobWithProgress('x')).rejects.toMatchObject({ code: 'HTTP', message: 'HTTP 404' });
  fetched.mockRejectedValueOnce(new TypeError('Failed to fetch'));
  await expect(fetchBlobWithProgress('x')).rejects.toMatchObject({ code: 'NETWORK' });
});

test('cancelling while the file comes in is no failure', async () => {
  const run = new AbortController();
  const endless = new ReadableStream({ pull: (stream) => stream.enqueue(new Uint8Array(10)) });
  fetched.mockResolvedValueOnce(new Response(endless));
  const onProgress = ({ loaded }: { loaded: number }) => loaded > 50 && run.abort();
  const failure = await fetchBlobWithProgress('x', { signal: run.signal, onProgress }).catch((error) => error);
  expect(isDownloadAborted(failure)).toBe(true);
});

test('bytes reach the gallery whole', async () => {
  const bytes = Uint8Array.from({ length: 70_000 }, (_, index) => index % 251);
  expect(Buffer.from(await toBase64(new Blob([bytes])), 'base64').equals(bytes)).toBe(true);
});

test.each([
  [{ uuid: 'u', fileSize: 200, streamSize: 50 }, 0.25],
  ['{"uuid":"u","fileSize":"200","streamSize":"300"}', 1],
  [{ uuid: 'u', fileSize: 0, streamSize: 0 }, undefined],
  [{ uuid: 'u', fileSize: 200, streamSize: 'many' }, undefined],
  [{ fileSize: 200, streamSize: 50 }, undefined],
  ['{"uuid":', undefined],
  [null, undefined],
])('upload progress of %j is %s', (data, fraction) => {
  expect(parseUploadComplete(data)?.fraction).toBe(fraction);
});

test('uploads are told apart', () => {
  expect([isUploadOf('u', 'u'), isUploadOf('u/1', 'u'), isUploadOf('u1', 'u'), isUploadOf('/1', '')]).toEqual([
    true,
    true,
    false,
    false,
  ]);
  const now = Date.now() + 1000;
  expect([uniqueUploadName('a.png', now), uniqueUploadName('C:\\b\\', now)]).toEqual([
    `${now}_a.png`,
    `${now + 1}_file`,
  ]);
});
