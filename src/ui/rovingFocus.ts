const KEY_STEPS: Record<string, number> = { ArrowDown: 1, ArrowUp: -1, ArrowRight: 1, ArrowLeft: -1 };

/** +1 or -1 for an arrow key, 0 for any other; left and right follow the direction of the text. */
export function arrowKeyStep(key: string, isRightToLeft: boolean): number {
  const step = KEY_STEPS[key] ?? 0;
  return isRightToLeft && (key === 'ArrowRight' || key === 'ArrowLeft') ? -step : step;
}

/** Where an arrow key, Home or End leads from the place `start` of a row of tabs or tiles; -1 for any other key. */
export function indexForKey(key: string, start: number, length: number): number {
  if (key === 'Home') return 0;
  if (key === 'End') return length - 1;
  const step = arrowKeyStep(key, false);
  return step ? (start + step + length) % length : -1;
}

/** The next index whose flag is true, around the end of the list; -1 when there is none. */
export function nextEnabledIndex(enabled: readonly boolean[], start: number, step: number): number {
  const { length } = enabled;
  for (let i = 1; i <= length; i++) {
    const index = (((start + i * step) % length) + length) % length;
    if (enabled[index]) return index;
  }
  return -1;
}
