import { isUnanswered, NETWORK_TEXT_KEY, readErrCode } from '@/api/errorText';
import { type MomentPublishRequest, publishMomentRequest } from '@/api/momentsApi';
import { withRetry } from '@/api/withRetry';
import { newOperationID } from '@/base/ids';
import { clamp } from '@/base/numbers';
import { raceWithDefault } from '@/base/timers';
import { selfUserID } from '@/store/useUserStore';
import { momentsStore } from './momentsStore';
import { uploadMomentMedia } from './uploadMomentMedia';
import { withdrawPost } from './withdrawnPosts';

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
  publish(request: MomentPublishRequest, signal: AbortSignal): Promise<unknown>;
  /** for a post of which nobody knows whether it is out */
  withdraw(requestID: string): void;
  newID(): string;
  selfUserID(): string;
  sleep?: (ms: number) => Promise<void>;
}

/** Publishes what is written on one page. */
export function createMomentsPublisher({ upload, publish, withdraw, newID, selfUserID, sleep }: PublisherDeps) {
  const writing = new AbortController();
  /** `mayBeOut`: it was sent, and not refused */
  let current: { content: string; requestID: string; mayBeOut: boolean } | undefined;

  /** Earlier wordings that may be out. Their pictures would go with them: they stay until the new post is there. */
  let replaced: string[] = [];

  const replaceCurrent = () => {
    if (current?.mayBeOut) replaced.push(current.requestID);
    current = undefined;
  };
  const withdrawReplaced = () => {
    for (const requestID of replaced) withdraw(requestID);
    replaced = [];
  };

  /** The same post sent again keeps its ID, so that it is not there twice; another one takes its place. */
  function publicationOf({ text, images, video, aiComment }: MomentDraft) {
    const idsOfVideo = video && [video.file.localID, video.cover.localID];
    const content = JSON.stringify([text.trim(), images.map(({ localID }) => localID), idsOfVideo, aiComment]);
    if (current?.content !== content) replaceCurrent();
    current ??= { content, requestID: newID(), mayBeOut: false };
    return current;
  }

  async function submit(draft: MomentDraft, onProgress: (progress: PublishProgress) => void): Promise<void> {
    const publication = publicationOf(draft);
    const author = selfUserID();
    /** What one person wrote never goes out in another's name, nor once it is discarded. */
    const asAuthor = <T>(work: () => Promise<T>) => {
      writing.signal.throwIfAborted();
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
      requestID: publication.requestID,
    };
    const send = () => {
      publication.mayBeOut = true;
      return publish(request, writing.signal);
    };
    try {
      await withRetry(async () => asAuthor(send), { isRetryable: isUnanswered, sleep });
    } catch (error) {
      if (!isUnanswered(error)) publication.mayBeOut = false;
      throw error;
    }
    withdrawReplaced();
  }

  return {
    submit,
    /** Nothing of it goes out any more, and what may be out is taken back. */
    discard() {
      writing.abort();
      replaceCurrent();
      withdrawReplaced();
    },
  };
}

export function createPublication() {
  const { submit, discard } = createMomentsPublisher({
    upload: uploadMomentMedia,
    publish: publishMomentRequest,
    withdraw: withdrawPost,
    newID: newOperationID,
    selfUserID,
  });
  return {
    discard,
    /** Fails when the post is not out, or when nobody knows. */
    async publish(draft: MomentDraft, onProgress: (progress: PublishProgress) => void): Promise<void> {
      await submit(draft, onProgress);
      await raceWithDefault(momentsStore.showOwnPost(), FEED_WAIT_MS, undefined);
    },
  };
}

const ERROR_KEYS: Readonly<Record<number, string>> = {
  20300: 'errCodeMomentTooFrequent',
  20301: 'errCodeMomentDailyLimit',
  20306: 'errCodeMomentPostingBanned',
};

/** Without an answer nobody can say that it failed. */
export const publishErrorKey = (error: unknown): string =>
  isUnanswered(error) ? NETWORK_TEXT_KEY : (ERROR_KEYS[readErrCode(error) ?? 0] ?? 'uirComposeError');
