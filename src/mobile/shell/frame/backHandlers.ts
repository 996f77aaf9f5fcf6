import { useEffect, useRef } from 'react';
import { AppPlugin } from '@/base/plugins';
import { isAndroidShell } from '@/base/runtime';
import { usePageContext } from './pageContext';

/** Any number between two levels is allowed. */
export const BACK_PRIORITY = { route: 0, keyboard: 50, viewer: 80, call: 90, overlay: 100 } as const;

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

/** Whether something lies over the page that a back would close. */
export const isLayerOpen = () => registrations.some(({ priority }) => priority > BACK_PRIORITY.keyboard);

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

/** Keeps the handler while the page that uses it is active and `enabled` holds. */
export function useBackHandler(priority: number, handler: BackHandler, enabled = true): void {
  const { active } = usePageContext();
  const latest = useRef(handler);
  useEffect(() => {
    latest.current = handler;
  });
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
