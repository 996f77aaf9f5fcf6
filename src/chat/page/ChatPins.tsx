import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { MessageMenuContext } from '@/chat/actions/messageMenu';
import { canUnpin } from '@/chat/actions/messageRules';
import { PinnedBar, PinnedListLayer } from '@/chat/actions/PinnedBar';
import { previousPinIndex } from '@/chat/actions/pinHelpers';
import { type PinnedMessage, unpinWithToast } from '@/chat/actions/pins';
import type { LocateOutcome } from '@/conversations/history';
import { MOBILE_NS, tMobile } from '@/i18n/i18n';
import type { ImMessage } from '@/im/types';
import { showToast } from '@/ui/feedback';
import { InlineNotice } from '@/ui/InlineNotice';

interface ChatPinsProps {
  menu: MessageMenuContext;
  /** the last load failed */
  isFailed: boolean;
  onReload: () => void;
  /** what the chat has loaded */
  messages: readonly ImMessage[];
  /** shows a message in its place, or says that it failed */
  find: (clientMsgID: string) => Promise<LocateOutcome>;
}

/** The pinned messages over a chat, and the list of them all. */
export function ChatPins({ menu, isFailed, onReload, messages, find }: ChatPinsProps) {
  const { pins, subject, groupManager } = menu;
  const { conversationID, kind, readOnlyGroup } = subject;
  const { t } = useTranslation(MOBILE_NS);
  const count = pins.length;
  /** Where the person has got to; with another number of pins they begin at the newest again. */
  const [chosen, setChosen] = useState({ index: -1, count });
  const [locating, setLocating] = useState(false);
  const [isListOpen, setIsListOpen] = useState(false);

  const index = chosen.count === count && chosen.index >= 0 ? Math.min(chosen.index, count - 1) : count - 1;
  const pin = pins[index];
  if (!pin) {
    if (isListOpen) setIsListOpen(false);
    if (!isFailed || readOnlyGroup) return null;
    return (
      <div className="vq-chatp__notice">
        <InlineNotice tone="danger" text={t('uirPinnedLoadFailed')} action={{ label: t('retry'), onPress: onReload }} />
      </div>
    );
  }

  const liveOf = (messageID: string) => messages.find(({ clientMsgID }) => clientMsgID === messageID);
  const jumpTo = async (target: PinnedMessage): Promise<LocateOutcome> => {
    setLocating(true);
    const outcome = await find(target.messageID);
    setLocating(false);
    return outcome;
  };
  const goOn = async () => {
    if (locating) return;
    const outcome = await jumpTo(pin);
    if (outcome === 'found') setChosen({ index: previousPinIndex(index, count), count });
    // Cleared, deleted for oneself or older than one's membership: the list has the text, and the others keep the pin.
    if (outcome === 'missing') setIsListOpen(true);
  };
  const jumpFromList = async (target: PinnedMessage) => {
    setIsListOpen(false);
    if ((await jumpTo(target)) === 'missing') showToast(tMobile('quoteMsgNotInHistory'), 'info');
  };
  /** The chat's composer, which the list lies over, takes the message. */
  const editBelow = (message: ImMessage) => {
    setIsListOpen(false);
    menu.onEdit(message);
  };
  const unpin = () =>
    void unpinWithToast(conversationID, pin.messageID, { confirmFirst: true, publicPin: pin.pinType === 1 });

  return (
    <>
      <PinnedBar
        pin={pin}
        index={index}
        count={count}
        isGroup={kind === 'group'}
        live={liveOf(pin.messageID)}
        locating={locating}
        onLocate={() => void goOn()}
        onOpenList={() => setIsListOpen(true)}
        onUnpin={count === 1 && canUnpin(kind, groupManager) ? unpin : undefined}
      />
      {isListOpen && (
        <PinnedListLayer
          menu={{ ...menu, onEdit: editBelow }}
          liveOf={liveOf}
          onJump={(target) => void jumpFromList(target)}
          onClose={() => setIsListOpen(false)}
        />
      )}
    </>
  );
}
