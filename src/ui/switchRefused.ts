/**
 * "optimistic" flips at the tap and flips back on failure;
 * "confirmed" stays until the write has settled and the value changes.
 */
export type SwitchWriteMode = 'optimistic' | 'confirmed';

/** Thrown by a switch's write when the switch stays as it was and no failure is to be shown. */
export class SwitchRefused extends Error {
  override name = 'SwitchRefused';
  constructor(message = 'switch refused') {
    super(message);
  }
}
