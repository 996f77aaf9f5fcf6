import { create } from 'zustand';
import { readLocal, removeLocal, removeLocalLives, writeLocal } from '@/base/storage';

export interface Credentials {
  /** for the business server */
  chatToken: string;
  /** for the message server */
  imToken: string;
  userID: string;
}

const KEYS = { chatToken: 'vrel_chat_token', imToken: 'vrel_im_token', userID: 'vrel_user_id' } as const;
const MUST_CHANGE_PASSWORD_KEY = 'vrel_must_change_password';

/** Where storage is forbidden the sign-in lasts as long as the page. */
let current: Credentials = {
  chatToken: readLocal(KEYS.chatToken) ?? '',
  imToken: readLocal(KEYS.imToken) ?? '',
  userID: readLocal(KEYS.userID) ?? '',
};

/** Each is '' when signed out. */
export const getChatToken = () => current.chatToken;
export const getImToken = () => current.imToken;
export const getUserID = () => current.userID;

export function storeCredentials(credentials: Credentials): void {
  current = { ...credentials };
  writeLocal(KEYS.chatToken, credentials.chatToken);
  writeLocal(KEYS.imToken, credentials.imToken);
  writeLocal(KEYS.userID, credentials.userID);
}

/** Whether somebody has signed in in another tab since. */
export function isSessionReplaced(): boolean {
  const stored = readLocal(KEYS.chatToken);
  return stored !== null && stored !== current.chatToken;
}

/** Forgets who is signed in; who has come after them in another tab stays. */
export function clearProfile(): void {
  const isReplaced = isSessionReplaced();
  current = { chatToken: '', imToken: '', userID: '' };
  if (!isReplaced) removeLocalLives('session');
}

interface MustChangePasswordState {
  mustChangePassword: boolean;
  setMustChangePassword(flag: boolean): void;
}

export const useMustChangePasswordStore = create<MustChangePasswordState>()((set) => ({
  mustChangePassword: readLocal(MUST_CHANGE_PASSWORD_KEY) === '1',
  setMustChangePassword: (mustChangePassword) => {
    if (mustChangePassword) writeLocal(MUST_CHANGE_PASSWORD_KEY, '1');
    else removeLocal(MUST_CHANGE_PASSWORD_KEY);
    set({ mustChangePassword });
  },
}));
