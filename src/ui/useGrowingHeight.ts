import { type RefObject, useLayoutEffect } from 'react';

/** Lets a text area grow with its text; the styles say how far. */
export function useGrowingHeight(area: RefObject<HTMLElement | null>, text: string, isOn = true) {
  // biome-ignore lint/correctness/useExhaustiveDependencies: the height follows the text
  useLayoutEffect(() => {
    const element = area.current;
    if (!element || !isOn) return;
    element.style.height = 'auto';
    element.style.height = `${element.scrollHeight}px`;
  }, [area, text, isOn]);
}
