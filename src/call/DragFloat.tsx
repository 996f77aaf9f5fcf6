import { type PointerEvent, type ReactNode, useRef, useState } from 'react';
import { onPressKey } from '@/ui/pressKeys';
import { clamp01, type WindowOffset } from './callState';

/** A shorter way is a tap. */
const TAP_SLOP_PX = 8;

type Snap = 'corners' | 'edges';

const nearer = (value: number) => (value < 0.5 ? 0 : 1);

/** Where a window comes to rest: at a side, or in a corner. */
const snapPoint = ({ x, y }: WindowOffset, snap: Snap): WindowOffset => ({
  x: nearer(x),
  y: snap === 'corners' ? nearer(y) : clamp01(y),
});

/** Moves by pixels within the free area; an axis without room stays. */
const movePoint = ({ x, y }: WindowOffset, dx: number, dy: number, width: number, height: number) => ({
  x: clamp01(width > 0 ? x + dx / width : x),
  y: clamp01(height > 0 ? y + dy / height : y),
});

interface DragFloatProps {
  /** fractions of the free area of the surrounding box */
  offset: WindowOffset;
  snap: Snap;
  className: string;
  label: string;
  vqRole?: string;
  onMove(offset: WindowOffset): void;
  onTap(): void;
  children: ReactNode;
}

interface Drag {
  pointerID: number;
  startX: number;
  startY: number;
  from: WindowOffset;
  freeWidth: number;
  freeHeight: number;
}

/** A small window that follows the finger and then glides to where it rests. */
export function DragFloat({ offset, snap, className, label, vqRole, onMove, onTap, children }: DragFloatProps) {
  const drag = useRef<Drag | null>(null);
  /** under the finger */
  const [held, setHeld] = useState<WindowOffset | null>(null);
  const rest = snapPoint(offset, snap);
  const { x, y } = held ?? rest;

  const begin = (event: PointerEvent<HTMLElement>) => {
    const box = event.currentTarget;
    const { clientWidth = 0, clientHeight = 0 } = box.offsetParent ?? {};
    box.setPointerCapture(event.pointerId);
    drag.current = {
      pointerID: event.pointerId,
      startX: event.clientX,
      startY: event.clientY,
      from: rest,
      freeWidth: clientWidth - box.offsetWidth,
      freeHeight: clientHeight - box.offsetHeight,
    };
  };

  const move = (event: PointerEvent) => {
    const current = drag.current;
    if (current?.pointerID !== event.pointerId) return;
    const dx = event.clientX - current.startX;
    const dy = event.clientY - current.startY;
    if (!held && Math.hypot(dx, dy) < TAP_SLOP_PX) return;
    setHeld(movePoint(current.from, dx, dy, current.freeWidth, current.freeHeight));
  };

  const finish = (event: PointerEvent, isTap: boolean) => {
    if (drag.current?.pointerID !== event.pointerId) return;
    drag.current = null;
    if (held) {
      onMove(snapPoint(held, snap));
      setHeld(null);
    } else if (isTap) {
      onTap();
    }
  };

  return (
    // biome-ignore lint/a11y/useSemanticElements: a button would not let go of the pointer while it is dragged
    <div
      role="button"
      tabIndex={0}
      className={className}
      aria-label={label}
      data-vq-role={vqRole}
      data-held={held !== null}
      style={{ left: `${x * 100}%`, top: `${y * 100}%`, translate: `${x * -100}% ${y * -100}%` }}
      onPointerDown={begin}
      onPointerMove={move}
      onPointerUp={(event) => finish(event, true)}
      onPointerCancel={(event) => finish(event, false)}
      onKeyDown={onPressKey(onTap)}
    >
      {children}
    </div>
  );
}
