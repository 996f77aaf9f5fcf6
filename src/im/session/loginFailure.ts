/*
 * Turns a failed IM login into a log entry and then either the end of the session or a dialog that
 * offers a retry. An expired session is handled first and shows no dialog; a session already
 * marked invalid is left alone. For other errors the type and the texts of the error choose the
 * dialog's title and content. A retry reloads the page.
 */
import { isSessionExpiredError, sessionEndReasonOf, terminateSession } from '@/api/sessionPolicy';
import { fieldsOf } from '@/base/records';
import { describeError, diagLog } from '@/diagnostics/diagLog';
import { t } from '@/i18n/i18n';
import { reloadPage } from '@/im/imsdk';
import { useConnectionStore } from '@/store/useConnectionStore';
import { showConfirm } from '@/ui/feedback';
import { CallTimeoutError } from './sdkGate';
import { isStorageFull, STORAGE_FULL_TEXT } from './storageFull';

export class RuntimeLoadTimeoutError extends Error {
  override name = 'RuntimeLoadTimeoutError';
}
export class RuntimeLoadFailedError extends Error {
  override name = 'RuntimeLoadFailedError';
  /**
   * A field is set after the base constructor has run, so this text replaces any message passed
   * in.
   */
  override message = 'sdk runtime load failed (wasm download or compile failed)';
}

const LOCAL_STORAGE_FAILURE =
  /init database|QuotaExceeded|quota|SecurityError|indexed\s?db|storage (is )?(full|unavailable|disabled)/i;

function isLocalStorageFailure(error: unknown): boolean {
  const { name, message, errMsg } = fieldsOf(error);
  // Errors may come as plain strings or as objects, and fields that are not strings are skipped.
  // With no text at all the pattern is tested against an empty string and does not match.
  const texts =
    typeof error === 'string' ? [error] : [name, message, errMsg].filter((text) => typeof text === 'string');
  return LOCAL_STORAGE_FAILURE.test(texts.join(' '));
}

/** The texts of the dialog for a failed IM login. */
export function loginFailureTexts(error: unknown): { title: string; content: string } {
  const content = 'toast.loginTimeoutTip';
  if (error instanceof RuntimeLoadTimeoutError) return { title: 'toast.runtimeLoadTimeout', content };
  if (error instanceof CallTimeoutError) return { title: 'toast.loginTimeout', content };
  const title = 'toast.loginFailedNetwork';
  // This has to come before the broader pattern below, which matches quota errors too and would
  // give the general storage tip instead.
  if (isStorageFull(error)) return { title, content: STORAGE_FULL_TEXT };
  return { title, content: isLocalStorageFailure(error) ? 'toast.loginLocalStorageTip' : content };
}

/** Tells the person why the IM login failed; a session that is over ends here. */
export function handleLoginFailure(error: unknown): void {
  const isOwnError =
    error instanceof RuntimeLoadTimeoutError ||
    error instanceof RuntimeLoadFailedError ||
    error instanceof CallTimeoutError;
  diagLog(isOwnError ? error.message : `login failed: ${describeError(error)}`, 'error');

  if (isSessionExpiredError(error)) {
    diagLog('login failed: session invalid, clearing credentials', 'error');
    const reason = sessionEndReasonOf(error);
    // An expired token is passed on as a failed restore; other reasons go through unchanged.
    terminateSession(reason === 'tokenExpired' ? 'restoreFailed' : reason);
    return;
  }
  // The login fails, too, when the core is closed for a session that has ended; of that the person is told.
  if (useConnectionStore.getState().state === 'sessionInvalid') return;
  const { title, content } = loginFailureTexts(error);
  const question = { title: t(title), content: t(content), okText: t('retry'), cancelText: t('cancel') };
  // The dialog is not awaited, so the caller goes on before the person has answered. On cancel
  // nothing more happens here.
  void showConfirm(question).then((isRetrying) => {
    if (isRetrying) void reloadPage();
  });
}
