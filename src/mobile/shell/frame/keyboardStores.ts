import { create } from 'zustand';

/** Whether the phone's keyboard is open. */
export const useKeyboardStore = create<{ open: boolean }>()(() => ({ open: false }));

export const useKeyboardInsetStore = create<{
  /** how much of the window the keyboard covers now, in px */
  inset: number;
  /** the greatest height the keyboard has had; 0 until it first opens */
  heightCache: number;
}>()(() => ({ inset: 0, heightCache: 0 }));

/** A field that takes the focus brings up a keyboard on the screen. */
export const hasScreenKeyboard = () => window.matchMedia('(pointer: coarse)').matches;

/** Whether somebody who goes through the controls by keyboard is at this one. */
export const isReachedByKeyboard = (element: Element | null): boolean =>
  element?.matches('button:focus-visible, a:focus-visible, [role]:focus-visible') === true;

export const isEditableElement = (element: Element | null): element is HTMLElement =>
  element instanceof HTMLInputElement ||
  element instanceof HTMLTextAreaElement ||
  (element instanceof HTMLElement && element.isContentEditable === true);

/** Hides the keyboard when the field that holds it lies inside the element; says whether it did. */
export function dismissKeyboardWithin(element: Element | null): boolean {
  const focused = document.activeElement;
  if (!useKeyboardStore.getState().open || !isEditableElement(focused) || !element?.contains(focused)) return false;
  focused.blur();
  return true;
}
