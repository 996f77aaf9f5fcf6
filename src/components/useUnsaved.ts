import { tMobile } from '@/i18n/i18n';
import { BACK_PRIORITY, useBackHandler } from '@/mobile/shell/frame/backHandlers';
import { useClosePage } from '@/mobile/shell/frame/useClosePage';
import { useReloadHold } from '@/store/reloadHold';
import { showConfirm } from '@/ui/feedback';
import { useExclusive } from '@/ui/useExclusive';

interface UnsavedOptions {
  /** what was changed is on its way */
  isSaving?: boolean;
  /** for a screen that is no page */
  close?: () => void;
}

/** Asks before a page is left whose typed texts, choices and uploads would be lost, and keeps the app from reloading. */
export function useUnsaved(isChanged: boolean, { isSaving = false, close }: UnsavedOptions = {}): void {
  const closePage = useClosePage();
  const { run } = useExclusive();
  useReloadHold(isChanged);
  const ask = () =>
    void run(async () => {
      const isDiscarded = await showConfirm({
        title: tMobile('uirEditProfileDiscardTitle'),
        content: tMobile('uirEditProfileDiscardMessage'),
        okText: tMobile('uirComposeDiscardConfirm'),
        danger: true,
      });
      if (isDiscarded) (close ?? closePage)();
    });
  useBackHandler(BACK_PRIORITY.unsaved, ask, isChanged && !isSaving);
}
