/*
 * Opens, replaces and closes the app's passing layers by writing requests into one store, and
 * hands the answers back through promises or callbacks. A confirm or prompt becomes a request that
 * carries its own `resolve`; settling it also brings up the next waiting one. Action sheets, menu
 * grids and form sheets open only when no layer is open, whereas an overlay may take another's
 * place and the session end clears nearly everything. Ids from one counter tie timers and handles
 * to the layer they were made for.
 */
import { t, tMobile } from '@/i18n/i18n';
import { currentFocusOwner } from './focusOwner';
import {
  type ActionSheetOptions,
  type ConfirmAnswer,
  type ConfirmOptions,
  type ConfirmRequest,
  type FormSheetOptions,
  type MenuGridOptions,
  type OverlayOptions,
  type PromptOptions,
  type SessionEndOptions,
  type ToastKind,
  useFeedbackStore,
} from './useFeedbackStore';

const TOAST_REPEAT_WINDOW_MS = 2000;
const TOAST_HIDE_MS = 2000;
const TOAST_ERROR_HIDE_MS = 4000;

const { getState, setState } = useFeedbackStore;
/**
 * Shared by several kinds of layer and never reset, so a late timer or an old handle cannot match
 * a newer layer.
 */
let lastID = 0;

// Toast

let lastToast = { text: '', at: Number.NEGATIVE_INFINITY };
let hideTimer: ReturnType<typeof setTimeout> | undefined;

export function showToast(text: string, kind: ToastKind = 'info') {
  if (!text) return;
  const now = Date.now();
  // The window runs from the last toast that was shown, even if it was hidden since. Shown at 0,
  // the same text is dropped at 1500 and shown again at 2000.
  if (text === lastToast.text && now - lastToast.at < TOAST_REPEAT_WINDOW_MS) return;
  lastToast = { text, at: now };
  const id = ++lastID;
  setState({ toast: { id, text, kind } });
  clearTimeout(hideTimer);
  hideTimer = setTimeout(() => hideToast(id), kind === 'error' ? TOAST_ERROR_HIDE_MS : TOAST_HIDE_MS);
}

export function hideToast(id?: number) {
  const { toast } = getState();
  if (!toast || (id !== undefined && toast.id !== id)) return;
  clearTimeout(hideTimer);
  setState({ toast: null });
}

// Confirm and prompt

/** Dialogs that arrived while a forced one was open: forced ones in their order, and the newest other one. */
const waiting: ConfirmRequest[] = [];

/**
 * Decides what happens to a new dialog: it waits behind a forced one, is refused by a busy one,
 * and otherwise replaces what is open. It inherits the opener of the open dialog, because the
 * focus may by now lie inside that dialog.
 */
function openConfirm(options: Omit<ConfirmRequest, 'id' | 'busy' | 'error' | 'opener'>) {
  const open = getState().confirm;
  const request: ConfirmRequest = {
    ...options,
    id: ++lastID,
    busy: false,
    error: null,
    opener: open ? open.opener : currentFocusOwner(),
  };
  if (open?.forced) {
    const last = waiting.at(-1);
    // Each arrival removes an unforced dialog from the end, so one can only ever be last and
    // checking the end is enough. With C waiting unforced, a new D answers C with false and takes
    // its place.
    if (last && !last.forced) waiting.pop()?.resolve({ ok: false });
    waiting.push(request);
  } else if (open?.busy) {
    request.resolve({ ok: false });
  } else {
    setState({ confirm: request });
    open?.resolve({ ok: false });
  }
}

/**
 * Must be called for the dialog being shown, since the next waiting one takes its place before the
 * answer goes out.
 */
function settleConfirm(request: ConfirmRequest, answer: ConfirmAnswer) {
  setState({ confirm: waiting.shift() ?? null });
  request.resolve(answer);
}

export function showConfirm(
  options: ConfirmOptions & { checkbox: NonNullable<ConfirmOptions['checkbox']> },
): Promise<{ ok: boolean; checked: boolean }>;
export function showConfirm(options: ConfirmOptions & { checkbox?: undefined }): Promise<boolean>;
export function showConfirm({ onConfirm, ...options }: ConfirmOptions) {
  const { checkbox } = options;
  return new Promise<boolean | { ok: boolean; checked: boolean }>((resolve) => {
    openConfirm({
      ...options,
      onConfirm: onConfirm && (() => onConfirm()),
      // The tick counts only with OK. A cancelled dialog reports the default, whatever the user
      // had ticked.
      resolve: ({ ok, checked }) =>
        resolve(checkbox ? { ok, checked: (ok ? checked : undefined) ?? Boolean(checkbox.defaultChecked) } : ok),
    });
  });
}

