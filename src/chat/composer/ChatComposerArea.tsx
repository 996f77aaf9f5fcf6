/*
 * Puts the writing area of a chat together: the text field, the voice mode, the emoji and plus
 * panels, and the bars for answers and edits. The text lives in the input and is reached through a
 * ref, while the answered and the edited message belong to the parent, which is asked by callback
 * to drop them. Text goes from the field to `useTextSend`; stickers and files go through `chat`
 * from `usePlusChat`. Panel, voice wish and emoji tab are state kept here, for one conversation at
 * a time.
 */
import { Keyboard, Mic, Plus, Smile } from 'lucide-react';
import { type Ref, useEffect, useImperativeHandle, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { useTranslation } from 'react-i18next';
import { useLatest } from '@/base/useLatest';
import type { SendTarget } from '@/conversations/buildMessages';
import { noteReply, replyOfDraft } from '@/conversations/draftContext';
import { flushAllDrafts } from '@/conversations/draftSaver';
import { reportTyping } from '@/conversations/typing';
import type { ChatSubject } from '@/conversations/useChatSubject';
import { TEXT_MAX } from '@/format/text';
import { MOBILE_NS } from '@/i18n/i18n';
import type { ImMessage } from '@/im/types';
import { hasScreenKeyboard, isReachedByKeyboard } from '@/mobile/shell/frame/keyboardStores';
import { usePageContext } from '@/mobile/shell/frame/pageContext';
import { useReloadHold } from '@/store/reloadHold';
import './chatComposerArea.css';
import { ComposerIconButton } from './ComposerIconButton';
import { ComposerInput } from './ComposerInput';
import { type EmojiPanelTab, EmojiStickerPanel } from './EmojiStickerPanel';
import { warmUpEmojiCatalog } from './emojiCatalog';
import { PanelSlot } from './PanelSlot';
import { PlusPanel } from './PlusPanel';
import { sendDropped, sendMedia } from './plusActions';
import { ReadOnlyFooter } from './ReadOnlyFooter';
import { EditBar, ReplyBar } from './ReplyBar';
import { noteEmojiUse } from './recentEmoji';
import { finishEdit } from './unfinishedEdits';
import { useComposerDraft } from './useComposerDraft';
import type { ComposerInputHandle } from './useComposerText';
import { useDroppedFiles } from './useDroppedFiles';
import { useMentions } from './useMentions';
import { usePanelSwitch } from './usePanelSwitch';
import { usePlusChat } from './usePlusChat';
import { useTextSend } from './useTextSend';
import { VoiceInput } from './VoiceInput';

/** The second of two quick taps on the send button hits what has taken its place. */
const DOUBLE_TAP_MS = 400;

export interface ChatComposerHandle {
  /** true when a panel was open */
  closePanel: () => boolean;
  focus: () => void;
}

interface ChatComposerAreaProps {
  ref?: Ref<ChatComposerHandle>;
  subject: ChatSubject;
  target: SendTarget;
  /** the message that is answered */
  replyTo?: ImMessage;
  onCancelReply: () => void;
  /** The draft was changed elsewhere, and answers this message now. */
  onDraftReply: (replyTo: ImMessage | undefined) => void;
  /** the message whose text is changed; wins over `replyTo` */
  editing?: ImMessage;
  onCancelEdit: () => void;
  /** called when something was sent: the chat shows its newest end */
  onSent: () => void;
  onPanelChange: (open: boolean) => void;
}

function Composer(props: ChatComposerAreaProps) {
  const { subject, target, replyTo, onCancelReply, onDraftReply, editing, onCancelEdit, onSent, onPanelChange } = props;
  const { conversationID } = target;
  const { t } = useTranslation(MOBILE_NS);
  const { active } = usePageContext();
  const input = useRef<ComposerInputHandle>(null);
  const repliedID = replyTo?.clientMsgID;
  // An answer that was begun earlier, or elsewhere, opens no keyboard.
  const knownReplyID = useRef(repliedID);
  const draft = useComposerDraft(conversationID, input, {
    editing,
    onBegin: () => noteReply(conversationID, replyTo),
    onFollow: () => {
      const answered = replyOfDraft(conversationID);
      // Noted before the parent is told, so that the effect on `repliedID` finds the ID already
      // known and does not take the focus for a change made elsewhere.
      knownReplyID.current = answered?.clientMsgID;
      if (answered?.clientMsgID !== repliedID) onDraftReply(answered);
    },
  });
  const { panel, toggle, close, onInputFocus } = usePanelSwitch(input);
  const { chat, imageSheet } = usePlusChat({ subject, target, input, onSent });
  // Kept here because the panel is unmounted when it closes; opened again, it shows the same tab.
  const [emojiTab, setEmojiTab] = useState<EmojiPanelTab>('emoji');
  // Only a wish: an answer or edit hides the voice mode without clearing it, so it comes back once
  // that is over, unless a panel was toggled meanwhile.
  const [wantsVoice, setWantsVoice] = useState(false);
  /** Answers and edits are written. */
  const isVoiceMode = wantsVoice && !replyTo && !editing;
  // Answers and edits call nobody.
  const offerMembers = useMentions(conversationID, replyTo || editing ? undefined : subject.groupID, input);
  const isPanelOpen = panel !== undefined;
  // Minus infinity lets the plus button work before anything was sent.
  const sentAt = useRef(Number.NEGATIVE_INFINITY);
  useReloadHold(Boolean(replyTo || editing || imageSheet));
  const takeFiles = (files: File[]) => void sendDropped(chat, files);
  // Files are not taken while the page is inactive or an image sheet is open.
  useDroppedFiles(active && !imageSheet, takeFiles);

  // Without a dependency list the handle is renewed on each render, so it holds the current
  // `close`.
  useImperativeHandle(props.ref, () => ({ closePanel: close, focus: () => input.current?.focus() }));
  useEffect(() => warmUpEmojiCatalog(), []);
  useEffect(() => {
    if (repliedID && repliedID !== knownReplyID.current) input.current?.focus();
    // Runs for a cancelled answer too, which resets the ID: answering the same message again then
    // takes the focus again.
    knownReplyID.current = repliedID;
  }, [repliedID]);
  // At a desk one writes at once; on a phone the keyboard would cover the messages.
  useEffect(() => {
    if (active && !hasScreenKeyboard() && !isReachedByKeyboard(document.activeElement)) input.current?.focus();
  }, [active]);
  // The effect below must depend on `isPanelOpen` alone. With the callback as a dependency, a
  // parent passing a new function on each render would hear false and true every time.
  const reportPanel = useLatest(onPanelChange);
  useEffect(() => {
    if (!isPanelOpen) return;
    reportPanel.current(true);
    // Going from emoji to plus reports nothing, as a panel stays open; unmounting with an open
    // panel does report false.
    return () => reportPanel.current(false);
  }, [isPanelOpen]);
  useEffect(() => {
    if (!active) return;
    // Runs when the page becomes inactive, when the conversation changes and on unmount. The
    // closure still holds the old `conversationID`, so typing ends in the chat that was left.
    return () => {
      reportTyping(conversationID, false);
      void flushAllDrafts();
    };
  }, [conversationID, active]);

  const send = useTextSend({ target, draft, replyTo, onCancelReply, editing, onCancelEdit, onSent });
  const togglePanel = (wanted: 'emoji' | 'plus') => {
    // Only a field that is there can keep the focus.
    flushSync(() => setWantsVoice(false));
    toggle(wanted);
  };
  const togglePlus = () => {
    // A tap 150 ms after sending is ignored, one after 500 ms opens the panel.
    if (performance.now() - sentAt.current > DOUBLE_TAP_MS) togglePanel('plus');
  };
  const toggleVoice = () => {
    close();
    // An answer or edit forces the text field, so both have to go or the voice mode would not
    // appear.
    onCancelReply();
    onCancelEdit();
    // Phones open the keyboard only for a field that takes the focus during the tap, and a hidden one takes none.
    flushSync(() => setWantsVoice(!isVoiceMode));
    // `isVoiceMode` is still the value from before the flush: true means that the text field has
    // just come back and can take the focus.
    if (isVoiceMode) input.current?.focus();
  };
  const cancelEdit = () => {
    // Closing the bar also ends the edit in the store of unfinished ones; `toggleVoice` only asks
    // the parent to drop it.
    if (editing) finishEdit(editing);
    onCancelEdit();
  };
  const replyBar = replyTo && <ReplyBar message={replyTo} groupID={subject.groupID} onClose={onCancelReply} />;
  return (
    <footer className="vq-cmp">
      <ComposerInput
        ref={input}
        initialDraft={draft.initialDraft}
        maxChars={TEXT_MAX}
        placeholder={subject.kind === 'saved' ? t('uirChatComposerHintSelf') : undefined}
        notice={draft.localOnly ? t('uirChatDraftLocalOnly') : undefined}
        above={editing ? <EditBar onClose={cancelEdit} /> : replyBar}
        left={
          <ComposerIconButton
            label={t(isVoiceMode ? 'uirChatVoiceModeOff' : 'uirChatVoiceModeOn')}
            active={false}
            onClick={toggleVoice}
          >
            {isVoiceMode ? <Keyboard className="vq-icon" /> : <Mic className="vq-icon" />}
          </ComposerIconButton>
        }
        instead={isVoiceMode && <VoiceInput chat={chat} />}
        inside={
          <ComposerIconButton
            label={t('stickerEmojiTab')}
            active={panel === 'emoji'}
            onClick={() => togglePanel('emoji')}
          >
            <Smile className="vq-icon" />
          </ComposerIconButton>
        }
        right={
          <ComposerIconButton label={t('panels.plusPanel')} active={panel === 'plus'} onClick={togglePlus}>
            <Plus className="vq-icon" />
          </ComposerIconButton>
        }
        onFocus={onInputFocus}
        onPasteFiles={takeFiles}
        onDraftChange={draft.keepText}
        onEdit={offerMembers}
        onType={() => !editing && reportTyping(conversationID, true)}
        onSend={(content) => {
          // Taken at the tap itself; `send` is not awaited, so a slow sending does not lengthen
          // the pause in `togglePlus`.
          sentAt.current = performance.now();
          void send(content);
        }}
      />
      {panel && (
        <PanelSlot label={t(panel === 'emoji' ? 'panels.emojiPanel' : 'panels.plusPanel')}>
          {panel === 'plus' && <PlusPanel chat={chat} onClose={close} />}
          {panel === 'emoji' && (
            <EmojiStickerPanel
              tab={emojiTab}
              onTabChange={setEmojiTab}
              onEmoji={(emoji) => {
                // Goes in through the handle, so the panel needs to know nothing of the caret or
                // the text.
                input.current?.insertText(emoji);
                noteEmojiUse(emoji);
              }}
              onBackspace={() => input.current?.deleteBackward()}
              onSticker={(sticker) => void sendMedia(chat, { kind: 'sticker', sticker })}
            />
          )}
        </PanelSlot>
      )}
      {imageSheet}
    </footer>
  );
}

/** All that lies below the messages of a chat: writing, or why one cannot. */
export function ChatComposerArea(props: ChatComposerAreaProps) {
  const { composeMode, composeBlocked, peerID } = props.subject;
  // The read-only footer comes before the block: a chat that is both still shows its reason.
  if (composeMode.mode !== 'normal') return <ReadOnlyFooter mode={composeMode} peerID={peerID} />;
  if (composeBlocked) return null;
  // The key gives each conversation a Composer of its own. Without it the refs, the voice wish and
  // the open panel would carry over to the next chat.
  return <Composer key={props.target.conversationID} {...props} />;
}
