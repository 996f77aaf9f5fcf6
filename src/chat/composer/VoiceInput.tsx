import { HoldToTalkBar } from '@/chat/voice/HoldToTalkBar';
import { useVoiceRecorder } from '@/chat/voice/useVoiceRecorder';
import { showVoiceFailure } from '@/chat/voice/voiceFailure';
import { tMobile } from '@/i18n/i18n';
import { showToast } from '@/ui/feedback';
import { type PlusChat, sendMedia } from './plusActions';

/** In the place of the text: what is said while it is held goes into the chat. */
export function VoiceInput({ chat }: { chat: PlusChat }) {
  const recorder = useVoiceRecorder({
    onComplete: (recording) => void sendMedia(chat, { kind: 'voice', ...recording }),
    onTooShort: () => showToast(tMobile('uirChatVoiceTooShort'), 'error'),
    onFailure: showVoiceFailure,
    onPermissionJustGranted: () => showToast(tMobile('uirChatVoiceMicGranted'), 'info'),
  });
  return <HoldToTalkBar recorder={recorder} />;
}
