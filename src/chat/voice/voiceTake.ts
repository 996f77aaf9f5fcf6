import { stopStream } from '@/call/mediaDevices';
import { describeError, diagLog } from '@/diagnostics/diagLog';
import { peakLevelOf } from '@/messages/voiceWaveform';

const TIMESLICE_MS = 200;
const ANALYSER_FFT_SIZE = 2048;
/** The first that the browser can record; every phone plays the first. */
const FORMATS = ['audio/mp4;codecs=mp4a.40.2', 'audio/webm;codecs=opus', 'audio/webm', 'audio/mp4'];

/** One recording, from the open microphone to its bytes. */
export interface VoiceTake {
  /** from 0 to 1; nothing where it cannot be measured */
  loudness: () => number | undefined;
  /** Gives what was recorded and frees the microphone. */
  finish: () => Promise<Blob>;
}

function createLevelMeter(stream: MediaStream) {
  const context = new AudioContext();
  const analyser = context.createAnalyser();
  analyser.fftSize = ANALYSER_FFT_SIZE;
  context.createMediaStreamSource(stream).connect(analyser);
  if (context.state === 'suspended') void context.resume();
  const samples = new Float32Array(ANALYSER_FFT_SIZE);
  return {
    read: () => {
      analyser.getFloatTimeDomainData(samples);
      return peakLevelOf(samples);
    },
    close: () => void context.close(),
  };
}

interface TakeEvents {
  /** the browser gave up */
  onBroken: () => void;
  /** a call or another app took the microphone */
  onInterrupted: () => void;
}

/** Throws when the browser cannot record. */
export function startVoiceTake(stream: MediaStream, { onBroken, onInterrupted }: TakeEvents): VoiceTake {
  const chunks: Blob[] = [];
  const mimeType = FORMATS.find((format) => MediaRecorder.isTypeSupported(format));
  const recorder = new MediaRecorder(stream, { mimeType });
  const stopped = new Promise((resolve) => recorder.addEventListener('stop', resolve));
  recorder.addEventListener('dataavailable', ({ data }) => data.size > 0 && chunks.push(data));
  recorder.addEventListener('error', onBroken);
  for (const track of stream.getAudioTracks()) track.addEventListener('ended', onInterrupted);
  recorder.start(TIMESLICE_MS);
  let meter: ReturnType<typeof createLevelMeter> | undefined;
  try {
    meter = createLevelMeter(stream);
  } catch (error) {
    diagLog(`voice: recorded without its loudness ${describeError(error)}`, 'warn');
  }
  return {
    loudness: () => meter?.read(),
    finish: async () => {
      if (recorder.state !== 'inactive') recorder.stop();
      await stopped;
      meter?.close();
      stopStream(stream);
      return new Blob(chunks, { type: recorder.mimeType || mimeType });
    },
  };
}
