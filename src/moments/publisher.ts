import { isUnanswered, NETWORK_TEXT_KEY, readErrCode } from '@/api/errorText';
import { isMomentNotFound, type MomentPublishRequest, publishMomentRequest } from '@/api/momentsApi';
import { withRetry } from '@/api/withRetry';
import { newOperationID } from '@/base/ids';
import { clamp } from '@/base/numbers';
import { raceWithDefault } from '@/base/timers';
import { selfUserID } from '@/store/useUserStore';
import { momentsStore } from './momentsStore';
import { NEW_POST, sendOnce } from './unsentText';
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
  /** Under each of these it was sent, in whatever wording, and not refused: it may be out. */
  const requestIDs = new Set<string>();

  const withdrawAllBut = (requestID?: string) => {
    for (const earlier of requestIDs) {
      if (earlier === requestID) continue;
      requestIDs.delete(earlier);
      withdraw(earlier);
    }
  };

  async function submit(draft: MomentDraft, onProgress: (progress: PublishProgress) => void): Promise<void> {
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
    const content = draft.text.trim();
    const request = { content, images, ...video, ...(aiComment !== undefined && { aiComment }) };
    const sendAs = async (requestID: string) => {
      const send = () => {
        requestIDs.add(requestID);
        return publish({ ...request, requestID }, writing.signal);
      };
      try {
        await withRetry(async () => asAuthor(send), { isRetryable: isUnanswered, sleep });
      } catch (error) {
        if (!isUnanswered(error)) requestIDs.delete(requestID);
        throw error;
      }
      // the new post takes their place, and needed their pictures until now
      withdrawAllBut(requestID);
    };
    await sendOnce(NEW_POST, JSON.stringify(request), sendAs, isMomentNotFound);
  }

  return {
    submit,
    /** Nothing of it goes out any more, and what may be out is taken back. */
    discard() {
      writing.abort();
      withdrawAllBut();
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
