import { type ImageLimits, prepareImage } from './image';
import type { PictureAnswer } from './prepareApart';

const answer = (message: PictureAnswer) => self.postMessage(message);

self.addEventListener('message', ({ data }: MessageEvent<{ file: File; limits: ImageLimits }>) => {
  prepareImage(data.file, data.limits).then(
    (prepared) => answer({ prepared }),
    () => answer({}),
  );
});
