import type { ReactNode } from 'react';
import { create } from 'zustand';

export type ToastKind = 'info' | 'success' | 'error';

interface ToastItem {
  id: number;
  text: string;
  kind: ToastKind;
}

export interface PromptInputOptions {
  label?: string;
  placeholder?: string;
  defaultValue?: string;
  /** in code points */
  maxLength?: number;
  secure?: boolean;
  inputMode?: 'text' | 'numeric';
  autoComplete?: string;
  /** null: valid; "": invalid without a message; else the message */
  validate?: (text: string) => string | null;
  allowEmpty?: boolean;
}

interface DialogOptions {
  title: ReactNode;
  okText?: string;
  /** "" for no cancel button */
  cancelText?: string;
  danger?: boolean;
  /** a tap beside the dialog cancels it; by default true unless `danger` */
  dismissible?: boolean;
  /** no way out but the buttons, and no other dialog takes its place */
  forced?: boolean;
  /** accessible label of the OK button while `onConfirm` runs */
  busyLabel?: string;
  /** text for a failure of `onConfirm` */
  errorText?: (failure: unknown) => string | undefined;
  okVqId?: string;
  cancelVqId?: string;
}

export interface ConfirmOptions extends DialogOptions {
  content?: ReactNode;
  /** runs when OK is pressed; the dialog stays, busy, until it has settled */
  onConfirm?: () => unknown;
  checkbox?: { label: string; defaultChecked?: boolean };
}

export interface PromptOptions extends DialogOptions, PromptInputOptions {
  body?: ReactNode;
  onConfirm?: (text: string) => unknown;
}

export interface ConfirmAnswer {
  ok: boolean;
  text?: string;
  checked?: boolean;
}

export interface ConfirmRequest extends DialogOptions {
  id: number;
  content?: ReactNode;
  onConfirm?: (text: string) => unknown;
  checkbox?: ConfirmOptions['checkbox'];
  input?: PromptInputOptions;
  busy: boolean;
  error: string | null;
  opener: Element | null;
  resolve: (answer: ConfirmAnswer) => void;
}

export interface SheetItem {
  /** unique within the sheet */
  label: string;
  icon?: ReactNode;
  danger?: boolean;
  disabled?: boolean;
  /** shown when the disabled item is tapped */
  disabledHint?: string;
  onSelect: () => void;
  vqId?: string;
}

export interface ActionSheetOptions {
  title?: string;
  items: SheetItem[];
  cancelText?: string;
  /** a list of choices, without cancel button */
  picker?: boolean;
  vqId?: string;
}

export interface SheetRequest extends ActionSheetOptions {
  cancelText: string;
  opener: Element | null;
}

interface MenuGridItem {
  /** what the grid resolves with; unique within the grid */
  id: string;
  label: string;
  icon: ReactNode;
  danger?: boolean;
  disabled?: boolean;
  vqId?: string;
}

export interface MenuGridOptions {
  items: MenuGridItem[];
  /** one line naming what the menu acts on */
  preview?: string;
  ariaLabel?: string;
  opener?: Element | null;
}

export interface MenuGridRequest extends MenuGridOptions {
  id: number;
  opener: Element | null;
  resolve: (value: string | null) => void;
}

export interface OverlayOptions {
  title?: string;
  /** accessible label of the close button; a dialog has one only with it */
  closeLabel?: string;
  content: ReactNode;
  footer?: ReactNode;
  /** a panel when absent */
  layout?: 'card' | 'dialog' | 'panel';
  /** form of a panel on narrow screens */
  narrow?: 'sheet' | 'full';
  dismissible?: boolean;
  /** a selector inside a panel, or ":self" */
  initialFocus?: string;
  /** when it is closed, but not when another overlay takes its place */
  onClose?: () => void;
  /** once, when it is gone for whatever reason, or was refused */
  onGone?: () => void;
}

export interface OverlayRequest extends OverlayOptions {
  id: number;
  opener: Element | null;
}

export interface FormSheetOptions {
  title?: string;
  /** in place of the title */
  header?: ReactNode;
  content: ReactNode;
  footer?: ReactNode;
  ariaLabel?: string;
  dismissible?: boolean;
  /** a selector inside the sheet, or ":self" */
  initialFocus?: string;
  onClose?: () => void;
}

export interface FormSheetRequest extends FormSheetOptions {
  id: number;
  opener: Element | null;
  busy: boolean;
}

export interface SessionEndOptions {
  title: string;
  content?: ReactNode;
  okText: string;
}

interface SessionEndRequest extends SessionEndOptions {
  opener: Element | null;
  resolve: () => void;
}

interface FeedbackState {
  toast: ToastItem | null;
  confirm: ConfirmRequest | null;
  sheet: SheetRequest | null;
  menuGrid: MenuGridRequest | null;
  overlay: OverlayRequest | null;
  formSheet: FormSheetRequest | null;
  sessionEnd: SessionEndRequest | null;
}

/** What stands above the pages now, one slot for each kind of layer; written by `feedback`. */
export const useFeedbackStore = create<FeedbackState>()(() => ({
  toast: null,
  confirm: null,
  sheet: null,
  menuGrid: null,
  overlay: null,
  formSheet: null,
  sessionEnd: null,
}));
