import { type RefObject, useEffect, useState } from 'react';
import { BACK_PRIORITY, useBackHandler } from '@/mobile/shell/frame/backHandlers';
import { hasScreenKeyboard, useKeyboardInsetStore, useKeyboardStore } from '@/mobile/shell/frame/keyboardStores';
import { isLayerReachable } from '@/ui/layerStack';
import type { ComposerInputHandle } from './useComposerText';

type ComposerPanel = 'emoji' | 'plus';

/** A panel that waits for the keyboard goes after this time at the latest. */
const KEYBOARD_RISE_MS = 300;
const NO_KEYBOARD_MS = 800;

/**
 * The panel and the keyboard on the screen take turns below the text: neither goes before the other has its place.
 * With a keyboard on the desk the text keeps the focus, and one writes on beside the open panel.
 */
export function usePanelSwitch(input: RefObject<ComposerInputHandle | null>) {
  const [panel, setPanel] = useState<ComposerPanel>();
  /** the keyboard is about to take the panel's place */
  const [isSwapping, setIsSwapping] = useState(false);
  const isKeyboardOpen = useKeyboardStore(({ open }) => open);
  const isKeyboardUp = useKeyboardInsetStore(
    ({ inset, heightCache }) => isKeyboardOpen && heightCache > 0 && inset >= heightCache - 1,
  );

  const show = (next: ComposerPanel | undefined) => {
    setPanel(next);
    setIsSwapping(false);
  };
  const isOpen = panel !== undefined;
  useBackHandler(BACK_PRIORITY.keyboard, () => show(undefined), isOpen);
  useEffect(() => {
    if (!isOpen) return;
    const onKeyDown = ({ key, isComposing }: KeyboardEvent) => {
      if (key === 'Escape' && !isComposing && !isLayerReachable()) setPanel(undefined);
    };
    document.addEventListener('keydown', onKeyDown, true);
    return () => document.removeEventListener('keydown', onKeyDown, true);
  }, [isOpen]);

  useEffect(() => {
    if (!isSwapping) return;
    const close = () => {
      setPanel(undefined);
      setIsSwapping(false);
    };
    if (isKeyboardUp) {
      const frame = requestAnimationFrame(close);
      return () => cancelAnimationFrame(frame);
    }
    const timer = setTimeout(close, isKeyboardOpen ? KEYBOARD_RISE_MS : NO_KEYBOARD_MS);
    return () => clearTimeout(timer);
  }, [isSwapping, isKeyboardOpen, isKeyboardUp]);

  return {
    panel,
    toggle: (wanted: ComposerPanel) => {
      const isOpen = panel === wanted && !isSwapping;
      if (!hasScreenKeyboard()) {
        show(isOpen ? undefined : wanted);
        input.current?.focus();
      } else if (isOpen) {
        input.current?.focus();
      } else {
        show(wanted);
        input.current?.blur();
      }
    },
    /** true when one was open */
    close: (): boolean => {
      show(undefined);
      return panel !== undefined;
    },
    /** for the input: the keyboard is on its way */
    onInputFocus: () => setIsSwapping(panel !== undefined && hasScreenKeyboard()),
  };
}
