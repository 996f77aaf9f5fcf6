import type { ReactNode } from 'react';

export interface FullscreenRegistration {
  /** names of the colour tokens of the two system bars */
  bars: { top: string; bottom: string };
  backPriority?: number;
  /** false passes the back press on */
  onBack: () => boolean | undefined;
}

export interface FullscreenLayerProps extends FullscreenRegistration {
  children: ReactNode;
}

export function registerFullscreenLayer(_registration: FullscreenRegistration): () => void {
  return () => {};
}

export function FullscreenLayer({ children }: FullscreenLayerProps) {
  return <div>{children}</div>;
}
