import { ArrowUp, Plus } from 'lucide-react';
import { useRef, useState } from 'react';
import type { SendTarget } from '@/conversations/buildMessages';
import { sendChatMessage } from '@/conversations/sendChatMessage';
import { reportTyping } from '@/conversations/typing';
import type { ChatSubject } from '@/conversations/useChatSubject';
import { tMobile } from '@/i18n/i18n';
import { IconButton } from '@/ui/IconButton';
import './chatComposerArea.css';
import { PlusPanel } from './PlusPanel';
import { plusPanelEntries, runPlusAction } from './plusActions';
import { usePlusChat } from './usePlusChat';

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
  const [showsPlus, setShowsPlus] = useState(false);
  const { chat, imageSheet } = usePlusChat(target, onSent);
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
        <IconButton label={tMobile('panels.plusPanel')} pressed={showsPlus} onClick={() => setShowsPlus(!showsPlus)}>
          <Plus className="vq-icon" />
        </IconButton>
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
      {showsPlus && (
        <div className="vq-pslot" data-vq-role="pslot">
          <PlusPanel
            entries={plusPanelEntries()}
            onSelect={(entry) => {
              setShowsPlus(false);
              void runPlusAction(entry, chat);
            }}
          />
        </div>
      )}
      {imageSheet}
    </footer>
  );
}
