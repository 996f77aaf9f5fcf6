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

export const isReloadHeld = () => holders > 0;

/** Holds the reload while `active`, for pages with typed input that is saved nowhere yet. */
export function useReloadHold(active: boolean): void {
  useEffect(() => (active ? holdReload() : undefined), [active]);
}
