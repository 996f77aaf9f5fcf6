import { parseUrl } from '@/base/parseUrl';
import { VrelFile } from '@/base/plugins';
import { isAndroidShell } from '@/base/runtime';
import { isDangerousFileName, safeDownloadName, safeFileName } from '@/format/fileNames';
import { isAllowedMediaUrl } from '@/format/mediaOrigin';

type DownloadErrorCode = 'ABORTED' | 'NETWORK' | 'HTTP' | 'UNTRUSTED' | 'BLOCKED';

class DownloadError extends Error {
  override readonly name = 'DownloadError';
  readonly code: DownloadErrorCode;
  constructor(code: DownloadErrorCode, message: string) {
    super(message);
    this.code = code;
  }
}

/** The user cancelled: nothing to report. */
export const isDownloadAborted = (error: unknown): boolean =>
  error instanceof DownloadError && error.code === 'ABORTED';

/** The phone shell opens what it downloads, so it takes no programs; a browser only stores them. */
export const DANGEROUS_FILE_POLICY: 'blocked' | 'download' = isAndroidShell ? 'blocked' : 'download';

interface DownloadProgress {
  /** bytes */
  loaded: number;
  /** null when unknown */
  total: number | null;
}

interface DownloadOptions {
  onProgress?: (progress: DownloadProgress) => void;
  signal?: AbortSignal;
}

const aborted = () => new DownloadError('ABORTED', 'aborted');
const networkFailure = (error: unknown) =>
  new DownloadError('NETWORK', (error instanceof Error && error.message) || 'network');

async function request(url: string, signal: AbortSignal | undefined, own = signal): Promise<Response> {
  if (signal?.aborted) throw aborted();
  const response = await fetch(url, { signal: own }).catch((error) => {
    throw signal?.aborted ? aborted() : networkFailure(error);
  });
  if (!response.ok) throw new DownloadError('HTTP', `HTTP ${response.status}`);
  return response;
}

// In a browser

/** Without a `download` name the browser would go there, and give up whatever it has not begun to load yet. */
function clickLink(attributes: { href: string; download: string; rel?: string }): void {
  const link = Object.assign(document.createElement('a'), attributes);
  document.body.append(link);
  link.click();
  link.remove();
}

/**
 * The browser downloads the file itself. Asking first tells whether there is one: anything else would open in the place
 * of the app, such as the sign-in page of a hotel's network.
 */
async function probeAndDownload(url: string, name: string, signal: AbortSignal | undefined): Promise<void> {
  const probe = new AbortController();
  const stop = () => probe.abort();
  signal?.addEventListener('abort', stop, { once: true });
  try {
    const { headers } = await request(url, signal, probe.signal);
    if (!headers.get('content-disposition')?.startsWith('attachment')) throw new DownloadError('NETWORK', 'no file');
  } finally {
    signal?.removeEventListener('abort', stop);
    // only the head was wanted
    probe.abort();
  }
  if (signal?.aborted) throw aborted();
  clickLink({ href: url, download: name, rel: 'noopener' });
}

async function readBody(body: ReadableStream<Uint8Array<ArrayBuffer>>, total: number | null, options: DownloadOptions) {
  const { onProgress, signal } = options;
  const reader = body.getReader();
  const chunks: Uint8Array<ArrayBuffer>[] = [];
  let loaded = 0;
  onProgress?.({ loaded, total });
  try {
    for (;;) {
      if (signal?.aborted) throw aborted();
      const { done, value } = await reader.read();
      if (done) return chunks;
      chunks.push(value);
      loaded += value.byteLength;
      onProgress?.({ loaded, total });
    }
  } catch (error) {
    reader.cancel().catch(() => {});
    if (signal?.aborted) throw aborted();
    throw error instanceof DownloadError ? error : networkFailure(error);
  }
}

export async function fetchBlobWithProgress(url: string, options: DownloadOptions = {}): Promise<Blob> {
  const response = await request(url, options.signal);
  const length = Number(response.headers.get('content-length'));
  const total = length > 0 ? length : null;
  if (!response.body) {
    const blob = await response.blob();
    options.onProgress?.({ loaded: blob.size, total: blob.size });
    return blob;
  }
  const chunks = await readBody(response.body, total, options);
  return new Blob(chunks, { type: response.headers.get('content-type') ?? 'application/octet-stream' });
}

/** An address under which the object storage serves the file as a download with that name; nothing for others. */
function storageDownloadUrl(url: string, name: string): string | undefined {
  const parsed = parseUrl(url);
  if (!parsed?.pathname.startsWith('/object/') || parsed.searchParams.has('type')) return undefined;
  parsed.searchParams.set('filename', name);
  return parsed.href;
}

/** Gives the name under which the file was saved. */
export async function downloadViaBrowser(url: string, fileName: string, options: DownloadOptions = {}) {
  const name = safeDownloadName(url, fileName);
  const storageUrl = storageDownloadUrl(url, name);
  if (storageUrl) {
    await probeAndDownload(storageUrl, name, options.signal);
    return name;
  }
  if (url.startsWith('blob:')) {
    clickLink({ href: url, download: name });
    return name;
  }
  const objectUrl = URL.createObjectURL(await fetchBlobWithProgress(url, options));
  clickLink({ href: objectUrl, download: name });
  setTimeout(() => URL.revokeObjectURL(objectUrl), 0);
  return name;
}

// In the phone shell

let nativeDownloads = 0;

async function downloadViaNativeFile(url: string, fileName: string, { onProgress, signal }: DownloadOptions) {
  if (signal?.aborted) throw aborted();
  nativeDownloads += 1;
  const id = `dl-${Date.now()}-${nativeDownloads}`;
  const listener =
    onProgress &&
    VrelFile.addListener('progress', (event) => {
      if (event.id === id) onProgress({ loaded: event.loaded, total: event.total > 0 ? event.total : null });
    });
  const cancel = () => void VrelFile.cancel({ id }).catch(() => {});
  signal?.addEventListener('abort', cancel, { once: true });
  try {
    await VrelFile.openRemoteFile({ id, url, fileName });
  } catch (error) {
    throw signal?.aborted ? aborted() : error;
  } finally {
    signal?.removeEventListener('abort', cancel);
    listener?.then((handle) => handle.remove()).catch(() => {});
  }
}

/** Downloads a file that came with a message; the phone shell opens it too. */
export async function downloadFile(url: string, name: string, options: DownloadOptions = {}): Promise<void> {
  const fileName = safeFileName(name);
  if (!isAllowedMediaUrl(url)) throw new DownloadError('UNTRUSTED', 'untrusted url');
  if (!isAndroidShell) {
    await downloadViaBrowser(url, fileName, options);
    return;
  }
  if (isDangerousFileName(fileName)) throw new DownloadError('BLOCKED', 'dangerous file type');
  await downloadViaNativeFile(url, fileName, options);
}
