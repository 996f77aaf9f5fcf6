import type { ReactNode } from 'react';
import { describeError, diagLog } from '@/diagnostics/diagLog';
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

export interface MediaViewerTexts {
  saveToGallery: string;
  saved: string;
  saveFailed: string;
  cancel: string;
  loadFailed: string;
  close: string;
  videoLoadFailed?: string;
  retry?: string;
}

export interface MediaViewerMenuItem {
  label: string;
  icon?: ReactNode;
  /** receives the index of the entry that is shown */
  onSelect: (index: number) => void;
}

export interface MediaViewerOptions {
  /** what a long press offers: false for nothing, saving a picture when absent */
  menu?: false | { forward?: MediaViewerMenuItem; save?: MediaViewerMenuItem; remove?: MediaViewerMenuItem };
}

let isOpen = false;

/** Shows pictures and videos over the whole screen; does nothing while it is open already. */
export function openMediaViewer(
  entries: readonly MediaViewerEntry[],
  index: number,
  texts: MediaViewerTexts,
  options: MediaViewerOptions = {},
): void {
  if (isOpen || entries.length === 0) return;
  isOpen = true;
  const onClosed = () => {
    isOpen = false;
  };
  loadPhotoViewer()
    .then(({ showPhotoViewer }) => {
      const host = document.getElementById(VIEWER_ROOT_ID) ?? undefined;
      showPhotoViewer({ entries, index, texts, menu: options.menu, host, onClosed });
    })
    .catch((error) => {
      onClosed();
      diagLog(`media: viewer did not open ${describeError(error)}`, 'warn');
      showToast(texts.loadFailed, 'error');
    });
}
