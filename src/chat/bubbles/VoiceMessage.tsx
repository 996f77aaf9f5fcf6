import { MicOff } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { readCssPx } from '@/base/cssValues';
import { clamp } from '@/base/numbers';
import { StickerImage } from '@/chat/stickers/StickerImage';
import { VoiceBubble } from '@/chat/voice/VoiceBubble';
import { resolveImageUrl } from '@/format/mediaUrl';
import { MOBILE_NS, tMobile } from '@/i18n/i18n';
import type { ImMessage } from '@/im/types';
import { type StickerPicture, stickerOfMessage } from '@/messages/messageMedia';
import { markVoicePlayed, useVoicePlayed } from '@/messages/voiceWaveform';
import { showToast } from '@/ui/feedback';
import './voiceMessage.css';
import { probeMediaOnFailure, useMediaExpired } from './saveMessageMedia';

export function VoiceMessage({ message, isSelf }: { message: ImMessage; isSelf: boolean }) {
  const { t } = useTranslation(MOBILE_NS);
  const expired = useMediaExpired(message);
  const { clientMsgID, soundElem, ex } = message;
  const played = useVoicePlayed(clientMsgID);
  if (expired) {
    return (
      <span className="vq-record" data-kind="expired" data-vq-role="voice-expired">
        <MicOff className="vq-icon" />
        <span>{t('mediaExpiredVoice')}</span>
      </span>
    );
  }
  return (
    <VoiceBubble
      id={clientMsgID}
      url={resolveImageUrl(soundElem?.sourceUrl, { use: 'original' })}
      durationSec={soundElem?.duration ?? 0}
      ex={ex}
      isSelf={isSelf}
      unplayed={!isSelf && !played}
      onPlayStart={() => markVoicePlayed(message)}
      onError={() => {
        probeMediaOnFailure(soundElem?.sourceUrl);
        showToast(tMobile('voicePlayFailed'), 'error');
      }}
    />
  );
}

// Stickers

interface StickerLimits {
  max: number;
  min: number;
  pixelRatio: number;
}

/** As large as its pixels are sharp, within the limits; nothing where there are none. */
function stickerDisplaySize(width: number | undefined, height: number | undefined, limits: StickerLimits) {
  const { max, pixelRatio } = limits;
  if (max <= 0) return undefined;
  if (!width || !height) return { width: max, height: max };
  const longer = Math.max(width, height);
  const shown = clamp(longer / pixelRatio, Math.min(limits.min, max), max);
  const scale = shown / longer;
  return { width: Math.max(1, Math.round(width * scale)), height: Math.max(1, Math.round(height * scale)) };
}

function StickerMessageView({ url, width, height }: StickerPicture) {
  const { t } = useTranslation(MOBILE_NS);
  const size = stickerDisplaySize(width, height, {
    max: readCssPx('--vrel-size-sticker-message-max') ?? 0,
    min: readCssPx('--vrel-size-sticker-grid-cell') ?? 0,
    pixelRatio: window.devicePixelRatio || 1,
  });
  return (
    <span className="vq-stickermsg" data-vq="chat.sticker_message" data-vq-role="sticker-message" style={size}>
      <StickerImage src={url} px={size && Math.max(size.width, size.height)} label={t('stickerPreview')} />
    </span>
  );
}

export function StickerBubble({ message }: { message: ImMessage }) {
  return <StickerMessageView {...(stickerOfMessage(message) ?? { url: '' })} />;
}
