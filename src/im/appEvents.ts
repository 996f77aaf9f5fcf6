import { createEmitter } from '@/base/emitter';

/** The app's own events, raised and heard inside this page. */
interface AppEvents {
  DRAFT_LEDGER_CHANGED: { conversationID: string; text: string };
  DRAFT_UPLOAD_STATE: { conversationID: string; text: string; failure: 'tooLong' | 'rejected' | null };
  /** `messageID`: it matters only if this message is pinned */
  REFRESH_PINNED: { conversationID: string; messageID?: string };
  FRIEND_GATE_BLOCKED: { conversationID: string; userID: string };
}

export const draftEvents = createEmitter<AppEvents>();
export const emitDraftEvent = draftEvents.emit;
