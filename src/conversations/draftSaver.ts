import { useEffect, useState } from 'react';
import { createEmitter } from '@/base/emitter';
import { draftEvents } from '@/im/appEvents';
import {
  draftUploadFailure,
  localDraftText,
  refreshDraftFromServer,
  setLocalDraft,
  watchDraftOwner,
} from '@/store/draftSync';
import { parseDraftText } from '@/store/draftText';
import { findConversation } from '@/store/useConversationStore';

const DRAFT_COMMIT_DELAY_MS = 1500;

type Commit = (conversationID: string, text: string, basedOn: string) => Promise<unknown>;

/** Holds what is being typed until the person pauses, so that not every key press is stored and sent. */
export function createDraftSaver(commit: Commit, delayMs = DRAFT_COMMIT_DELAY_MS) {
  const pending = new Map<string, { text: string; basedOn: string; timer: ReturnType<typeof setTimeout> }>();

  async function flush(conversationID: string): Promise<void> {
    const entry = pending.get(conversationID);
    if (!entry) return;
    clearTimeout(entry.timer);
    pending.delete(conversationID);
    // The drafts service keeps the text and tries again by itself.
    await commit(conversationID, entry.text, entry.basedOn).catch(() => undefined);
  }

  return {
    save(conversationID: string, text: string, basedOn: string): void {
      if (!conversationID) return;
      const waiting = pending.get(conversationID);
      clearTimeout(waiting?.timer);
      const timer = setTimeout(() => void flush(conversationID), delayMs);
      pending.set(conversationID, { text, basedOn: waiting?.basedOn ?? basedOn, timer });
    },
    flush,
    flushAll: async (): Promise<void> => {
      await Promise.all([...pending.keys()].map(flush));
    },
    pendingText: (conversationID: string): string | undefined => pending.get(conversationID)?.text,
  };
}

/** Raised with the chat whose typed text has been stored, or was deleted again before that. */
const savedEvents = createEmitter<{ saved: string }>();

const draftSaver = createDraftSaver((conversationID, text, basedOn) => {
  const saving = setLocalDraft(conversationID, text, basedOn);
  savedEvents.emit('saved', conversationID);
  return saving;
});

const isPageHidden = () => typeof document !== 'undefined' && document.hidden;

/** `basedOn` is what the person saw before they changed it: what has come from elsewhere meanwhile stays beside it. */
export function saveDraft(conversationID: string, text: string, basedOn = draftTextOf(conversationID)): void {
  draftSaver.save(conversationID, text, basedOn);
  // An input reports its last text when the page is hidden, and there may be no later.
  if (isPageHidden()) void draftSaver.flush(conversationID);
}

/** Stores all that is typed at once. */
export const flushAllDrafts = (): Promise<void> => draftSaver.flushAll();

if (typeof document !== 'undefined') {
  // A hidden page may be ended, and one that reloads is hidden first.
  document.addEventListener('visibilitychange', () => {
    if (isPageHidden()) void flushAllDrafts();
  });
  window.addEventListener('pagehide', () => void flushAllDrafts());
}

/** What stands in a chat's input now. */
export const draftTextOf = (conversationID: string): string =>
  draftSaver.pendingText(conversationID) ??
  localDraftText(conversationID) ??
  parseDraftText(findConversation(conversationID)?.draftText);

export const trimmedDraftTextOf = (conversationID: string): string => draftTextOf(conversationID).trim();

/** Grows when a conversation's draft was changed, but not with every key press. */
export function useDraftVersion(conversationID: string): number {
  const [version, setVersion] = useState(0);
  useEffect(() => {
    const note = (changedID: string) => {
      if (changedID === conversationID) setVersion((count) => count + 1);
    };
    const stops = [
      draftEvents.on('DRAFT_LEDGER_CHANGED', (change) => note(change.conversationID)),
      savedEvents.on('saved', note),
    ];
    return () => {
      for (const stop of stops) stop();
    };
  }, [conversationID]);
  return version;
}

interface DraftState {
  text: string;
  /** the server does not take the draft: it stays on this device */
  localOnly: boolean;
}

const draftStateOf = (conversationID: string): DraftState => ({
  text: conversationID ? draftTextOf(conversationID) : '',
  localOnly: draftUploadFailure(conversationID) !== undefined,
});

/** Follows a chat's draft, also when it is changed on another device. */
export function useDraftState(conversationID: string): DraftState {
  const [state, setState] = useState(() => draftStateOf(conversationID));
  useEffect(() => {
    if (!conversationID) return;
    watchDraftOwner();
    setState(draftStateOf(conversationID));
    const stops = [
      draftEvents.on('DRAFT_LEDGER_CHANGED', (change) => {
        if (change.conversationID === conversationID) setState((current) => ({ ...current, text: change.text }));
      }),
      draftEvents.on('DRAFT_UPLOAD_STATE', (change) => {
        if (change.conversationID !== conversationID) return;
        setState((current) => ({ ...current, localOnly: change.failure !== null }));
      }),
    ];
    void refreshDraftFromServer(conversationID);
    return () => {
      for (const stop of stops) stop();
    };
  }, [conversationID]);
  return state;
}
