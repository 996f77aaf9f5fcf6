import { toRelativeMediaPath } from '@/format/mediaUrl';
import { IMSDK } from '@/im/imsdk';
import { isUploadOf, parseUploadComplete, uploadFileToIm } from '@/media/upload';

/** The server takes a file only under the extension that fits it. */
function extensionOf({ name, type }: File): string {
  const [, extension] = /\.([a-z0-9]{1,8})$/i.exec(name) ?? [];
  return (extension ?? type.split('/')[1] ?? 'bin').toLowerCase();
}

/** Gives the path to publish. */
export async function uploadMomentMedia(
  file: File,
  onProgress: (fraction: number) => void,
  uploadKey: string,
): Promise<string> {
  const report = ({ data }: { data: unknown }) => {
    const progress = parseUploadComplete(data);
    if (progress && isUploadOf(progress.uuid, uploadKey)) onProgress(progress.fraction);
  };
  IMSDK.on('UploadComplete', report);
  try {
    const name = `moment_${uploadKey}.${extensionOf(file)}`;
    const { data } = await uploadFileToIm(file, { uuid: uploadKey, name });
    if (!data.url) throw new Error('moment upload: empty url');
    onProgress(1);
    return toRelativeMediaPath(data.url);
  } finally {
    IMSDK.off('UploadComplete', report);
  }
}
