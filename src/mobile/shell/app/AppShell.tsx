import { type ReactNode, useEffect } from 'react';
import { shellRuntime } from '@/base/runtime';
import { readLocal } from '@/base/storage';
import { handleBack, installBackButton } from '@/mobile/shell/frame/backHandlers';
import { startBarColors } from '@/mobile/shell/frame/barColors';
import { navDepths, pushPage, startNavigation, useNavStore } from '@/mobile/shell/frame/useNavStore';
import { startViewportTracking } from '@/mobile/shell/frame/viewport';
import { OverlayHost } from '@/ui/OverlayHost';
import { ignoreSecondTaps } from '@/ui/secondTaps';

/** Without a touch listener on the page, iOS shows no pressed state on anything. */
const allowPressedStates = () => {};
const preventPinch = (event: Event) => event.preventDefault();
/** The browser would open a dropped file in place of the app. */
const keepAppOpen = (event: DragEvent) => {
  if (event.dataTransfer?.types.includes('Files')) event.preventDefault();
};

/** Lets the shells' own tests look into the navigation. */
function installProbe(): void {
  if (readLocal('VREL_SHELL_PROBE') !== '1') return;
  Object.assign(globalThis, { __vqShell: { handleBack, navDepths, push: pushPage, nav: useNavStore.getState } });
}

/** What stands around every screen: the phone's bars, its keyboard, its back button, and the layers above. */
export function AppShell({ children }: { children: ReactNode }) {
  useEffect(() => {
    const stops = [startBarColors(), startViewportTracking(), startNavigation(), ignoreSecondTaps()];
    installBackButton();
    document.addEventListener('touchstart', allowPressedStates, { passive: true });
    document.addEventListener('dragover', keepAppOpen);
    document.addEventListener('drop', keepAppOpen);
    if (shellRuntime === 'ios-browser') document.addEventListener('gesturestart', preventPinch);
    document.documentElement.dataset.runtime = shellRuntime;
    installProbe();
    return () => {
      for (const stop of stops) stop();
      document.removeEventListener('touchstart', allowPressedStates);
      document.removeEventListener('dragover', keepAppOpen);
      document.removeEventListener('drop', keepAppOpen);
      document.removeEventListener('gesturestart', preventPinch);
    };
  }, []);

  return (
    <div className="vq-shell" id="vq-shell">
      {children}
      <div className="vq-viewer-root" id="vq-viewer-root" />
      <div className="vq-overlay-root" id="vq-overlay-root">
        <OverlayHost />
      </div>
    </div>
  );
}
