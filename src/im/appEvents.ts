/** The app's own events, raised and heard inside this page. */
export interface AppEvents {
  DRAFT_LEDGER_CHANGED: { conversationID: string; text: string };
  DRAFT_UPLOAD_STATE: { conversationID: string; text: string; failure: 'tooLong' | 'rejected' | null };
  REFRESH_PINNED: { conversationID: string };
  FRIEND_GATE_BLOCKED: { conversationID: string; userID: string };
}

type Handlers = { [Type in keyof AppEvents]: ((payload: AppEvents[Type]) => void)[] };

const handlers: Handlers = {
  DRAFT_LEDGER_CHANGED: [],
  DRAFT_UPLOAD_STATE: [],
  REFRESH_PINNED: [],
  FRIEND_GATE_BLOCKED: [],
};

export const draftEvents = {
  on<Type extends keyof AppEvents>(type: Type, handler: (payload: AppEvents[Type]) => void): void {
    handlers[type].push(handler);
  },
  off<Type extends keyof AppEvents>(type: Type, handler: (payload: AppEvents[Type]) => void): void {
    const position = handlers[type].indexOf(handler);
    if (position >= 0) handlers[type].splice(position, 1);
  },
  emit<Type extends keyof AppEvents>(type: Type, payload: AppEvents[Type]): void {
    for (const handler of [...handlers[type]]) handler(payload);
  },
};

export const emitDraftEvent = draftEvents.emit;
