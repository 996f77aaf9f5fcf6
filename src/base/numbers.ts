/** The number itself, or the nearest one from `low` to `high`. */
export const clamp = (value: number, low: number, high: number): number => Math.min(Math.max(value, low), high);
