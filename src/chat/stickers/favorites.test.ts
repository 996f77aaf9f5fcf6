/*
 * Runs the functions of `favorites` with the real store against a mocked server module. A test
 * sets what the server answers, makes a change and compares the result and, in several cases, the
 * list that the store then holds. That store outlives a single test, so the hook before each one
 * loads a and b at revision 7 again.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { PreparedImage } from '@/media/image';
import { MediaProcessError } from '@/media/mediaErrors';
import { prepareImageApart } from '@/media/prepareApart';
import { deleteFavorites, moveFavoritesToFront, uploadFavoriteSticker } from './favorites';
import * as api from './stickerApi';
import { favoriteStickers, reloadFavorites } from './stickerStore';

// Vitest lifts these calls above the imports, so `favorites` and the store receive the mocks too.
vi.mock('./stickerApi');
vi.mock('@/media/prepareApart');
vi.mock('@/i18n/i18n', () => ({
  // The limit is appended to the key so that a test can see which one was passed; without a limit
  // the key stands alone.
  tMobile: (key: string, { limit = '' } = {}) => `${key}${limit && ` ${limit}`}`,
  t: (key: string) => key,
}));

const server = vi.mocked(api);
const prepare = vi.mocked(prepareImageApart);
const item = (id: string) => ({ id, url: `/object/sticker/${id}`, width: 1, height: 1, animated: false });
const shown = () => favoriteStickers().map(({ id }) => id);
const picture = (type = 'image/png', bytes = 10) => new File([new Uint8Array(bytes)], 'picture', { type });
const answers = (rev: number, ...ids: string[]) =>
  server.listFavorites.mockResolvedValue({ rev, items: ids.map(item) });
/**
 * `isNetworkError` has to recognise this one: the second upload and the reload after a failed
 * change depend on it.
 */
const LOST = new Error('Network Error');

beforeEach(async () => {
  // Has to come before `answers`, as it would wipe that answer too. The translator consists of
  // plain functions and is not affected.
  vi.resetAllMocks();
  answers(7, 'a', 'b');
  await reloadFavorites();
});

test('what was added stands in front, and the next load still asks for what other devices have changed', async () => {
  server.uploadFavorite.mockResolvedValue({ added: true, item: item('new') });
  expect(await uploadFavoriteSticker(picture())).toEqual({ ok: true, text: 'stickerAdded' });
  expect(shown()).toEqual(['new', 'a', 'b']);
  // `noteAdded` has edited the list but left its revision at 7, so this load asks with 7 again.
  await reloadFavorites();
  expect(server.listFavorites).toHaveBeenLastCalledWith(7);
});

test.each([
  ['is answered without the sticker', { added: true }, 'stickerAdded'],
  ['was there already, from another device', { existed: true, item: item('c') }, 'stickerAlreadyAdded'],
])('an addition that %s makes the list load again', async (_, answer, text) => {
  answers(9, 'c', 'a', 'b');
  server.uploadFavorite.mockResolvedValue(answer);
  expect(await uploadFavoriteSticker(picture())).toEqual({ ok: true, text });
  // `noteAdded` starts the reload without waiting for it, so the old list may still be there when
  // the upload resolves.
  await vi.waitFor(() => expect(shown()).toEqual(['c', 'a', 'b']));
});

test('an upload whose answer is lost is asked about once more, under the same name', async () => {
  server.uploadFavorite.mockRejectedValueOnce(LOST).mockResolvedValueOnce({ added: true, item: item('new') });
  expect((await uploadFavoriteSticker(picture())).ok).toBe(true);
  const [first, second] = server.uploadFavorite.mock.calls;
  // The second argument is the `uploadID`.
  expect(first?.[1]).toBe(second?.[1]);
});

// Each file fails one half of the check in `madeSticker`: the first has 10 bytes but another type,
// the second an accepted type but 2,097,153 bytes, one above the limit.
test.each([
  ['of another type', picture('image/heic')],
  ['that is too large', picture('image/jpeg', 2 * 1024 * 1024 + 1)],
])('a photo %s is made smaller before it is sent', async (_, file) => {
  server.uploadFavorite.mockResolvedValue({ added: true, item: item('new') });
  const small = picture('image/jpeg');
  prepare.mockResolvedValueOnce({ file: small } as PreparedImage);
  expect((await uploadFavoriteSticker(file)).ok).toBe(true);
  expect(server.uploadFavorite.mock.calls[0]?.[0]).toBe(small);
});

test.each([
  ['unsupportedType', 'errCodeStickerFileTypeUnsupported 2 MB'],
  ['tooLarge', 'errCodeStickerFileTooLarge 2 MB'],
] as const)('what cannot become a sticker is refused before it is sent: %s', async (code, text) => {
  // The preparation is awaited before `upload` is called, so its rejection leaves the server
  // untouched.
  prepare.mockRejectedValueOnce(new MediaProcessError(code));
  expect(await uploadFavoriteSticker(picture('image/gif', 2 * 1024 * 1024 + 1))).toEqual({ ok: false, text });
  expect(server.uploadFavorite).not.toHaveBeenCalled();
});

test('a deletion counts as done when the list says so, whatever became of the answer', async () => {
  server.removeFavorites.mockRejectedValue(LOST);
  expect(await deleteFavorites(['a'])).toEqual({ ok: false, text: 'networkNotStable' });
  expect(shown()).toEqual(['a', 'b']);
  // The request still fails, but the reload that follows no longer finds a, which is enough to
  // call it deleted.
  answers(8, 'b');
  expect(await deleteFavorites(['a'])).toEqual({ ok: true, text: 'stickerDeleted' });
  expect(shown()).toEqual(['b']);
});

test('a list that has changed elsewhere is shown with the refusal', async () => {
  // This code makes `settleChange` load the list again; a is not at the front of what comes back,
  // so the refusal stands.
  server.moveToFront.mockRejectedValue({ errCode: 21409 });
  answers(9, 'b');
  expect(await moveFavoritesToFront(['a'])).toEqual({ ok: false, text: 'errCodeStickerReorderMismatch' });
  expect(shown()).toEqual(['b']);
});
