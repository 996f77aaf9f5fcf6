import { clamp } from '@/base/numbers';

const KB = 1024;
const MB = KB * KB;
const GB = MB * KB;
const BADGE_OVERFLOW_AT = 100;

const shortNumber = (value: number) => value.toFixed(value > 100 ? 0 : 1);

export function formatFileSize(bytes: number | undefined): string {
  const size = Number.isFinite(bytes) ? Math.max(0, Math.floor(bytes ?? 0)) : 0;
  if (size >= GB) return `${(size / GB).toFixed(1)} GB`;
  if (size >= MB) return `${shortNumber(size / MB)} MB`;
  if (size > KB) return `${shortNumber(size / KB)} KB`;
  return `${size} B`;
}

/** 0 to 1; undefined without a known total. */
export const progressFraction = (received: number, total?: number): number | undefined =>
  total && total > 0 ? clamp(received / total, 0, 1) : undefined;

/** "25% · 512 B / 2.0 KB", or the received size alone. */
export function progressDetailText(received: number, total?: number): string {
  const fraction = progressFraction(received, total);
  if (fraction === undefined) return formatFileSize(received);
  return `${Math.floor(fraction * 100)}% · ${formatFileSize(received)} / ${formatFileSize(total)}`;
}

/** A shown progress never goes back. */
export const keepProgressForward = (shown: number | undefined, next: number | undefined) =>
  next === undefined ? undefined : Math.max(shown ?? next, next);

export const isBadgeOverflow = (count: number) => count >= BADGE_OVERFLOW_AT;

export const formatBadgeCount = (count: number) => (isBadgeOverflow(count) ? `${BADGE_OVERFLOW_AT - 1}+` : `${count}`);
