import { useEffect } from 'react';
import { tMobile } from '@/i18n/i18n';
import { BACK_PRIORITY, useBackHandler } from '@/mobile/shell/frame/backHandlers';
import { useClosePage } from '@/mobile/shell/frame/useClosePage';
import { useReloadHold } from '@/store/reloadHold';
import { cancelConfirm, showConfirm } from '@/ui/feedback';
import { useExclusive } from '@/ui/useExclusive';

/**
 * Asks before a page is left whose typed texts, choices and uploads would be lost, also while they are being saved,
 * and keeps the app from reloading. `close`: for a screen that is no page.
 */
export function useUnsaved(isChanged: boolean, close?: () => void): void {
  const closePage = useClosePage();
  const { busy: isAsking, run } = useExclusive();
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
  useBackHandler(BACK_PRIORITY.unsaved, ask, isChanged);
  // the question goes when all is saved meanwhile, or the page itself has gone
  const isOpen = isAsking && isChanged;
  useEffect(() => (isOpen ? cancelConfirm : undefined), [isOpen]);
}
