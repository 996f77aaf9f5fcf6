import { useState } from 'react';
import type { ImMessage } from '@/im/types';
import { messagePreviewText } from '@/messages/previewText';
import { senderDisplayName } from '@/messages/senderName';
import { rowKindOf } from './listedMessages';

interface ArrivalVoiceProps {
  /** the newest message of the chat, once it is loaded */
  newest: ImMessage | undefined;
  selfID: string;
}

/** Lets screen readers say what others write while the chat is open. */
export function ArrivalVoice({ newest, selfID }: ArrivalVoiceProps) {
  const [atOpening] = useState(newest?.clientMsgID);
  const isArrival = newest && newest.clientMsgID !== atOpening && newest.sendID !== selfID;
  return (
    <div className="vq-sr-only" aria-live="polite">
      {isArrival && (
        <p key={newest.clientMsgID}>
          {rowKindOf(newest) === 'bubble' && `${senderDisplayName(newest)}: `}
          {messagePreviewText(newest)}
        </p>
      )}
    </div>
  );
}
