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

type TextField = HTMLInputElement | HTMLTextAreaElement;

/** The composer's text is kept as a draft, and what was searched for is soon typed again. */
const LOSES_NOTHING = '[type="search"], [data-vq-role="composer-input"], [type="checkbox"]';

const isAtRisk = (element: unknown): element is TextField =>
  (element instanceof HTMLInputElement || element instanceof HTMLTextAreaElement) && !element.matches(LOSES_NOTHING);

/** Fields of any page that somebody has typed into. */
const typedFields = new Set<TextField>();

function noteTyping({ target }: Event): void {
  if (isAtRisk(target)) typedFields.add(target);
}

if (typeof document !== 'undefined') document.addEventListener('input', noteTyping, true);

function hasTypedText(): boolean {
  for (const field of typedFields) if (!field.isConnected) typedFields.delete(field);
  return [...typedFields].some((field) => field.value !== '');
}

/** Whoever leaves an empty field fetches what belongs into it from another app. */
const isFillingIn = () => typeof document !== 'undefined' && isAtRisk(document.activeElement);

export const isReloadHeld = () => holders > 0 || isFillingIn() || hasTypedText();

/** Holds the reload while `active`. Typed text does so by itself: this is for what was chosen, or is used in another app. */
export function useReloadHold(active: boolean): void {
  useEffect(() => (active ? holdReload() : undefined), [active]);
}
