// @vitest-environment jsdom
import { act, renderHook } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { initialCallMachineState } from '@/call/callState';
import { useCallStore } from '@/call/useCallStore';
import { useVoiceRecorder } from './useVoiceRecorder';

// With prompted true the recorder would close the stream and stay idle, so the microphone has to
// be granted without a question for a take to begin.
vi.mock('@/call/micProbe', () => ({
  probeMicrophone: async () => ({ status: 'granted', stream: { getTracks: () => [] }, prompted: false }),
}));
vi.mock('./voiceTake', () => ({
  startVoiceTake: () => ({ loudness: () => 0.5, finish: async () => new Blob(['sound']) }),
}));

test('a call that begins ends the recording, one that goes on beside it does not', async () => {
  const onComplete = vi.fn();
  const events = { onComplete, onTooShort: vi.fn(), onFailure: vi.fn(), onPermissionJustGranted: vi.fn() };
  const { result } = renderHook(() => useVoiceRecorder(events));
  const press = () => act(async () => result.current.press());
  const phase = () => result.current.snapshot.phase;
  // Each use makes a new ui object, so the store reports a change even while a call is already
  // there.
  const showCall = (durationSec: number) =>
    act(async () => useCallStore.setState({ ui: { ...initialCallMachineState.ui, durationSec } }));

  await press();
  expect(phase()).toBe('recording');
  await showCall(0);
  expect(phase()).toBe('idle');

  // The ui of the first call is still in the store, so the next change goes from one ui to another
  // and leaves the recording alone.
  await press();
  await showCall(1);
  expect(phase()).toBe('recording');
});
