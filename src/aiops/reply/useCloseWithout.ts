import { useEffect } from 'react';
import { useClosePage } from '@/mobile/shell/frame/useClosePage';

/** A page that finds nothing to edit, such as after a reload, closes itself. */
export function useCloseWithout(subject: unknown): void {
  const closePage = useClosePage();
  const isMissing = !subject;
  useEffect(() => {
    if (isMissing) closePage();
  }, [isMissing, closePage]);
}
