import { newOperationID } from '@/base/ids';
import { desktopShell, isDesktopShell } from '@/base/runtime';
import { progressFraction } from '@/format/fileSize';
import { IMSDK } from '@/im/imsdk';
import type { ImSdkResult } from '@/im/types';
import { withoutCameraNotes } from './pictureMetadata';

// Files by path, in the desktop shell

const isPlainPath = (path: string) => /^[\x20-\x7e]+$/.test(path);

/** The core of the desktop shell reads files by their path; where it could not, a copy is written. */
export async function desktopFilePathOf(file: File): Promise<string> {
  const shell = desktopShell();
  if (!shell) throw new Error('not in the desktop shell');
  const ownPath = await Promise.resolve()
    .then(() => shell.getPathForFile?.(file))
    .catch(() => undefined);
  if (ownPath && isPlainPath(ownPath)) return ownPath;
  if (!shell.saveFileToDisk) throw new Error('文件保存接口不可用');
  const path = await shell.saveFileToDisk({ file, sync: true });
  if (!path) throw new Error('文件保存失败：未返回路径');
  return path;
}

// Uploading

let lastStamp = 0;

/** Two uploads of one name in the same millisecond stay apart. */
export function uniqueUploadName(fileName: string, now = Date.now()): string {
  lastStamp = Math.max(now, lastStamp + 1);
  return `${lastStamp}_${fileName.split(/[/\\]/).at(-1) || 'file'}`;
}

interface UploadIdentity {
  /** The same one again is the same upload: what is stored already is not stored twice. */
  uuid?: string;
  name?: string;
}

/** Stores a file that is no chat message; fails as the core does. */
export async function uploadFileToIm(
  picked: File,
  { uuid = newOperationID(), name = uniqueUploadName(picked.name) }: UploadIdentity = {},
): Promise<ImSdkResult<{ url: string }>> {
  const file = await withoutCameraNotes(picked);
  const content = isDesktopShell ? { filepath: await desktopFilePathOf(file) } : { file };
  return IMSDK.uploadFile({ name, contentType: file.type, uuid, cause: '', ...content });
}

// How far an upload is

interface UploadProgressRecord {
  uuid: string;
  /** 0 to 1 */
  fraction: number;
}

function parseData(data: unknown): unknown {
  if (typeof data !== 'string') return data;
  try {
    return JSON.parse(data);
  } catch {
    return undefined;
  }
}

const numberOf = (value: unknown) => (typeof value === 'string' && value.trim() ? Number(value) : value);

/** Reads the data of the core's event `UploadComplete`, which comes again and again while bytes are sent. */
export function parseUploadComplete(data: unknown): UploadProgressRecord | undefined {
  const record = parseData(data) as Record<string, unknown> | null | undefined;
  if (typeof record !== 'object' || typeof record?.uuid !== 'string') return undefined;
  const sent = numberOf(record.streamSize);
  const size = numberOf(record.fileSize);
  if (!Number.isFinite(sent) || !Number.isFinite(size)) return undefined;
  const fraction = progressFraction(sent as number, size as number);
  return fraction === undefined ? undefined : { uuid: record.uuid, fraction };
}

/** The core adds parts to the ID of an upload after a slash. */
export const isUploadOf = (eventUuid: unknown, ownUuid: string): boolean =>
  typeof eventUuid === 'string' && ownUuid !== '' && (eventUuid === ownUuid || eventUuid.startsWith(`${ownUuid}/`));
