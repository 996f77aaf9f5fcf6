import { apiBase, imApiBase, mediaHosts } from '@/base/config';
import { parseUrl } from '@/base/parseUrl';
import { isDangerousFileName } from './fileNames';

interface MediaOriginSettings {
  imApiBase: string;
  apiBase: string;
  mediaBase: string;
  storageBase: string;
  extraOrigins?: string[];
}

const isWebScheme = ({ protocol }: URL) => protocol === 'https:' || protocol === 'http:';

/** The origins that files may come from. */
export function mediaOriginAllowList(settings: MediaOriginSettings): string[] {
  const mediaBase = settings.mediaBase || settings.imApiBase.replace(/:\d+$/, ':10005');
  const bases = [
    settings.imApiBase,
    settings.apiBase,
    mediaBase,
    settings.storageBase,
    ...(settings.extraOrigins ?? []),
  ];
  const urls = bases.map((base) => parseUrl(base.trim()));
  return [...new Set(urls.flatMap((url) => (url && isWebScheme(url) ? [url.origin] : [])))];
}

type MediaUrlCheck =
  { ok: true; url: string } | { ok: false; reason: 'malformed' | 'scheme' | 'credentials' | 'origin' };

export function checkMediaUrl(text: string, allowedOrigins: readonly string[]): MediaUrlCheck {
  const url = parseUrl(text);
  if (!url) return { ok: false, reason: 'malformed' };
  if (!isWebScheme(url)) return { ok: false, reason: 'scheme' };
  if (url.username || url.password) return { ok: false, reason: 'credentials' };
  return allowedOrigins.includes(url.origin) ? { ok: true, url: url.href } : { ok: false, reason: 'origin' };
}

const allowedOrigins = mediaOriginAllowList({ imApiBase, apiBase, ...mediaHosts });

export const isAllowedMediaUrl = (url: string) => checkMediaUrl(url, allowedOrigins).ok;

type MediaTrust = 'untrusted' | 'dangerous' | 'normal';

/** How a file that a peer has sent may be opened. */
export function mediaTrustOf(url: string, fileName: string): MediaTrust {
  if (!isAllowedMediaUrl(url)) return 'untrusted';
  return isDangerousFileName(fileName) ? 'dangerous' : 'normal';
}
