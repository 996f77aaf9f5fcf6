import { Keyboard, Mic, Plus, Smile } from 'lucide-react';
import { type Ref, useEffect, useImperativeHandle, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { useTranslation } from 'react-i18next';
import { HoldToTalkBar } from '@/chat/voice/HoldToTalkBar';
import { useVoiceRecorder } from '@/chat/voice/useVoiceRecorder';
import { showVoiceFailure } from '@/chat/voice/voiceFailure';
import type { SendTarget } from '@/conversations/buildMessages';
import { flushAllDrafts } from '@/conversations/draftSaver';
import { type EditResult, editChatMessage } from '@/conversations/messageChanges';
import { sendChatMessage } from '@/conversations/sendChatMessage';
import { reportTyping } from '@/conversations/typing';
import type { ChatSubject } from '@/conversations/useChatSubject';
import { TEXT_MAX } from '@/format/text';
import { MOBILE_NS, t as text, tMobile } from '@/i18n/i18n';
import type { ImMessage } from '@/im/types';
import { usePageContext } from '@/mobile/shell/frame/pageContext';
import { useReloadHold } from '@/store/reloadHold';
import { showToast } from '@/ui/feedback';
import './chatComposerArea.css';
import { ComposerIconButton } from './ComposerIconButton';
import { ComposerInput } from './ComposerInput';
import { type EmojiPanelTab, EmojiStickerPanel } from './EmojiStickerPanel';
import { PanelSlot } from './PanelSlot';
import { PlusPanel } from './PlusPanel';
import { sendDropped, sendMedia } from './plusActions';
import { ReadOnlyFooter } from './ReadOnlyFooter';
import { EditBar, ReplyBar } from './ReplyBar';
import { noteEmojiUse } from './recentEmoji';
import { finishEdit, keepEdit, useComposerDraft } from './useComposerDraft';
import type { ComposerInputHandle } from './useComposerText';
import { useDroppedFiles } from './useDroppedFiles';
import { usePanelSwitch } from './usePanelSwitch';
import { usePlusChat } from './usePlusChat';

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
  /** the message whose text is changed; wins over `replyTo` */
  editing?: ImMessage;
  onCancelEdit: () => void;
  /** called when something was sent: the chat shows its newest end */
  onSent: () => void;
  onPanelChange: (open: boolean) => void;
}

function showEditResult(result: EditResult): void {
  if (result.ok) showToast(text('composer.editSuccess'), 'success');
  else if (result.reason === 'notEditable') showToast(text('composer.notEditable'), 'error');
  else if (result.reason === 'syncing') showToast(tMobile('chat.retryLater'), 'error');
  else showToast(text('composer.editFailed'), 'error');
}

function Composer(props: ChatComposerAreaProps) {
  const { subject, target, replyTo, onCancelReply, editing, onCancelEdit, onSent, onPanelChange } = props;
  const { conversationID } = target;
  const { t } = useTranslation(MOBILE_NS);
  const { active } = usePageContext();
  const input = useRef<ComposerInputHandle>(null);
  const draft = useComposerDraft(conversationID, input, editing);
  const { panel, toggle, close, onInputFocus } = usePanelSwitch(input);
  const { chat, imageSheet } = usePlusChat(subject, target, onSent);
  const [emojiTab, setEmojiTab] = useState<EmojiPanelTab>('emoji');
  const [wantsVoice, setWantsVoice] = useState(false);
  /** Answers and edits are written. */
  const isVoiceMode = wantsVoice && !replyTo && !editing;
  const recorder = useVoiceRecorder({
    onComplete: (recording) => void sendMedia(chat, { kind: 'voice', ...recording }),
    onTooShort: () => showToast(t('uirChatVoiceTooShort'), 'error'),
    onFailure: showVoiceFailure,
    onPermissionJustGranted: () => showToast(t('uirChatVoiceMicGranted'), 'info'),
  });
  const isPanelOpen = panel !== undefined;
  const sentAt = useRef(Number.NEGATIVE_INFINITY);
  useReloadHold(Boolean(replyTo || editing || imageSheet));
  const takeFiles = (files: File[]) => void sendDropped(chat, files);
  useDroppedFiles(active && !imageSheet, takeFiles);

  useImperativeHandle(props.ref, () => ({ closePanel: close, focus: () => input.current?.focus() }));
  useEffect(() => {
    if (replyTo) input.current?.focus();
  }, [replyTo]);
  const reportPanel = useRef(onPanelChange);
  useEffect(() => {
    if (!isPanelOpen) return;
    reportPanel.current(true);
    return () => reportPanel.current(false);
  }, [isPanelOpen]);
  useEffect(() => {
    if (!active) return;
    return () => {
      reportTyping(conversationID, false);
      void flushAllDrafts();
    };
  }, [conversationID, active]);

  const sendEdit = async (message: ImMessage, content: string) => {
    keepEdit(message, content);
    onCancelEdit();
    const result = await editChatMessage(conversationID, message, content);
    if (result.ok) finishEdit(message);
    showEditResult(result);
  };
  const sendText = async (content: string) => {
    onCancelReply();
    const sending = sendChatMessage(target, { kind: 'text', text: content, quote: replyTo });
    // Kept as a sent text from here on: were the draft still there, it could be sent twice.
    draft.clearSent();
    const result = await sending;
    if (!result.ok) {
      draft.giveBack(content);
      showToast(tMobile('chat.sendFailed'), 'error');
    }
    onSent();
    reportTyping(conversationID, false);
  };

  const togglePanel = (wanted: 'emoji' | 'plus') => {
    setWantsVoice(false);
    toggle(wanted);
  };
  const togglePlus = () => {
    if (performance.now() - sentAt.current > DOUBLE_TAP_MS) togglePanel('plus');
  };
  const toggleVoice = () => {
    close();
    onCancelReply();
    onCancelEdit();
    // Phones open the keyboard only for a field that takes the focus during the tap, and a hidden one takes none.
    flushSync(() => setWantsVoice(!isVoiceMode));
    if (isVoiceMode) input.current?.focus();
  };
  const cancelEdit = () => {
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
        instead={isVoiceMode && <HoldToTalkBar recorder={recorder} />}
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
        onType={() => !editing && reportTyping(conversationID, true)}
        onSend={(content) => {
          sentAt.current = performance.now();
          void (editing ? sendEdit(editing, content) : sendText(content));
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
  const { composeMode, composeBlocked } = props.subject;
  if (composeMode.mode !== 'normal') return <ReadOnlyFooter mode={composeMode} />;
  if (composeBlocked) return null;
  return <Composer key={props.target.conversationID} {...props} />;
}
