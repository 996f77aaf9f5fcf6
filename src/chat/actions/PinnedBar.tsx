import { CornerDownRight, List, PinOff } from 'lucide-react';
import { useMemo } from 'react';
import { useTranslation } from 'react-i18next';
import { MessageBubble } from '@/chat/bubbles/MessageBubble';
import { MOBILE_NS } from '@/i18n/i18n';
import type { ImMessage } from '@/im/types';
import { senderDisplayName } from '@/messages/senderName';
import { useMessageSummary } from '@/messages/summary';
import { BACK_PRIORITY, useBackHandler } from '@/mobile/shell/frame/backHandlers';
import { useSelfUserID } from '@/store/useUserStore';
import { BottomBar } from '@/ui/BottomBar';
import { Button } from '@/ui/Button';
import { IconButton } from '@/ui/IconButton';
import { Spinner } from '@/ui/Spinner';
import { TopBar } from '@/ui/TopBar';
import './pinnedBar.css';
import { type MessageMenuContext, openMessageMenu } from './messageMenu';
import { canUnpin } from './messageRules';
import { parsePinnedMessage, pinnedBarSegments, pinnedBarTitleOf, pinnedListTitle, pinPreviewText } from './pinHelpers';
import { type PinnedMessage, unpinAllWithConfirm } from './pins';

// The bar

interface PinnedBarProps {
  /** the one that is shown */
  pin: PinnedMessage;
  index: number;
  count: number;
  isGroup: boolean;
  /** the message as it stands in the chat, when it is loaded */
  live?: ImMessage;
  /** its message is being looked for */
  locating: boolean;
  onLocate: () => void;
  onOpenList: () => void;
  /** for the only pin, when the user may take it away; else the button opens the list */
  onUnpin?: () => void;
}

function usePinSummary({ pin, live, isGroup }: Pick<PinnedBarProps, 'pin' | 'live' | 'isGroup'>): string {
  const { messageContent } = pin;
  const stored = useMemo(() => parsePinnedMessage({ messageContent }), [messageContent]);
  const message = live ?? stored;
  const body = useMessageSummary(message);
  return pinPreviewText({
    isGroup,
    senderName: message ? senderDisplayName(message) : pin.senderName,
    body,
  });
}

/** One pinned message over the chat; a tap shows its place and goes on to the one before it. */
export function PinnedBar(props: PinnedBarProps) {
  const { index, count, locating, onLocate, onOpenList, onUnpin } = props;
  const { t } = useTranslation(MOBILE_NS);
  const summary = usePinSummary(props);
  const { key, values } = pinnedBarTitleOf(index, count);
  const title = t(key, values);
  const { segments, active } = pinnedBarSegments(index, count);
  return (
    <div className="vq-pinbar" data-vq-role="pinned-bar">
      <button
        type="button"
        className="vq-pinbar__open"
        aria-label={title + t('pinned.separator') + summary}
        aria-disabled={locating}
        onClick={onLocate}
      >
        <span className="vq-pinbar__marks" aria-hidden="true">
          {Array.from({ length: segments }, (_, segment) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a mark is its place
            <i key={segment} data-active={segment === active ? 'true' : undefined} />
          ))}
        </span>
        <span className="vq-pinbar__main">
          <span className="vq-pinbar__title">{title}</span>
          <span className="vq-pinbar__text vq-cut">{summary}</span>
        </span>
        {locating && (
          <span role="status">
            <Spinner size="sm" />
            <span className="vq-sr-only">{t('pinned.locating')}</span>
          </span>
        )}
      </button>
      <IconButton label={t(onUnpin ? 'pinned.unpinCurrent' : 'pinned.openList')} onClick={onUnpin ?? onOpenList}>
        {onUnpin ? <PinOff className="vq-icon" /> : <List className="vq-icon" />}
      </IconButton>
    </div>
  );
}

// All pinned messages

interface PinnedListProps {
  menu: MessageMenuContext;
  liveOf: (messageID: string) => ImMessage | undefined;
  onJump: (pin: PinnedMessage) => void;
  onClose: () => void;
}

function PinnedListRow({ pin, menu, liveOf, onJump }: Omit<PinnedListProps, 'onClose'> & { pin: PinnedMessage }) {
  const { t } = useTranslation(MOBILE_NS);
  const selfUserID = useSelfUserID();
  const message = liveOf(pin.messageID) ?? parsePinnedMessage(pin);
  const { kind, groupID } = menu.subject;
  const isSelf = (message?.sendID || pin.senderID) === selfUserID;
  const jump = (
    <IconButton label={t('pinJumpToMessage')} onClick={() => onJump(pin)}>
      <CornerDownRight className="vq-icon" />
    </IconButton>
  );
  return (
    <li className="vq-pinlist__row" data-self={isSelf ? 'true' : undefined}>
      {isSelf && jump}
      <div className="vq-pinlist__bubble">
        {message && (
          <MessageBubble
            message={message}
            layout={{ isSelf, isGroupChat: kind === 'group', isGroupHead: true, isGroupTail: true }}
            conversationKind={kind}
            selfUserID={selfUserID}
            groupID={groupID}
            onLongPressMessage={(pressed, bubble) => void openMessageMenu(menu, [pressed], bubble, 'pinnedList')}
          />
        )}
      </div>
      {!isSelf && jump}
    </li>
  );
}

/** Lies over the chat. */
export function PinnedListLayer(props: PinnedListProps) {
  const { menu, onClose } = props;
  const { pins, subject, groupManager } = menu;
  const { t } = useTranslation(MOBILE_NS);
  useBackHandler(BACK_PRIORITY.overlay - 10, onClose);
  const { key, values } = pinnedListTitle(pins.length);
  const title = t(key, values);
  const unpinThem = async () => {
    if (await unpinAllWithConfirm(subject.conversationID, pins.length)) onClose();
  };
  return (
    <section className="vq-pinlist" aria-label={title} data-vq-role="pinned-list">
      <TopBar back onBack={onClose} title={title} />
      <ul className="vq-scroll vq-pinlist__rows">
        {pins.map((pin) => (
          <PinnedListRow key={pin.messageID} pin={pin} {...props} />
        ))}
      </ul>
      {canUnpin(subject.kind, groupManager) && (
        <BottomBar variant="actions">
          <Button variant="secondary" size="lg" onClick={() => void unpinThem()}>
            {t('unpinAllAction')}
          </Button>
        </BottomBar>
      )}
    </section>
  );
}
