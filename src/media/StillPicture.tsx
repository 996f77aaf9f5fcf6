import { useEffect, useLayoutEffect, useRef, useState } from 'react';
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
  /** the longer side in which it shows */
  shownSide: number;
}

/** One moment of a picture that moves, until its place has grown large enough for the movement. */
export function StillPicture({ picture, shownSide }: StillPictureProps) {
  const canvas = useRef<HTMLCanvasElement>(null);
  const [side, setSide] = useState(shownSide);
  const whole = { width: picture.naturalWidth, height: picture.naturalHeight };
  const { width, height } = fitToEdge(whole, side * (window.devicePixelRatio || 1));
  useLayoutEffect(() => {
    const context = canvas.current?.getContext('2d');
    if (!context) return;
    context.imageSmoothingQuality = 'high';
    context.drawImage(picture, 0, 0, width, height);
  }, [picture, width, height]);
  useEffect(() => {
    const view = canvas.current;
    if (!view) return;
    // As more pictures of an album arrive, each of them gets another place.
    const resizing = new ResizeObserver(() => setSide((now) => Math.max(now, view.clientWidth, view.clientHeight)));
    resizing.observe(view);
    return () => resizing.disconnect();
  }, []);
  if (!isTooLargeToMove(whole, side)) {
    return <img src={picture.src} alt="" data-shown="true" draggable={false} decoding="sync" />;
  }
  return <canvas ref={canvas} width={width} height={height} data-shown="true" />;
}
