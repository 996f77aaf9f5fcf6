import { type RefObject, useEffect } from 'react';
import { useLatest } from '@/base/useLatest';
import { subscribeCameraHandoff, takeCameraHandoff } from '@/media/cameraRestore';
import { useImageSendFlow } from './ImageSendSheet';
import { type PlusChat, sendCaptured } from './plusActions';
import type { ComposerInputHandle } from './useComposerText';

interface PlusChatOptions extends Pick<PlusChat, 'subject' | 'target' | 'onSent'> {
  input: RefObject<ComposerInputHandle | null>;
}

/** What the plus panel's actions need of the chat they send to. */
export function usePlusChat({ subject, target, input, onSent }: PlusChatOptions) {
  const { open, element } = useImageSendFlow(target, { onSent });
  const replaceText = (text: string) => {
    input.current?.setText(text);
    input.current?.focus();
  };
  const chat: PlusChat = { subject, target, openImages: open, replaceText, onSent };
  const latest = useLatest(chat);
  const { conversationID } = target;
  useEffect(() => {
    const take = () => {
      const handoff = takeCameraHandoff(conversationID);
      if (handoff) void sendCaptured(latest.current, handoff.file);
    };
    take();
    return subscribeCameraHandoff(take);
  }, [conversationID]);
  return { chat, imageSheet: element };
}
