import { useEffect } from 'react';

let holders = 0;

/** Keeps the page from reloading itself while something would be lost by it. Gives the function that releases it. */
export function holdReload(): () => void {
  let held = true;
  holders += 1;
  return () => {
    if (!held) return;
    held = false;
    holders -= 1;
  };
}

/** Fields of any page that somebody has typed into. */
const typedFields = new Set<HTMLInputElement | HTMLTextAreaElement>();

function noteTyping({ target }: Event): void {
  const isField = target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement;
  // The composer's text is kept as a draft, and what was searched for is soon typed again.
  if (isField && !target.matches('[type="search"], [data-vq-role="composer-input"]')) typedFields.add(target);
}

if (typeof document !== 'undefined') document.addEventListener('input', noteTyping, true);

function hasTypedText(): boolean {
  for (const field of typedFields) if (!field.isConnected) typedFields.delete(field);
  return [...typedFields].some((field) => field.value !== '');
}

export const isReloadHeld = () => holders > 0 || hasTypedText();

/** Holds the reload while `active`. Typed text does so by itself: this is for what was chosen, or is used in another app. */
export function useReloadHold(active: boolean): void {
  useEffect(() => (active ? holdReload() : undefined), [active]);
}
