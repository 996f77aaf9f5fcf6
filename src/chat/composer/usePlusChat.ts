import { useEffect, useRef } from 'react';
import type { SendTarget } from '@/conversations/buildMessages';
import type { ChatSubject } from '@/conversations/useChatSubject';
import { subscribeCameraHandoff, takeCameraHandoff } from '@/media/cameraRestore';
import { useImageSendFlow } from './ImageSendSheet';
import { type PlusChat, sendCaptured } from './plusActions';

/** What the plus panel's actions need of the chat they send to. */
export function usePlusChat(subject: ChatSubject, target: SendTarget, onSent: () => void) {
  const { open, element } = useImageSendFlow(target, { onSent });
  const chat: PlusChat = { subject, target, openImages: open, onSent };
  const latest = useRef(chat);
  useEffect(() => {
    latest.current = chat;
  });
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
