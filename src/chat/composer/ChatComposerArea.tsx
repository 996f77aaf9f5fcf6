import { ArrowUp } from 'lucide-react';
import { useRef, useState } from 'react';
import type { SendTarget } from '@/conversations/buildMessages';
import { sendChatMessage } from '@/conversations/sendChatMessage';
import { reportTyping } from '@/conversations/typing';
import type { ChatSubject } from '@/conversations/useChatSubject';
import { tMobile } from '@/i18n/i18n';
import './chatComposerArea.css';

export interface ChatComposerAreaProps {
  subject: ChatSubject;
  target: SendTarget;
  /** called when something was sent: the chat shows its newest end */
  onSent: () => void;
}

/** Writes into a chat. */
export function ChatComposerArea({ subject, target, onSent }: ChatComposerAreaProps) {
  const input = useRef<HTMLTextAreaElement>(null);
  const [hasText, setHasText] = useState(false);
  if (subject.composeBlocked) return null;

  const send = async () => {
    const text = input.current?.value.trim();
    if (!input.current || !text) return;
    input.current.value = '';
    setHasText(false);
    reportTyping(target.conversationID, false);
    await sendChatMessage(target, { kind: 'text', text });
    onSent();
  };

  return (
    <footer className="vq-cmp">
      <div className="vq-cmp__row">
        <div className="vq-cmp__box">
          <textarea
            ref={input}
            rows={1}
            className="vq-cmp__text"
            data-vq-role="composer-input"
            aria-label={tMobile('uirChatComposerHint')}
            placeholder={tMobile('uirChatComposerHint')}
            onInput={(event) => {
              setHasText(event.currentTarget.value.trim() !== '');
              reportTyping(target.conversationID, true);
            }}
          />
        </div>
        {hasText && (
          <button
            type="button"
            className="vq-cmp__send"
            data-vq-role="composer-send"
            aria-label={tMobile('send')}
            onMouseDown={(event) => event.preventDefault()}
            onClick={() => void send()}
          >
            <ArrowUp className="vq-icon" />
          </button>
        )}
      </div>
    </footer>
  );
}
