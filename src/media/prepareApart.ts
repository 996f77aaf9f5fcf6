import { type ImageLimits, type PreparedImage, prepareImage } from './image';

/** without a picture: it did not work out there */
export interface PictureAnswer {
  prepared?: PreparedImage;
}

function askWorker(file: File, limits: ImageLimits): Promise<PreparedImage | undefined> {
  return new Promise((resolve) => {
    const worker = new Worker(new URL('./pictureWorker.ts', import.meta.url), { type: 'module' });
    const settle = (prepared?: PreparedImage) => {
      // its memory goes with it: a photo takes 50 MB
      worker.terminate();
      resolve(prepared);
    };
    worker.addEventListener('message', ({ data }: MessageEvent<PictureAnswer>) => settle(data.prepared));
    worker.addEventListener('error', () => settle());
    worker.postMessage({ file, limits });
  });
}

/** Like `prepareImage`, beside the page, which goes on answering; in the page where that fails. */
export async function prepareImageApart(file: File, limits: ImageLimits): Promise<PreparedImage | undefined> {
  const prepared =
    typeof OffscreenCanvas === 'undefined' ? undefined : await askWorker(file, limits).catch(() => undefined);
  return prepared ?? prepareImage(file, limits);
}
