import type { KeyboardEvent } from 'react';

/** These keys press a button; an element that only acts as one has to obey them itself. */
export const isPressKey = (key: string) => key === 'Enter' || key === ' ';

export const onPressKey = (press: () => void) => (event: KeyboardEvent) => {
  if (!isPressKey(event.key)) return;
  event.preventDefault();
  press();
};
