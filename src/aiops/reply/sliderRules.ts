import { clamp } from '@/base/numbers';

interface SliderRange {
  min: number;
  max: number;
  step: number;
}

/** The nearest value that the slider can have. */
export function snapSliderValue(value: number, range: SliderRange): number {
  const { min, max } = range;
  if (!Number.isFinite(value)) return min;
  const step = range.step > 0 ? range.step : 1;
  const decimals = String(step).split('.')[1]?.length ?? 0;
  const snapped = min + Math.round((value - min) / step) * step;
  return clamp(Number(snapped.toFixed(decimals)), min, max);
}

/** Where the thumb stands, from 0 to 1. */
export const sliderFraction = (value: number, { min, max }: SliderRange): number =>
  max > min ? clamp((value - min) / (max - min), 0, 1) : 0;

/** The value after a key; null for keys that the slider does not know. */
export function sliderKeyValue(key: string, value: number, range: SliderRange, isRtl: boolean): number | null {
  const { min, max, step } = range;
  const big = Math.max(step, (max - min) / 10);
  const forward = isRtl ? -step : step;
  const changes: Record<string, number> = {
    ArrowRight: value + forward,
    ArrowLeft: value - forward,
    ArrowUp: value + step,
    ArrowDown: value - step,
    PageUp: value + big,
    PageDown: value - big,
    Home: min,
    End: max,
  };
  const next = changes[key];
  return next === undefined ? null : snapSliderValue(next, range);
}
