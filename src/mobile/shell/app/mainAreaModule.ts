import type { ComponentType } from 'react';
import { importWithRecovery } from '@/diagnostics/staleChunk';
import { completeTexts } from '@/i18n/i18n';
import type { ScreenSource } from './LazyScreen';

export interface MainAreaProps {
  /** called when the main area is on the screen */
  onMounted: () => void;
}

let mainArea: ComponentType<MainAreaProps> | undefined;

export const mainAreaSource: ScreenSource<MainAreaProps> = {
  loaded: () => mainArea,
  load: async () => {
    const [module] = await Promise.all([importWithRecovery(() => import('./MainArea')), completeTexts()]);
    mainArea = module.default;
    return mainArea;
  },
};

/** A failure shows when the main area is wanted. */
export const preloadMainArea = () => void mainAreaSource.load().catch(() => {});
