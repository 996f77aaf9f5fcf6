import { clamp } from '@/base/numbers';
import type { Size } from './drawScaled';
import type { CropSquare } from './image';

/** How the picture lies under the square stage: its size as a share of its pixels, and its upper left corner. */
export interface CropView {
  scale: number;
  x: number;
  y: number;
}

const MAX_ZOOM = 4;

/** The smallest scale at which the picture covers the stage. */
const fitScale = ({ width, height }: Size, side: number) => side / Math.min(width, height);

const limitScale = (picture: Size, side: number, scale: number) => {
  const fit = fitScale(picture, side);
  return clamp(scale, fit, MAX_ZOOM * fit);
};

/** The picture always covers the whole stage. */
function covering(picture: Size, side: number, { scale, x, y }: CropView): CropView {
  const limited = limitScale(picture, side, scale);
  return {
    scale: limited,
    x: clamp(x, side - picture.width * limited, 0),
    y: clamp(y, side - picture.height * limited, 0),
  };
}

export function centredView(picture: Size, side: number): CropView {
  const scale = fitScale(picture, side);
  return { scale, x: (side - picture.width * scale) / 2, y: (side - picture.height * scale) / 2 };
}

export const panView = (picture: Size, side: number, view: CropView, dx: number, dy: number): CropView =>
  covering(picture, side, { ...view, x: view.x + dx, y: view.y + dy });

/** The point of the stage keeps its part of the picture. */
export function zoomView(picture: Size, side: number, view: CropView, factor: number, px: number, py: number) {
  const scale = limitScale(picture, side, view.scale * factor);
  const ratio = scale / view.scale;
  return covering(picture, side, { scale, x: px - (px - view.x) * ratio, y: py - (py - view.y) * ratio });
}

/** The stage has changed its size, and shows the same part. */
export function resizeView(picture: Size, side: number, view: CropView, oldSide: number): CropView {
  const ratio = side / oldSide;
  return covering(picture, side, { scale: view.scale * ratio, x: view.x * ratio, y: view.y * ratio });
}

/** From 0 to 100. */
export const zoomPercent = (picture: Size, side: number, { scale }: CropView): number =>
  Math.round((100 * (scale / fitScale(picture, side) - 1)) / (MAX_ZOOM - 1));

/** What the stage shows, in pixels of the picture. */
export function shownSquare({ width, height }: Size, stageSide: number, { scale, x, y }: CropView): CropSquare {
  const side = Math.min(width, height, Math.round(stageSide / scale));
  return {
    left: clamp(Math.round(-x / scale), 0, width - side),
    top: clamp(Math.round(-y / scale), 0, height - side),
    side,
  };
}