/** Resolves with the text, or null when cancelled. */
export function showPrompt(options: PromptOptions): Promise<string | null> {
  const {
    title,
    body,
    okText,
    cancelText,
    danger,
    dismissible = true,
    forced,
    onConfirm,
    busyLabel,
    errorText,
  } = options;
  const { okVqId, cancelVqId, ...input } = options;
  return new Promise((resolve) => {
    openConfirm({
      title,
      content: body,
      okText,
      cancelText,
      danger,
      dismissible,
      forced,
      onConfirm,
      busyLabel,
      errorText,
      okVqId,
      cancelVqId,
      input,
      // OK without a text gives an empty string, so null can only mean that the prompt was not
      // accepted.
      resolve: ({ ok, text }) => resolve(ok ? (text ?? '') : null),
    });
  });
}

/**
 * An empty description, or an `errorText` that throws, falls back to the general message, so the
 * dialog can always leave its busy state.
 */
function failureText(request: ConfirmRequest, failure: unknown): string {
  try {
    return request.errorText?.(failure) || t('placeholder.operationFailed');
  } catch {
    return t('placeholder.operationFailed');
  }
}

/** OK was pressed. */
export async function acceptConfirm(text?: string, checked?: boolean) {
  const request = getState().confirm;
  // A second press while the action runs is ignored, so the action is not started twice.
  if (!request || request.busy) return;
  if (!request.onConfirm) return settleConfirm(request, { ok: true, text, checked });
  // The session end may remove the dialog during the wait. Ids are compared because each change of
  // state makes a new object.
  const isShown = () => getState().confirm?.id === request.id;
  setState({ confirm: { ...request, busy: true, error: null } });
  try {
    await request.onConfirm(text ?? '');
  } catch (failure) {
    const described = failure instanceof Error ? `${failure.name}: ${failure.message}` : typeof failure;
    console.warn(`[feedback] onConfirm failed: ${described}`);
    // Writes back the request as it was before the wait, with the error added; the promise stays
    // open for another try.
    if (isShown()) setState({ confirm: { ...request, busy: false, error: failureText(request, failure) } });
    return;
  }
  if (isShown()) settleConfirm(request, { ok: true, text, checked });
}

/** Cancelled or dismissed. */
export function cancelConfirm() {
  const { confirm } = getState();
  // A running action cannot be cancelled. Being forced does not matter here: a forced dialog is
  // closed as well.
  if (confirm && !confirm.busy) settleConfirm(confirm, { ok: false });
}

export function clearConfirmError() {
  const { confirm } = getState();
  if (confirm?.error) setState({ confirm: { ...confirm, error: null } });
}

// Action sheet

export function isLayerOpen() {
  const { sheet, menuGrid, confirm, overlay, formSheet, sessionEnd } = getState();
  return Boolean(sheet || menuGrid || confirm || overlay || formSheet || sessionEnd);
}

/** Opens only when no other layer is open. */
export function showActionSheet(options: ActionSheetOptions) {
  if (isLayerOpen()) return;
  // A given text wins, even an empty one. Otherwise one item with an icon is enough to leave the
  // text empty.
  const cancelText = options.cancelText ?? (options.items.some((item) => item.icon) ? '' : tMobile('cancel'));
  setState({ sheet: { ...options, cancelText, opener: currentFocusOwner() } });
}

export function closeActionSheet() {
  setState({ sheet: null });
}

// Menu grid

let clickGuardMs = () => 0;
let endClickGuard = () => {};

/** Gives the time for which clicks are swallowed after a menu grid closed. */
export function setMenuGridClickGuard(readMs: () => number) {
  clickGuardMs = readMs;
}

/** The tap that closes the grid must not reach what lies under it. */
function swallowClicksAfterMenuGrid() {
  // Ends a guard that is still running, so that listeners do not pile up.
  endClickGuard();
  const ms = clickGuardMs();
  // Written this way round so that NaN also means no guard.
  if (!(ms > 0)) return;
  const swallow = (event: Event) => {
    // the app's own click, by which the browser saves a file
    if (!event.isTrusted) return;
    event.stopPropagation();
    event.preventDefault();
  };
  const events = ['click', 'pointerup', 'touchend'] as const;
  // Capturing on the document comes before the handlers of the elements below, and a listener that
  // is not passive may prevent the default.
  for (const name of events) document.addEventListener(name, swallow, { capture: true, passive: false });
  const timer = setTimeout(() => endClickGuard(), ms);
  endClickGuard = () => {
    clearTimeout(timer);
    for (const name of events) document.removeEventListener(name, swallow, true);
    endClickGuard = () => {};
  };
}

