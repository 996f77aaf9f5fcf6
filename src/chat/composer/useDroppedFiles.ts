import { useEffect } from 'react';
import { useLatest } from '@/base/useLatest';

/** Files that are dropped anywhere on the page, while `active`. */
export function useDroppedFiles(active: boolean, take: (files: File[]) => void): void {
  const latest = useLatest(take);
  useEffect(() => {
    if (!active) return;
    const drop = ({ dataTransfer }: DragEvent) => latest.current([...(dataTransfer?.files ?? [])]);
    document.addEventListener('drop', drop);
    return () => document.removeEventListener('drop', drop);
  }, [active]);
}
