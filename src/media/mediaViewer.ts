import type { ReactNode } from 'react';
import { describeError, diagLog } from '@/diagnostics/diagLog';
import { loadFailureKey } from '@/diagnostics/staleChunk';
import { tMobile } from '@/i18n/i18n';
import { noteTopPage } from '@/mobile/shell/frame/useNavStore';
import { showToast } from '@/ui/feedback';
import { loadPhotoViewer } from './viewerModule';

/** Where the app's shell holds full-screen viewers. */
export const VIEWER_ROOT_ID = 'vq-viewer-root';

export interface MediaViewerEntry {
  /** "image" when absent */
  type?: 'image' | 'video';
  src: string;
  /** shown until `src` has come */
  msrc?: string;
  width: number;
  height: number;
}

export interface MediaViewerMenuItem {
  label: string;
  icon?: ReactNode;
  /** receives the index of the entry that is shown */
  onSelect: (index: number) => void;
}

/** What a long press offers: false for nothing, saving a picture when absent. */
export type MediaViewerMenu =
  false | { forward?: MediaViewerMenuItem; save?: MediaViewerMenuItem; remove?: MediaViewerMenuItem } | undefined;

/** What is shown may be deleted meanwhile, or sent. */
export interface MediaViewerLife {
  /** calls back when some of the entries may have gone; gives the function that stops it */
  watch: (onChange: () => void) => () => void;
  isGone: (index: number) => boolean;
  /** as it is now */
  entryAt: (index: number) => MediaViewerEntry | undefined;
}

let isOpen = false;

/** Shows pictures and videos over the whole screen; does nothing while it is open already. */
export function openMediaViewer(
  entries: readonly MediaViewerEntry[],
  index: number,
  menu?: MediaViewerMenu,
  life?: MediaViewerLife,
): void {
  if (isOpen || entries.length === 0) return;
  isOpen = true;
  const isStillOnTop = noteTopPage();
  const onClosed = () => {
    isOpen = false;
  };
  loadPhotoViewer()
    .then(({ showPhotoViewer }) => {
      if (!isStillOnTop()) return onClosed();
      const host = document.getElementById(VIEWER_ROOT_ID) ?? undefined;
      showPhotoViewer({ entries, index, menu, life, host, onClosed });
    })
    .catch((error) => {
      onClosed();
      diagLog(`media: viewer did not open ${describeError(error)}`, 'warn');
      showToast(tMobile(loadFailureKey(error, 'viewer.loadFailed')), 'error');
    });
}
