import { create } from 'zustand';
import type { CallUi } from './callState';
import type { MediaRoom } from './room/mediaRoom';

interface CallStore {
  /** null: there is no call */
  ui: CallUi | null;
  /** the media room, once it is there */
  room: MediaRoom | null;
  /** the own front camera behind an incoming video call */
  preview: MediaStream | null;
}

/** What the screens of a call read; only the call itself writes it. */
export const useCallStore = create<CallStore>()(() => ({ ui: null, room: null, preview: null }));

export const useCallUi = () => useCallStore(({ ui }) => ui);
export const useCallRoom = () => useCallStore(({ room }) => room);
export const useCallPreview = () => useCallStore(({ preview }) => preview);
