import { useLayoutEffect, useRef } from 'react';
import { fitToEdge, type Size } from './drawScaled';

/** Moves in the smallest place too. */
const MOVING_PIXELS_MIN = 512 * 512;
/** No still picture comes so much larger than it shows, on any screen: the storage has scaled it. */
const LARGER_THAN_SHOWN = 5;

/**
 * Whether a picture is shown without its movement, for which it is drawn in its full size again and again. By its place
 * on the screen: a screen full of them must leave a phone time for other things.
 */
export const isTooLargeToMove = ({ width, height }: Size, shownSide: number): boolean =>
  width * height > Math.max(MOVING_PIXELS_MIN, (LARGER_THAN_SHOWN * shownSide) ** 2);

interface StillPictureProps {
  /** has been loaded */
  picture: HTMLImageElement;
  /** of the copy, in device pixels */
  maxEdge: number;
}

/** One moment of a picture that moves. */
export function StillPicture({ picture, maxEdge }: StillPictureProps) {
  const canvas = useRef<HTMLCanvasElement>(null);
  const { width, height } = fitToEdge({ width: picture.naturalWidth, height: picture.naturalHeight }, maxEdge);
  useLayoutEffect(() => {
    const context = canvas.current?.getContext('2d');
    if (!context) return;
    context.imageSmoothingQuality = 'high';
    context.drawImage(picture, 0, 0, width, height);
  }, [picture, width, height]);
  return <canvas ref={canvas} width={width} height={height} data-shown="true" />;
}
