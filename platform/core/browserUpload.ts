import { randomUuid } from '@/base/ids';
import { CODE, CoreError, noConnection } from './coreError';
import type { Upload } from './environment';

interface UploadAnswer {
  errCode: number;
  errMsg: string;
  data?: { url: string };
}

/** A network that is gone without a word. Short of the end the browser may have all but the answer in its buffers. */
const STALLED_MS = 120_000;

/** XMLHttpRequest, because it tells how much is sent, in workers too. */
export function uploadByRequest({ url, token, uuid, name, file, onProgress }: Upload): Promise<string> {
  return new Promise((resolve, reject) => {
    const form = new FormData();
    form.append('uuid', uuid);
    form.append('name', name);
    form.append('file', file, name);
    const request = new XMLHttpRequest();
    request.open('POST', url);
    request.responseType = 'json';
    request.setRequestHeader('token', token);
    request.setRequestHeader('operationID', randomUuid());
    let stallTimer = setTimeout(() => request.abort(), STALLED_MS);
    request.upload.onprogress = ({ loaded }) => {
      clearTimeout(stallTimer);
      stallTimer = setTimeout(() => request.abort(), STALLED_MS);
      onProgress?.(Math.min(loaded, file.size), file.size);
    };
    request.onloadend = () => clearTimeout(stallTimer);
    request.onerror = () => reject(noConnection());
    request.onabort = () => reject(noConnection());
    request.onload = () => {
      const answer: Partial<UploadAnswer> | null = request.response;
      // A gateway or the sign-in page of a hotel speaks in the server's place.
      if (request.status >= 300 || typeof answer?.errCode !== 'number') reject(noConnection());
      else if (answer.errCode === 0 && answer.data) resolve(answer.data.url);
      else reject(new CoreError(answer.errCode || CODE.Internal, answer.errMsg ?? ''));
    };
    request.send(form);
  });
}
