import type { KeyboardEvent } from 'react';

const BUBBLE = '[data-vq-role="message-bubble"]';

/**
 * Up and down lead from message to message, Enter opens the menu of one. A bubble can be focused only once the
 * keyboard has come to it: a tap must not put a ring around it.
 */
export function moveAmongMessages(event: KeyboardEvent<HTMLElement>): void {
  const { key, currentTarget: list, target } = event;
  if (key === 'Enter' && target instanceof HTMLElement && target.matches(`${BUBBLE}:not([role])`)) {
    event.preventDefault();
    target.dispatchEvent(new MouseEvent('contextmenu', { bubbles: true, cancelable: true }));
  }
  if (key !== 'ArrowUp' && key !== 'ArrowDown') return;
  const bubbles = [...list.querySelectorAll<HTMLElement>(BUBBLE)];
  const current = bubbles.findIndex((bubble) => bubble.contains(document.activeElement));
  const next = current < 0 ? bubbles.at(-1) : bubbles[current + (key === 'ArrowUp' ? -1 : 1)];
  if (!next) return;
  event.preventDefault();
  if (!next.hasAttribute('tabindex')) next.tabIndex = -1;
  next.focus();
}
