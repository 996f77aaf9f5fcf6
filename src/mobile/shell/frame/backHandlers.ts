import { useEffect } from 'react';
import { flushSync } from 'react-dom';
import { AppPlugin } from '@/base/plugins';
import { isAndroidShell } from '@/base/runtime';
import { useLatest } from '@/base/useLatest';
import { usePageContext } from './pageContext';

/** Any number between two levels is allowed. */
export const BACK_PRIORITY = { route: 0, unsaved: 10, keyboard: 50, viewer: 80, call: 90, overlay: 100 } as const;

/** false passes the back on; anything else has handled it */
// biome-ignore lint/suspicious/noConfusingVoidType: a handler that says nothing has handled the back
export type BackHandler = () => boolean | void;

interface Registration {
  priority: number;
  handler: BackHandler;
}

/** In the order of registration. */
let registrations: Registration[] = [];
let onChange = () => {};

function update(next: Registration[]): void {
  registrations = next;
  onChange();
}

/** Calls back whenever a handler comes or goes. */
export function watchBackHandlers(listener: () => void): () => void {
  onChange = listener;
  return () => {
    onChange = () => {};
  };
}

const countLayers = () => registrations.filter(({ priority }) => priority > BACK_PRIORITY.keyboard).length;

/** Whether something lies over the page that a back would close. */
export const isLayerOpen = () => countLayers() > 0;

/** Gives the function that removes this handler again. */
export function registerBackHandler(priority: number, handler: BackHandler): () => void {
  const registration = { priority, handler };
  update([...registrations, registration]);
  return () => update(registrations.filter((other) => other !== registration));
}

/**
 * One press of "back": asks the handlers from the highest priority down, the latest first among equals,
 * until one handles it. `above` leaves out the handlers up to that priority.
 */
export function handleBack(above = Number.NEGATIVE_INFINITY): boolean {
  return registrations
    .filter(({ priority }) => priority > above)
    .reverse()
    .sort((a, b) => b.priority - a.priority)
    .some(({ handler }) => handler() !== false);
}

/** For the back arrow of a page: whether the page asks first whether what was changed there may be lost. */
export const isLeavingAsked = (): boolean =>
  registrations.some(({ priority, handler }) => priority === BACK_PRIORITY.unsaved && handler() !== false);

/** Closes all that lies over the page, as "back" would; what does not close by it stays. */
export function closeLayers(): void {
  // the first "back" may only hide the keyboard
  for (let triesLeft = 2, open = countLayers(); triesLeft > 0 && open > 0; ) {
    // the next layer answers only when the closed one has been taken away
    flushSync(() => handleBack(BACK_PRIORITY.keyboard));
    const left = countLayers();
    // the layer has asked something, and waits for the answer
    if (left > open) return;
    if (left === open) triesLeft -= 1;
    open = left;
  }
}

/** Keeps the handler while the page that uses it is active and `enabled` holds. */
export function useBackHandler(priority: number, handler: BackHandler, enabled = true): void {
  const { active } = usePageContext();
  const latest = useLatest(handler);
  const listening = active && enabled;
  useEffect(() => {
    if (!listening) return;
    return registerBackHandler(priority, () => latest.current());
  }, [priority, listening]);
}

let installed = false;

/** The back button of the phone, in the phone shell. */
export function installBackButton(): void {
  if (!isAndroidShell || installed) return;
  installed = true;
  AppPlugin.addListener('backButton', () => void handleBack()).catch(() => {});
}
