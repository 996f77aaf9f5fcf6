import { type KeyboardEvent, type PointerEvent, useEffect, useMemo, useRef, useState } from 'react';
import { readCssPx } from '@/base/cssValues';
import { type CropView, centredView, panView, resizeView, zoomView } from './cropView';
import type { Size } from './drawScaled';

const ZOOM_STEP = 1.15;

interface Point {
  x: number;
  y: number;
}

const distance = (a: Point, b: Point) => Math.hypot(a.x - b.x, a.y - b.y);

/** Moves a picture under a square stage: by one finger or two, the wheel, and the keys. */
export function useCropStage(picture: Size, { onEnter }: { onEnter: () => void }) {
  const stage = useRef<HTMLDivElement>(null);
  const fingers = useRef(new Map<number, Point>());
  /** nothing before the first layout */
  const [placed, setPlaced] = useState<{ side: number; view: CropView }>();

  const { pan, zoom, resize } = useMemo(
    () => ({
      pan: (dx: number, dy: number) =>
        setPlaced((now) => now && { ...now, view: panView(picture, now.side, now.view, dx, dy) }),
      /** around the point, else around the middle */
      zoom: (factor: number, point?: Point) =>
        setPlaced((now) => {
          if (!now) return now;
          const { x, y } = point ?? { x: now.side / 2, y: now.side / 2 };
          return { ...now, view: zoomView(picture, now.side, now.view, factor, x, y) };
        }),
      resize: (side: number) =>
        setPlaced((now) => ({
          side,
          view: now ? resizeView(picture, side, now.view, now.side) : centredView(picture, side),
        })),
    }),
    [picture],
  );

  const pointOf = ({ clientX, clientY }: { clientX: number; clientY: number }): Point => {
    const { left = 0, top = 0 } = stage.current?.getBoundingClientRect() ?? {};
    return { x: clientX - left, y: clientY - top };
  };

  useEffect(() => {
    const element = stage.current;
    if (!element) return;
    const observer = new ResizeObserver(() => element.clientWidth > 0 && resize(element.clientWidth));
    observer.observe(element);
    const scroll = (event: WheelEvent) => {
      event.preventDefault();
      const { left, top } = element.getBoundingClientRect();
      const point = { x: event.clientX - left, y: event.clientY - top };
      zoom(event.deltaY < 0 ? ZOOM_STEP : 1 / ZOOM_STEP, point);
    };
    // React would listen passively, and the sheet scroll along.
    element.addEventListener('wheel', scroll, { passive: false });
    return () => {
      observer.disconnect();
      element.removeEventListener('wheel', scroll);
    };
  }, [resize, zoom]);

  const follow = (event: PointerEvent) => {
    const last = fingers.current.get(event.pointerId);
    if (!last) return;
    const point = pointOf(event);
    fingers.current.set(event.pointerId, point);
    const other = [...fingers.current].find(([id]) => id !== event.pointerId)?.[1];
    if (!other) pan(point.x - last.x, point.y - last.y);
    else if (distance(last, other) > 0) {
      const middle = { x: (point.x + other.x) / 2, y: (point.y + other.y) / 2 };
      zoom(distance(point, other) / distance(last, other), middle);
    }
  };
  const lift = ({ pointerId }: PointerEvent) => void fingers.current.delete(pointerId);

  const pressKey = (event: KeyboardEvent) => {
    const step = readCssPx('--vrel-space-md') ?? 12;
    const moves: Record<string, () => void> = {
      ArrowLeft: () => pan(step, 0),
      ArrowRight: () => pan(-step, 0),
      ArrowUp: () => pan(0, step),
      ArrowDown: () => pan(0, -step),
      '+': () => zoom(ZOOM_STEP),
      '=': () => zoom(ZOOM_STEP),
      '-': () => zoom(1 / ZOOM_STEP),
      _: () => zoom(1 / ZOOM_STEP),
      Enter: onEnter,
    };
    const move = Object.hasOwn(moves, event.key) && moves[event.key];
    if (!move) return;
    event.preventDefault();
    move();
  };

  return {
    placed,
    /** for the element of the stage */
    stage: {
      ref: stage,
      onPointerDown: (event: PointerEvent<HTMLElement>) => {
        event.currentTarget.setPointerCapture(event.pointerId);
        fingers.current.set(event.pointerId, pointOf(event));
      },
      onPointerMove: follow,
      onPointerUp: lift,
      onPointerCancel: lift,
      onKeyDown: pressKey,
    },
  };
}
