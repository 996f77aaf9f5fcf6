import { fieldsOf } from '@/base/records';
import { t } from '@/i18n/i18n';

export type ToastKind = 'success' | 'error' | 'info' | 'warning';

interface ToastOptions {
  /** the failure behind the message: it is logged, and gives the text when there is none */
  error?: unknown;
  duration?: number;
  onClose?: () => void;
  key?: string;
}

interface ToastMessage {
  type: ToastKind;
  content: string;
  duration?: number;
  onClose?: () => void;
  key?: string;
}

const TOAST_DEDUPE_MS = 2000;
const SHOWN_MAX = 200;
const shownAt = new Map<string, number>();

let sink: (message: ToastMessage) => void = () => {};

/** The start of the app connects the messages to what draws them. */
export function setToastSink(next: (message: ToastMessage) => void): void {
  sink = next;
}

/** An error that only happened because the page is going away. */
export const isPageExitError = (value: unknown) => fieldsOf(value).pageExit === true;

function toastErrorText(error: unknown): string {
  const { message, errDlt } = fieldsOf(error);
  return String(message ?? errDlt ?? t('toast.accessFailed'));
}

function showToastOfKind(type: ToastKind, text: string, options: ToastOptions = {}): void {
  const { error, duration, onClose, key } = options;
  if (isPageExitError(error)) return;
  const content = text || (error === undefined ? '' : toastErrorText(error));
  if (!content) return;
  if (type === 'error' || error !== undefined) console.error('[toast]', text, error);

  const now = Date.now();
  const shownKey = `${type}:${content}`;
  if (now - (shownAt.get(shownKey) ?? Number.NEGATIVE_INFINITY) < TOAST_DEDUPE_MS) return;
  shownAt.set(shownKey, now);
  if (shownAt.size > SHOWN_MAX) {
    for (const [old, at] of shownAt) if (now - at >= TOAST_DEDUPE_MS) shownAt.delete(old);
  }
  sink({ type, content, duration, onClose, key });
}

/** Short messages from code that is not a screen. */
export const toast = {
  success: (text: string, options?: ToastOptions) => showToastOfKind('success', text, options),
  error: (text: string, options?: ToastOptions) => showToastOfKind('error', text, options),
  info: (text: string, options?: ToastOptions) => showToastOfKind('info', text, options),
  warning: (text: string, options?: ToastOptions) => showToastOfKind('warning', text, options),
};
