import { isUnanswered, readErrCode } from '@/api/errorText';
import { type MomentPublishRequest, publishMomentRequest } from '@/api/momentsApi';
import { withRetry } from '@/api/withRetry';
import { newOperationID } from '@/base/ids';
import { clamp } from '@/base/numbers';
import { raceWithDefault } from '@/base/timers';
import { selfUserID } from '@/store/useUserStore';
import { momentsStore } from './momentsStore';
import { uploadMomentMedia } from './uploadMomentMedia';

/** The post is out: nobody waits longer than this for the feed to show it. */
const FEED_WAIT_MS = 3000;

/** A picked file. The publisher notes here what it has uploaded, and does not upload it again. */
export interface DraftMedia {
  readonly localID: string;
  readonly file: File;
  /** path on the server */
  url?: string;
  uploadKey?: string;
}

interface MomentDraft {
  text: string;
  images: readonly DraftMedia[];
  video?: { file: DraftMedia; cover: DraftMedia; durationSec: number };
  /** operators only: their AI accounts comment on it */
  aiComment?: boolean;
}

export type PublishProgress = { kind: 'images'; done: number; total: number } | { kind: 'video'; fraction: number };

interface PublisherDeps {
  upload(file: File, onProgress: (fraction: number) => void, uploadKey: string): Promise<string>;
  publish(request: MomentPublishRequest): Promise<unknown>;
  newID(): string;
  selfUserID(): string;
  sleep?: (ms: number) => Promise<void>;
}

export function createMomentsPublisher({ upload, publish, newID, selfUserID, sleep }: PublisherDeps) {
  let current: { content: string; requestID: string } | undefined;

  /** The same post sent again keeps its ID, so that it is not there twice. */
  function requestIDFor({ text, images, video, aiComment }: MomentDraft): string {
    const idsOfVideo = video && [video.file.localID, video.cover.localID];
    const content = JSON.stringify([text.trim(), images.map(({ localID }) => localID), idsOfVideo, aiComment]);
    if (current?.content !== content) current = { content, requestID: newID() };
    return current.requestID;
  }

  async function submit(draft: MomentDraft, onProgress: (progress: PublishProgress) => void): Promise<void> {
    const requestID = requestIDFor(draft);
    const author = selfUserID();
    /** What one person wrote never goes out in another's name. */
    const asAuthor = <T>(work: () => Promise<T>) => {
      if (selfUserID() !== author) throw new Error('moment publish: somebody else has signed in');
      return work();
    };

    const uploadOnce = async (media: DraftMedia, report: (fraction: number) => void = () => {}) => {
      media.uploadKey ??= newID();
      const { file, uploadKey } = media;
      media.url ??= await withRetry(async () => asAuthor(() => upload(file, report, uploadKey)), { sleep });
      return media.url;
    };

    const uploadVideo = async ({ file, cover, durationSec }: NonNullable<MomentDraft['video']>) => {
      const total = cover.file.size + file.file.size || 1;
      let shown = 0;
      const report = (bytes: number) => {
        shown = clamp(bytes / total, shown, 1);
        onProgress({ kind: 'video', fraction: shown });
      };
      report((cover.url ? cover.file.size : 0) + (file.url ? file.file.size : 0));
      const videoCoverURL = await uploadOnce(cover, (fraction) => report(fraction * cover.file.size));
      const video = await uploadOnce(file, (fraction) => report(cover.file.size + fraction * file.file.size));
      report(total);
      return { video, videoCoverURL, durationSec };
    };

    const uploadImages = async (images: readonly DraftMedia[]) => {
      const report = () =>
        onProgress({ kind: 'images', done: images.filter(({ url }) => url).length, total: images.length });
      if (images.length > 0) report();
      const urls: string[] = [];
      for (const image of images) {
        const isNew = !image.url;
        urls.push(await uploadOnce(image));
        if (isNew) report();
      }
      return urls;
    };

    const video = draft.video && (await uploadVideo(draft.video));
    const images = await uploadImages(draft.images);
    const { aiComment } = draft;
    const request = {
      content: draft.text.trim(),
      images,
      ...video,
      ...(aiComment !== undefined && { aiComment }),
      requestID,
    };
    await withRetry(async () => asAuthor(() => publish(request)), { isRetryable: isUnanswered, sleep });
    current = undefined;
  }

  return { submit, requestIDFor };
}

const publisher = createMomentsPublisher({
  upload: uploadMomentMedia,
  publish: publishMomentRequest,
  newID: newOperationID,
  selfUserID,
});

/** Fails only when the post is not out. */
export async function publishMoment(
  draft: MomentDraft,
  onProgress: (progress: PublishProgress) => void,
): Promise<void> {
  await publisher.submit(draft, onProgress);
  await raceWithDefault(momentsStore.showOwnPost(), FEED_WAIT_MS, undefined);
}

const ERROR_KEYS: Readonly<Record<number, string>> = {
  20300: 'errCodeMomentTooFrequent',
  20301: 'errCodeMomentDailyLimit',
  20306: 'errCodeMomentPostingBanned',
};

export const publishErrorKey = (error: unknown): string => ERROR_KEYS[readErrCode(error) ?? 0] ?? 'uirComposeError';
