import { useState } from 'react';
import { serverNow } from '@/base/serverClock';
import type { ImMessage } from '@/im/types';
import { messagePreviewText } from '@/messages/previewText';
import { senderDisplayName } from '@/messages/senderName';
import { rowKindOf } from './listedMessages';

interface ArrivalVoiceProps {
  /** oldest first, down to the newest of the chat; nothing while that one is not loaded */
  messages: readonly ImMessage[];
  selfID: string;
}

/** What came before them has been read out. */
const SPOKEN_MAX = 10;

function spokenText(message: ImMessage): string {
  const preview = messagePreviewText(message);
  return rowKindOf(message) === 'bubble' ? `${senderDisplayName(message)}: ${preview}` : preview;
}

/** Lets screen readers say what others write while the chat is open, also when several messages come at once. */
export function ArrivalVoice({ messages, selfID }: ArrivalVoiceProps) {
  const [openedAt] = useState(() => Math.max(serverNow(), messages.at(-1)?.sendTime ?? 0));
  const arrivals = messages
    .slice(-SPOKEN_MAX)
    .filter(({ sendTime, sendID }) => sendTime > openedAt && sendID !== selfID);
  return (
    <div className="vq-sr-only" aria-live="polite">
      {arrivals.map((message) => (
        <p key={message.clientMsgID}>{spokenText(message)}</p>
      ))}
    </div>
  );
}
