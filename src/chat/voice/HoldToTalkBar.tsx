/*
 * Draws the bar that is held to record a voice message and tells the recorder when it is pressed
 * and released. `held` remembers which pointer or key holds it and where it started, `isAway`
 * whether the pointer has slid up far enough to cancel. The phase shown is derived from the
 * recorder's own phase and `isAway`. Every end of a hold goes through `letGo`, so one press leads
 * to one release at most.
 */
import { type KeyboardEvent, type PointerEvent, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { readCssPx } from '@/base/cssValues';
import { MOBILE_NS } from '@/i18n/i18n';
import { isPressKey } from '@/ui/pressKeys';
import './holdToTalkBar.css';
import type { HeldRecorder } from './useVoiceRecorder';
import { barHeightOf, VOICE_BAR_COUNT, VOICE_MAX_SECONDS } from './voiceRules';

/**
 * The remaining seconds are shown from this number down.
 */
const COUNTDOWN_FROM = 10;
/** Quieter is shown as silence. */
const SILENT_LEVEL = 0.08;

const TEXT_KEYS = {
  idle: 'uirChatVoiceHold',
  recording: 'uirChatVoiceReleaseSend',
  cancelling: 'uirChatVoiceRelease',
} as const;

/** The newest first; the bars are as many from the start. */
function LiveBars({ levels }: { levels: readonly number[] }) {
  // `at(-1)` is the latest level: [0.2, 0.5] gives 0.5, 0.2 and then zeros.
  const bars = Array.from({ length: VOICE_BAR_COUNT }, (_, bar) => levels.at(-1 - bar) ?? 0);
  return (
    <span className="vq-vrec__bars" aria-hidden="true">
      {bars.map((level, bar) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a bar is its place
        <i key={bar} style={{ height: barHeightOf(level) }} data-silent={level < SILENT_LEVEL || undefined} />
      ))}
    </span>
  );
}

/** Records while it is held; sliding up and letting go drops the recording. */
export function HoldToTalkBar({ recorder }: { recorder: HeldRecorder }) {
  const { t } = useTranslation(MOBILE_NS);
  const { phase: recorderPhase, elapsedMs, live } = recorder.snapshot;
  // A ref, since events can follow each other before the next render and have to see the change at
  // once. `pointerID` is missing while a key holds the bar.
  const held = useRef<{ pointerID?: number; startY: number }>(undefined);
  const [isAway, setIsAway] = useState(false);
  // `isAway` can stay true after a cancelled recording; it has no effect until the recorder runs
  // again, and `press` resets it.
  const phase = recorderPhase !== 'recording' ? 'idle' : isAway ? 'cancelling' : 'recording';
  // Elapsed time is rounded down: if the maximum were 60, then 50,900 ms would leave 10.
  const secondsLeft = Math.max(0, VOICE_MAX_SECONDS - Math.floor(elapsedMs / 1000));

  const press = (pointer: { pointerID?: number; startY: number }) => {
    held.current = pointer;
    setIsAway(false);
    recorder.press();
  };
  // Cleared before the recorder is told, because one release can bring several events: a lost
  // capture follows pointer up, and a blur may come as well. The later ones find nothing held.
  const letGo = (isCancelled: boolean) => {
    if (!held.current) return;
    held.current = undefined;
    recorder.release(isCancelled);
  };
  // Up means a smaller `clientY`: from 700 to 636 is 64, just enough for the fallback distance.
  // Sliding back down takes the cancelling back.
  const isAwayAt = ({ clientY }: PointerEvent) =>
    held.current !== undefined && held.current.startY - clientY >= (readCssPx('--vrel-space-xxxl') ?? 64);
  const isHeldBy = ({ pointerId }: PointerEvent) => held.current?.pointerID === pointerId;

  const pointerDown = (event: PointerEvent<HTMLElement>) => {
    // A second finger or another mouse button must not start over while the bar is held.
    if (held.current || event.button !== 0) return;
    event.preventDefault();
    // Without the capture, moves and the release would be missed once the finger has left the bar.
    event.currentTarget.setPointerCapture(event.pointerId);
    press({ pointerID: event.pointerId, startY: event.clientY });
  };
  const keyDown = (event: KeyboardEvent) => {
    // Escape is kept from outer handlers only during a hold; otherwise it passes on to them.
    if (event.key === 'Escape' && held.current) {
      event.stopPropagation();
      letGo(true);
    }
    if (!isPressKey(event.key)) return;
    event.preventDefault();
    // A key held down repeats its event, which must not press again. `startY` is not used for
    // keys, as they cannot slide.
    if (!event.repeat && !held.current) press({ startY: 0 });
  };
  const keyUp = ({ key }: KeyboardEvent) => {
    if (isPressKey(key)) letGo(false);
  };

  // A blur drops the recording, because the key up would then go to another element.
  return (
    <div className="vq-vrec" data-vq-role="vrec" data-phase={phase}>
      {phase === 'recording' && <span className="vq-vrec__hint">{t('uirChatVoiceSlideUp')}</span>}
      <button
        type="button"
        className="vq-vrec__bar"
        data-vq-role="vrec-bar"
        aria-label={t(TEXT_KEYS[phase])}
        aria-pressed={phase !== 'idle'}
        onPointerDown={pointerDown}
        onPointerMove={(event) => isHeldBy(event) && setIsAway(isAwayAt(event))}
        onPointerUp={(event) => isHeldBy(event) && letGo(isAwayAt(event))}
        onPointerCancel={(event) => isHeldBy(event) && letGo(true)}
        onLostPointerCapture={(event) => isHeldBy(event) && letGo(true)}
        onContextMenu={(event) => event.preventDefault()}
        onKeyDown={keyDown}
        onKeyUp={keyUp}
        onBlur={() => letGo(true)}
      >
        {phase !== 'idle' && (
          <>
            <span className="vq-vrec__left vq-num" aria-live="polite">
              {secondsLeft <= COUNTDOWN_FROM && secondsLeft}
            </span>
            <LiveBars levels={live} />
          </>
        )}
        <span className="vq-vrec__text">{t(TEXT_KEYS[phase])}</span>
      </button>
    </div>
  );
}
