import { useRef, useState } from 'react';
import { isMediaProcessError, isRetryableMediaError, MEDIA_ERROR_KEYS } from './mediaErrors';

type PickFlowState<T> =
  | { status: 'idle' }
  | { status: 'processing' }
  | { status: 'done'; result: T }
  | { status: 'unsupported'; messageKey: string }
  | { status: 'failed'; messageKey: string; retryable: boolean };

function failureOf(error: unknown, unsupportedTypeKey: string): Exclude<PickFlowState<never>, { status: 'done' }> {
  if (!isMediaProcessError(error)) {
    return { status: 'failed', messageKey: 'mediaPick.error.uploadFailed', retryable: true };
  }
  const { code } = error;
  if (code === 'unsupportedType') return { status: 'unsupported', messageKey: unsupportedTypeKey };
  return { status: 'failed', messageKey: MEDIA_ERROR_KEYS[code], retryable: isRetryableMediaError(code) };
}

/** Runs what follows a pick (preparing, uploading) and tells where it stands; the last run counts. */
export function usePickFlow<T>(unsupportedTypeKey: string) {
  const [state, setState] = useState<PickFlowState<T>>({ status: 'idle' });
  const run = useRef(0);
  const lastStep = useRef<(() => Promise<T | undefined>) | undefined>(undefined);

  /** Gives what the step gives, unless it fails or another one follows. */
  async function start(step: () => Promise<T | undefined>): Promise<T | undefined> {
    run.current += 1;
    const ownRun = run.current;
    lastStep.current = step;
    setState({ status: 'processing' });
    const outcome = await step().then(
      (result): PickFlowState<T> => (result === undefined ? { status: 'idle' } : { status: 'done', result }),
      (error): PickFlowState<T> => failureOf(error, unsupportedTypeKey),
    );
    if (run.current !== ownRun) return undefined;
    setState(outcome);
    return outcome.status === 'done' ? outcome.result : undefined;
  }

  return {
    state,
    /** A step that gives nothing was cancelled. */
    run: start,
    retry: async () => {
      if (lastStep.current) await start(lastStep.current);
    },
    /** Drops the outcome of a step that still runs. */
    reset: () => {
      run.current += 1;
      lastStep.current = undefined;
      setState({ status: 'idle' });
    },
  };
}
