import { type ReactNode, useEffect } from 'react';
import { useLatest } from '@/base/useLatest';
import { BACK_PRIORITY, type BackHandler, registerBackHandler } from '@/mobile/shell/frame/backHandlers';
import { type BarColorSpec, pushBarColors } from '@/mobile/shell/frame/barColors';
import './fullscreenLayer.css';

interface FullscreenRegistration {
  /** names of the colour tokens of the two system bars */
  bars: BarColorSpec;
  backPriority?: number;
  /** false passes the back press on */
  onBack: BackHandler;
}

interface FullscreenLayerProps extends FullscreenRegistration {
  children: ReactNode;
}

/** Takes over the system bars and the back button; the result gives both back. */
export function registerFullscreenLayer({
  bars,
  backPriority = BACK_PRIORITY.overlay,
  onBack,
}: FullscreenRegistration): () => void {
  const restoreBars = pushBarColors(bars);
  const stopBack = registerBackHandler(backPriority, onBack);
  return () => {
    restoreBars();
    stopBack();
  };
}

export function FullscreenLayer({ bars: { top, bottom }, backPriority, onBack, children }: FullscreenLayerProps) {
  const latestOnBack = useLatest(onBack);
  useEffect(
    () => registerFullscreenLayer({ bars: { top, bottom }, backPriority, onBack: () => latestOnBack.current() }),
    [top, bottom, backPriority],
  );
  return <div className="vq-fslayer">{children}</div>;
}
