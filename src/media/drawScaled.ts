import { MediaProcessError } from './mediaErrors';

export interface Size {
  width: number;
  height: number;
}

export interface Rect extends Size {
  left: number;
  top: number;
}

const HALVING_MARGIN = 1.01;

const atLeastOne = (value: number) => Math.max(1, Math.round(value));

/** Both sides in proportion, never enlarged, never below 1. */
export function fitToEdge({ width, height }: Size, maxEdge = Number.POSITIVE_INFINITY): Size {
  const scale = Math.min(1, maxEdge / Math.max(width, height));
  return { width: atLeastOne(width * scale), height: atLeastOne(height * scale) };
}

const LONG_SHAPE = 3;

/** A screenshot of a whole page, or a panorama: fitted into a square it would be too narrow to read. */
export const isLongShape = ({ width, height }: Size) => Math.max(width, height) > LONG_SHAPE * Math.min(width, height);

/** What a picture is drawn on; in a worker there is no page to take it from. */
export type Surface = HTMLCanvasElement | OffscreenCanvas;

function createCanvas({ width, height }: Size): Surface {
  if (typeof document === 'undefined') return new OffscreenCanvas(width, height);
  return Object.assign(document.createElement('canvas'), { width, height });
}

export function createSurface(size: Size, settings?: CanvasRenderingContext2DSettings) {
  const canvas = createCanvas(size);
  const context = canvas.getContext('2d', settings);
  if (!context) throw new MediaProcessError('encodeFailed', '2d context');
  context.imageSmoothingEnabled = true;
  context.imageSmoothingQuality = 'high';
  return { canvas, context };
}

/** Some web views keep the memory of a canvas until its size is gone. */
export function freeSurface(canvas: Surface): void {
  canvas.width = 0;
  canvas.height = 0;
}

/** Large reductions go by halves, which keeps them sharp; transparent parts become white. */
export function drawScaled(picture: CanvasImageSource, part: Rect, target: Size): Surface {
  let source = picture;
  let { left, top, width, height } = part;
  let step: Surface | undefined;
  const moveTo = (next: Surface) => {
    if (step) freeSurface(step);
    step = next;
    source = next;
  };
  while (width / 2 >= target.width * HALVING_MARGIN && height / 2 >= target.height * HALVING_MARGIN) {
    const half = {
      width: Math.max(target.width, Math.round(width / 2)),
      height: Math.max(target.height, Math.round(height / 2)),
    };
    const { canvas, context } = createSurface(half);
    context.drawImage(source, left, top, width, height, 0, 0, half.width, half.height);
    moveTo(canvas);
    left = 0;
    top = 0;
    width = half.width;
    height = half.height;
  }
  const { canvas, context } = createSurface(target);
  context.fillStyle = '#fff';
  context.fillRect(0, 0, target.width, target.height);
  context.drawImage(source, left, top, width, height, 0, 0, target.width, target.height);
  if (step) freeSurface(step);
  return canvas;
}

export const encodeSurface = (canvas: Surface, type: string, quality: number): Promise<Blob | undefined> =>
  'convertToBlob' in canvas
    ? canvas.convertToBlob({ type, quality })
    : new Promise((resolve) => canvas.toBlob((blob) => resolve(blob ?? undefined), type, quality));
