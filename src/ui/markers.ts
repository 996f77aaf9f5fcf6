/** Hooks for tests and automation that every component of the kit takes. */
export interface Markers {
  vqId?: string;
  testId?: string;
}

export const markersOf = ({ vqId, testId }: Markers) => ({ 'data-vq': vqId, 'data-testid': testId });
