/*
 * Checks how a list of posts is boiled down to the preview on a profile.
 */
import { expect, test } from 'vitest';
import type { Moment } from '@/api/momentsApi';
import { previewOf } from './useMomentPreview';

const moment = (said: Partial<Moment>): Moment => ({
  id: 'm',
  author: { userID: 'ben', nickname: 'Ben', faceURL: '' },
  content: '',
  images: [],
  createdAt: 1,
  likeCount: 0,
  liked: false,
  commentCount: 0,
  pinned: false,
  interactionsDisabled: false,
  ...said,
});
const video = (coverURL: string) => ({ url: '/object/v.mp4', coverURL, durationSec: 6 });

// Each row holds the posts and the whole preview expected of them. In the second, one cover and
// three images make four addresses, and the cut at three drops '/c'. In the last, the blank cover
// is filtered out while hasPosts stays true, as it counts posts and not pictures.
test.each<[string, Moment[], ReturnType<typeof previewOf>]>([
  ['nobody posted', [], { hasPosts: false, pictures: [], text: '' }],
  [
    'a video and pictures',
    [moment({ video: video('/cover') }), moment({ images: [{ url: '/a' }, { url: '/b' }, { url: '/c' }] })],
    { hasPosts: true, pictures: ['/cover', '/a', '/b'], text: '' },
  ],
  ['words', [moment({ content: 'Snow! ' })], { hasPosts: true, pictures: [], text: 'Snow!' }],
  ['a video that has lost its cover', [moment({ video: video('') })], { hasPosts: true, pictures: [], text: '' }],
])('a profile shows of the latest posts: %s', (_, moments, expected) => {
  expect(previewOf(moments)).toEqual(expected);
});
