/*
 * Draws a slider for a whole-number trait that can be moved by pointer or keyboard. The value
 * belongs to the parent; only the dragging flag is kept here. Both kinds of input end in `change`,
 * which compares the new step with the one shown before it calls onChange.
 */
import { type CSSProperties, type KeyboardEvent, type PointerEvent, useRef, useState } from 'react';
import { clamp } from '@/base/numbers';
import { sliderFraction, sliderKeyValue, snapSliderValue } from './sliderRules';
import './traitSlider.css';

interface TraitSliderProps {
  value: number;
  onChange: (value: number) => void;
  label: string;
  /** what the two ends mean */
  lowText: string;
  highText: string;
}

const RANGE = { min: 1, max: 5, step: 1 };

const isRtl = (element: Element) => getComputedStyle(element).direction === 'rtl';

/** A trait from 1 to 5. */
export function TraitSlider({ value, onChange, label, lowText, highText }: TraitSliderProps) {
  const rail = useRef<HTMLSpanElement>(null);
  const thumb = useRef<HTMLSpanElement>(null);
  const [isDragging, setIsDragging] = useState(false);
  // The snapped value is the one drawn, announced and compared, even if the parent passes
  // something between two steps.
  const shown = snapSliderValue(value, RANGE);

  // Pointer moves that stay within one step cause no call.
  const change = (next: number) => {
    if (next !== shown) onChange(next);
  };
  const follow = (event: PointerEvent) => {
    const element = rail.current;
    const { left = 0, width = 0 } = element?.getBoundingClientRect() ?? {};
    // Without a laid-out rail there is no position to work out, and a width of 0 would mean
    // dividing by zero.
    if (!element || width <= 0) return;
    const fromLeft = (event.clientX - left) / width;
    // With a rail from 100 to 300 and the pointer at 250, the fraction is 0.75 and the value 1 +
    // 0.75 * 4 = 4. Right to left it is 0.25, which gives 2.
    const fraction = clamp(isRtl(element) ? 1 - fromLeft : fromLeft, 0, 1);
    change(snapSliderValue(RANGE.min + fraction * (RANGE.max - RANGE.min), RANGE));
  };
  const press = (event: PointerEvent<HTMLDivElement>) => {
    // Keeps moves and the release coming to this element when the pointer leaves it; otherwise the
    // drag could miss its end.
    event.currentTarget.setPointerCapture(event.pointerId);
    setIsDragging(true);
    follow(event);
    thumb.current?.focus({ preventScroll: true });
  };
  const pressKey = (event: KeyboardEvent) => {
    const next = sliderKeyValue(event.key, shown, RANGE, isRtl(event.currentTarget));
    // A null leaves the key to the browser, so Tab, for one, can still move the focus.
    if (next === null) return;
    event.preventDefault();
    change(next);
  };
  const stop = () => setIsDragging(false);

  return (
    <div className="vq-trait" style={{ '--vq-prog': sliderFraction(shown, RANGE) } as CSSProperties}>
      <span>{label}</span>
      <div
        className="vq-trait__touch"
        onPointerDown={press}
        onPointerMove={isDragging ? follow : undefined}
        onPointerUp={stop}
        onPointerCancel={stop}
      >
        <span ref={rail} className="vq-trait__rail">
          <span
            ref={thumb}
            className="vq-trait__thumb"
            role="slider"
            tabIndex={0}
            aria-label={label}
            aria-orientation="horizontal"
            aria-valuemin={RANGE.min}
            aria-valuemax={RANGE.max}
            aria-valuenow={shown}
            onKeyDown={pressKey}
          />
        </span>
      </div>
      <span className="vq-trait__ends">
        <span>{lowText}</span>
        <span>{highText}</span>
      </span>
    </div>
  );
}
