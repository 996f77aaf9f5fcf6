/*
 * Binds one VoiceRecorder to the life of a component and hands out its snapshot with press and
 * release. One effect sets up all listeners: recorder events go to the newest callbacks, a call
 * that begins ends the recording like a normal release, and a hidden page cancels it. The cleanup
 * stops listening, which cancels what still runs.
 */
import { useEffect, useState, useSyncExternalStore } from 'react';
import { useLatest } from '@/base/useLatest';
import { useCallStore } from '@/call/useCallStore';
import { BACK_PRIORITY, useBackHandler } from '@/mobile/shell/frame/backHandlers';
import { useReloadHold } from '@/store/reloadHold';
import { voicePlayer } from './voicePlayer';
import { type RecorderEvents, type RecorderSnapshot, VoiceRecorder } from './voiceRecorder';

export interface HeldRecorder {
  snapshot: RecorderSnapshot;
  press: () => void;
  release: (cancel: boolean) => void;
}

/** The recorder of a screen: what was said until a call comes is sent; it is dropped when the screen or the app goes away. */
export function useVoiceRecorder(events: RecorderEvents): HeldRecorder {
  const [recorder] = useState(() => new VoiceRecorder());
  const snapshot = useSyncExternalStore(recorder.subscribe, recorder.getSnapshot);
  const isRecording = snapshot.phase === 'recording';
  // Read at the time of each event, so a new events object does not run the effect again, whose
  // cleanup would cancel the recording.
  const latest = useLatest(events);
  useEffect(() => {
    // Also voids a press that still waits for the microphone, as each release raises the
    // recorder's press count.
    const abortWhenHidden = () => document.hidden && recorder.release({ cancel: true });
    document.addEventListener('visibilitychange', abortWhenHidden);
    // At once: the call takes the screen, and the button with it.
    const stopWatchingCalls = useCallStore.subscribe(({ ui }, { ui: former }) => ui && !former && recorder.release());
    const stopListening = recorder.listen({
      onComplete: (recording) => latest.current.onComplete(recording),
      onTooShort: () => latest.current.onTooShort(),
      onFailure: (failure) => latest.current.onFailure(failure),
      onPermissionJustGranted: () => latest.current.onPermissionJustGranted(),
    });
    return () => {
      document.removeEventListener('visibilitychange', abortWhenHidden);
      stopWatchingCalls();
      stopListening();
    };
  }, [recorder]);
  useBackHandler(BACK_PRIORITY.overlay, () => recorder.release({ cancel: true }), isRecording);
  useReloadHold(isRecording);
  return {
    snapshot,
    press: () => {
      // A message still playing would sound into the recording.
      voicePlayer.stop();
      void recorder.press();
    },
    release: (cancel) => recorder.release({ cancel }),
  };
}