/** Resolves with the chosen item's `id`; null when closed, or when another layer is open. */
export function showMenuGrid(options: MenuGridOptions): Promise<string | null> {
  if (isLayerOpen()) return Promise.resolve(null);
  return new Promise((resolve) => {
    setState({ menuGrid: { ...options, id: ++lastID, opener: options.opener ?? currentFocusOwner(), resolve } });
  });
}

export function closeMenuGrid(value: string | null = null) {
  const { menuGrid } = getState();
  if (!menuGrid) return;
  setState({ menuGrid: null });
  // The guard is in place before the caller learns of the choice and can react to it.
  swallowClicksAfterMenuGrid();
  menuGrid.resolve(value);
}

// Overlay

interface OverlayHandle {
  close: () => void;
  update: (patch: Partial<OverlayOptions>) => void;
}

/** Takes the place of an open overlay; refused while the session-end dialog is shown. */
export function showOverlay(options: OverlayOptions): OverlayHandle {
  const { overlay: replaced, sessionEnd } = getState();
  if (sessionEnd) {
    options.onGone?.();
    return { close: () => {}, update: () => {} };
  }
  const id = ++lastID;
  // Keeps the opener of the replaced overlay while it is still in the document, as the focus may
  // be inside the overlay that is going away.
  setState({
    overlay: { ...options, id, opener: replaced?.opener?.isConnected ? replaced.opener : currentFocusOwner() },
  });
  replaced?.onGone?.();
  return {
    close: () => closeOverlay(id),
    update: (patch) => {
      const { overlay } = getState();
      // A handle whose overlay was replaced or closed changes nothing.
      if (overlay?.id === id) setState({ overlay: { ...overlay, ...patch } });
    },
  };
}

export function closeOverlay(id?: number) {
  const { overlay } = getState();
  if (!overlay || (id !== undefined && overlay.id !== id)) return;
  // The state is cleared first, so a callback may open another layer at once.
  setState({ overlay: null });
  overlay.onClose?.();
  overlay.onGone?.();
}

// Form sheet

export interface FormSheetHandle {
  /** false: another layer was open, and this one never shows */
  opened: boolean;
  close: () => void;
  setBusy: (busy: boolean) => void;
}

/** Opens only when no other layer is open. */
export function showFormSheet(options: FormSheetOptions): FormSheetHandle {
  if (isLayerOpen()) return { opened: false, close: () => {}, setBusy: () => {} };
  const id = ++lastID;
  setState({ formSheet: { ...options, id, busy: false, opener: currentFocusOwner() } });
  return {
    opened: true,
    close: () => closeFormSheet(id, true),
    setBusy: (busy) => {
      const { formSheet } = getState();
      if (formSheet?.id === id && formSheet.busy !== busy) setState({ formSheet: { ...formSheet, busy } });
    },
  };
}

/**
 * Without `forced` this is a dismissal, which a busy or non-dismissible sheet ignores. The sheet's
 * own handle passes true and gets through both.
 */
export function closeFormSheet(id?: number, forced = false) {
  const { formSheet } = getState();
  if (!formSheet || (id !== undefined && formSheet.id !== id)) return;
  if (!forced && (formSheet.busy || formSheet.dismissible === false)) return;
  setState({ formSheet: null });
  formSheet.onClose?.();
}

// Session end

let pendingSessionEnd: Promise<void> | undefined;

/** Closes everything else but a menu grid; resolves when OK is pressed. */
export function showSessionEnd(options: SessionEndOptions): Promise<void> {
  // A second call shares the first promise, and its options are ignored.
  if (pendingSessionEnd) return pendingSessionEnd;
  const { confirm, overlay, formSheet } = getState();
  // Emptying the queue here keeps a waiting dialog from appearing after the session end.
  const unanswered = [confirm, ...waiting.splice(0)];
  pendingSessionEnd = new Promise((resolve) => {
    setState({
      confirm: null,
      sheet: null,
      overlay: null,
      formSheet: null,
      sessionEnd: { ...options, resolve, opener: currentFocusOwner() },
    });
  });
  // Busy dialogs are answered too; when their action finishes later, `acceptConfirm` finds another
  // id or none and leaves the state alone.
  for (const request of unanswered) request?.resolve({ ok: false });
  overlay?.onClose?.();
  overlay?.onGone?.();
  formSheet?.onClose?.();
  return pendingSessionEnd;
}

export function closeSessionEnd() {
  const { sessionEnd } = getState();
  // Forgetting the promise lets the next session end open a dialog of its own.
  pendingSessionEnd = undefined;
  setState({ sessionEnd: null });
  sessionEnd?.resolve();
}
