import { createLanes } from '@/base/lane';

interface UploadPorts {
  /** gives the server's time of the new copy, 0 when it tells none */
  upload(conversationID: string, text: string): Promise<number>;
  onUploaded(conversationID: string, text: string, updatedAt: number): void;
  onFailed(conversationID: string, text: string, error: unknown): void;
}

interface UploadState {
  generation: number;
  /** the text that is queued or on its way */
  target: string | null;
  backoff: { text: string; failures: number; nextAt: number } | null;
}

const FIRST_BACKOFF_MS = 2000;
const MAX_BACKOFF_MS = 30_000;

/** Does everything that concerns one conversation's draft one after the other, uploads included. */
export function createDraftUploadQueue({ upload, onUploaded, onFailed }: UploadPorts) {
  const run = createLanes();
  const states = new Map<string, UploadState>();

  const stateOf = (conversationID: string): UploadState => {
    const known = states.get(conversationID);
    if (known) return known;
    const state: UploadState = { generation: 0, target: null, backoff: null };
    states.set(conversationID, state);
    return state;
  };

  const noteFailure = (state: UploadState, text: string) => {
    const failures = (state.backoff?.text === text ? state.backoff.failures : 0) + 1;
    const wait = Math.min(MAX_BACKOFF_MS, FIRST_BACKOFF_MS * 2 ** (failures - 1));
    state.backoff = { text, failures, nextAt: Date.now() + wait };
  };

  return {
    run,
    /** Nothing happens when the text is on its way already or has just failed. */
    submit: (conversationID: string, text: string): void => {
      const state = stateOf(conversationID);
      if (state.target === text) return;
      if (state.backoff?.text === text && state.backoff.nextAt > Date.now()) return;
      state.generation += 1;
      state.target = text;
      const { generation } = state;
      const isNewest = () => state.generation === generation;
      void run(conversationID, async () => {
        if (!isNewest()) return;
        try {
          const updatedAt = await upload(conversationID, text);
          state.backoff = null;
          onUploaded(conversationID, text, updatedAt);
        } catch (error) {
          if (!isNewest()) return;
          noteFailure(state, text);
          onFailed(conversationID, text, error);
        }
        if (isNewest()) state.target = null;
      });
    },
    clearBackoff: (conversationID: string): void => {
      const state = states.get(conversationID);
      if (state) state.backoff = null;
    },
  };
}
