import { progressFraction } from '@/format/fileSize';
import { IMSDK } from '@/im/imsdk';
import type { SdkEventHandler } from '@/im/sdkEvents';

const UPLOAD_LINES_MAX = 100_000;

/** How many lines of the log to send: 1 to 100,000; undefined for any other text. */
export function parseLineCount(text: string): number | undefined {
  const trimmed = text.trim();
  if (!/^\d{1,6}$/.test(trimmed)) return undefined;
  const count = Number(trimmed);
  return count >= 1 && count <= UPLOAD_LINES_MAX ? count : undefined;
}

/** Sends the IM core's own log to the IM server; 0 lines stands for all. */
export async function uploadDiagLogs(line: number, onProgress: (fraction: number) => void): Promise<void> {
  const listen: SdkEventHandler<'OnUploadLogsProgress'> = ({ data: { current, size } }) => {
    const fraction = progressFraction(current, size);
    if (fraction !== undefined) onProgress(fraction);
  };
  IMSDK.on('OnUploadLogsProgress', listen);
  try {
    await IMSDK.uploadLogs({ line, ex: '' });
  } finally {
    IMSDK.off('OnUploadLogsProgress', listen);
  }
}
