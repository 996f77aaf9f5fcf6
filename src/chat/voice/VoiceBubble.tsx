/*
 * Draws a voice message as a button with its waveform, its length and a dot while it is unheard,
 * and plays or pauses it when tapped. The playback state is not kept here: it is read by `id` from
 * the shared player, and a tap goes back to that player, whose new status is then drawn. What this
 * component adds is when `onPlayStart` and `onError` are called.
 */
import { CircleAlert, Pause, Play } from 'lucide-react';
import { useEffect, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { formatDuration } from '@/format/duration';
import { MOBILE_NS } from '@/i18n/i18n';
import { parseVoiceWaveform, WAVEFORM_MAX_SYMBOL, waveformBars } from '@/messages/voiceWaveform';
import { Spinner } from '@/ui/Spinner';
import { UnreadDot } from '@/ui/UnreadDot';
import './voiceBubble.css';
import { useVoicePlayback, type VoicePlayback, voicePlayer } from './voicePlayer';
import { barHeightOf, VOICE_BAR_COUNT, voiceSecondsOf } from './voiceRules';

interface VoiceBubbleProps {
  /** of the message */
  id: string;
  url: string;
  durationSec: number;
  /** holds the waveform */
  ex: string;
  isSelf: boolean;
  /** not listened to yet */
  unplayed: boolean;
  /**
   * Called for a tap from idle or after an error, not when a paused recording goes on.
   */
  onPlayStart?: () => void;
  /**
   * Called on each change into the error status, not for an error already there when the bubble is
   * mounted.
   */
  onError?: () => void;
}

function ControlIcon({ status }: Pick<VoicePlayback, 'status'>) {
  if (status === 'loading') return <Spinner size="sm" tone="current" />;
  if (status === 'error') return <CircleAlert className="vq-icon" />;
  const Icon = status === 'playing' ? Pause : Play;
  return <Icon className="vq-icon vq-icon--fill" />;
}

/** A recording: tap to play, tap again to pause. */
export function VoiceBubble(props: VoiceBubbleProps) {
  const { id, url, durationSec, ex, isSelf, unplayed, onPlayStart, onError } = props;
  const { t } = useTranslation(MOBILE_NS);
  const { status, progress } = useVoicePlayback(id);
  // `voiceSecondsOf` takes milliseconds. Its result is used for the label, the text and the
  // player, so all three agree.
  const seconds = voiceSecondsOf(durationSec * 1000);
  const hasDot = unplayed && !isSelf;
  const isActive = status === 'playing' || status === 'loading';

  // The effect also runs when the parent passes a new `onError`. Comparing with the status before
  // keeps the same error from being reported again.
  const latest = useRef({ onError, status });
  useEffect(() => {
    const before = latest.current.status;
    latest.current = { onError, status };
    if (status === 'error' && before !== 'error') onError?.();
  }, [status, onError]);

  const toggle = () => {
    // The error is cleared before the player is toggled. `status` still holds the value of this
    // render, so the check below sees 'error' all the same.
    if (status === 'error') voicePlayer.clearError(id);
    voicePlayer.toggle({ id, url, durationSec: seconds });
    if (status === 'idle' || status === 'error') onPlayStart?.();
  };
  const action = status === 'error' ? 'voicePlayFailed' : isActive ? 'voiceMsg.pause' : 'voiceMsg.play';
  // `hasDot` puts `false` in the list when there is no dot; the filter below takes it out before
  // joining.
  const label = [t(action), `${t('voice')} ${formatDuration(seconds)}`, hasDot && t('voiceMsg.unplayed')];
  // If there were 20 bars, a progress of 0.33 would give 6.6, rounded to 7, and bars 0 to 6 would
  // be marked as played.
  const playedBars = Math.round(VOICE_BAR_COUNT * progress);
  return (
    <button
      type="button"
      className="vq-voice"
      data-vq-role="vbub"
      data-status={status}
      data-self={isSelf ? 'true' : undefined}
      aria-label={label.filter(Boolean).join(', ')}
      onClick={toggle}
    >
      <span className="vq-voice__play">
        <ControlIcon status={status} />
      </span>
      <span className="vq-voice__bars">
        {waveformBars(parseVoiceWaveform(ex), VOICE_BAR_COUNT).map((level, bar) => (
          <i
            // biome-ignore lint/suspicious/noArrayIndexKey: a bar is its place
            key={bar}
            style={{ height: barHeightOf(level / WAVEFORM_MAX_SYMBOL) }}
            data-played={bar < playedBars ? 'true' : undefined}
          />
        ))}
      </span>
      <span className="vq-voice__sec">
        {seconds}″
        {hasDot && (
          <span data-vq-role="vbub-dot">
            <UnreadDot />
          </span>
        )}
      </span>
    </button>
  );
}
