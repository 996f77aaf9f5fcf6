/*
 * Runs at most one download per mounted hook and reports it twice: as state to draw, and as the
 * result of `start` for the caller. A ref holds the controller of the current run and decides
 * whether a call begins or cancels. It is cleared only when that run has settled, so a call in
 * between cancels again and starts nothing.
 */
import { useEffect, useRef, useState } from 'react';
import { describeError, diagLog } from '@/diagnostics/diagLog';
import { safeDownloadName } from '@/format/fileNames';
import { resolveImageUrl } from '@/format/mediaUrl';
import type { ImMessage } from '@/im/types';
import { downloadFile, isDownloadAborted } from '@/media/download';
import { probeMediaOnFailure } from './saveMessageMedia';

export type FileDownload =
  | { phase: 'idle' | 'failed' }
  /** 0 to 1; null without a known total */
  | { phase: 'downloading'; fraction: number | null };

type DownloadResult = 'opened' | 'cancelled' | 'failed';

/** Downloads the file of a message; starting again while it runs cancels it, as leaving the screen does. */
export function useFileDownload({ fileElem }: ImMessage) {
  const [state, setState] = useState<FileDownload>({ phase: 'idle' });
  // A ref, not state, so that a second tap sees the run at once, before the next render.
  const running = useRef<AbortController | undefined>(undefined);
  useEffect(() => () => running.current?.abort(), []);

  async function start(): Promise<DownloadResult> {
    if (running.current) {
      running.current.abort();
      return 'cancelled';
    }
    const { sourceUrl = '', fileName = '' } = fileElem ?? {};
    const url = resolveImageUrl(sourceUrl, { use: 'original' });
    // Nothing has begun yet, so the state stays as it was and only the caller hears of it.
    if (!url) return 'failed';
    const run = new AbortController();
    running.current = run;
    setState({ phase: 'downloading', fraction: null });
    try {
      await downloadFile(url, safeDownloadName(sourceUrl, fileName), {
        signal: run.signal,
        // More bytes than announced still count as 1; a total of 0 or none gives null.
        onProgress: ({ loaded, total }) =>
          setState({ phase: 'downloading', fraction: total ? Math.min(1, loaded / total) : null }),
      });
      setState({ phase: 'idle' });
      return 'opened';
    } catch (error) {
      // A cancelled run is no failure: it is neither logged nor followed by a probe of the file.
      if (isDownloadAborted(error)) {
        setState({ phase: 'idle' });
        return 'cancelled';
      }
      diagLog(`media: file not downloaded ${describeError(error)}`, 'warn');
      probeMediaOnFailure(sourceUrl);
      setState({ phase: 'failed' });
      return 'failed';
    } finally {
      running.current = undefined;
    }
  }
  return { state, start };
}
