import { X } from 'lucide-react';
import { useCallback, useMemo, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { collectWithToast, forwardWithPicker } from '@/chat/actions/forward';
import { selectionForwardability } from '@/chat/actions/forwardability';
import { MultiSelectBar } from '@/chat/actions/MultiSelectBar';
import { isSelectableMessage } from '@/chat/actions/messageRules';
import { deleteMessagesWithConfirm } from '@/conversations/deleteMessages';
import { MOBILE_NS } from '@/i18n/i18n';
import type { ImMessage } from '@/im/types';
import { countMessages } from '@/messages/messageMedia';
import { BACK_PRIORITY, useBackHandler } from '@/mobile/shell/frame/backHandlers';
import { useReloadHold } from '@/store/reloadHold';
import { IconButton } from '@/ui/IconButton';
import { TopBar } from '@/ui/TopBar';
import type { RowSelection } from './MessageRow';

interface SelectionOptions {
  conversationID: string;
  /** what the chat shows, oldest first */
  messages: readonly ImMessage[];
  /** by the first picture of each group: they are selected together */
  imageGroups: ReadonlyMap<string, ImMessage[]>;
  privileged: boolean;
}

const idOf = ({ clientMsgID }: ImMessage) => clientMsgID;

/** Several messages that are chosen in the list and dealt with at once. */
export function useMessageSelection({ conversationID, messages, imageGroups, privileged }: SelectionOptions) {
  const { t } = useTranslation(MOBILE_NS);
  const [selected, setSelected] = useState<ReadonlySet<string>>();
  const end = useCallback(() => setSelected(undefined), []);
  useBackHandler(BACK_PRIORITY.keyboard - 10, end, selected !== undefined);
  useReloadHold(selected !== undefined);

  const start = (first: readonly ImMessage[]) => setSelected(new Set(first.filter(isSelectableMessage).map(idOf)));
  const onToggle = useCallback(
    (message: ImMessage) => {
      const ids = (imageGroups.get(message.clientMsgID) ?? [message]).map(idOf);
      setSelected((before = new Set()) => {
        const next = new Set(before);
        for (const id of ids) if (!next.delete(id)) next.add(id);
        return next;
      });
    },
    [imageGroups],
  );
  const rows = useMemo<RowSelection | undefined>(
    () => selected && { selected, onToggle, canSelect: isSelectableMessage },
    [selected, onToggle],
  );
  if (!selected) return { start };

  const chosen = messages.filter(({ clientMsgID }) => selected.has(clientMsgID));
  /** Others may have been chosen while these were on their way. */
  const endThis = () => setSelected((current) => (current === selected ? undefined : current));
  const endAfter = async (action: Promise<boolean>) => {
    if (await action) endThis();
  };
  return {
    start,
    rows,
    topBar: (
      <TopBar
        size="chat"
        title={t('uirChatSelectedCount', { v1: countMessages(chosen, imageGroups) })}
        right={
          <IconButton label={t('cancel')} onClick={end}>
            <X className="vq-icon" />
          </IconButton>
        }
      />
    ),
    bottomBar: (
      <MultiSelectBar
        count={chosen.length}
        forwardability={selectionForwardability(chosen, privileged)}
        onForward={() => void endAfter(forwardWithPicker(chosen))}
        onMergeForward={() => void endAfter(forwardWithPicker(chosen, { merge: true }))}
        onCollect={() => void collectWithToast(chosen).then(endThis)}
        onDelete={() => void endAfter(deleteMessagesWithConfirm(conversationID, chosen, privileged))}
      />
    ),
  };
}
