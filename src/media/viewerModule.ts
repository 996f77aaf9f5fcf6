import { runWhenIdle } from '@/base/timers';
import { importWithRecovery } from '@/diagnostics/staleChunk';

type PhotoViewer = typeof import('./photoViewer');

let loaded: Promise<PhotoViewer> | undefined;

/** The viewer's code comes on its own, ahead of the first tap. */
export function loadPhotoViewer(): Promise<PhotoViewer> {
  loaded ??= importWithRecovery(() => import('./photoViewer')).catch((error) => {
    loaded = undefined;
    throw error;
  });
  return loaded;
}

let isWarm = false;

/** Called by whatever can be opened in the viewer. */
export function warmUpPhotoViewer(): void {
  if (isWarm) return;
  isWarm = true;
  runWhenIdle(() => void loadPhotoViewer().catch(() => {}));
}
