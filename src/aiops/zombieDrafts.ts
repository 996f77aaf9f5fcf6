import { create } from 'zustand';
import type { ZombieAccount } from './zombieApi';

interface ZombieDraft {
  /** as it was when the editor opened */
  base: ZombieAccount;
  draft: ZombieAccount;
}

const useDraftStore = create<{ drafts: Record<string, ZombieDraft> }>()(() => ({ drafts: {} }));
const { getState, setState } = useDraftStore;

export const openZombieDraft = (account: ZombieAccount): void =>
  setState(({ drafts }) => ({ drafts: { ...drafts, [account.userID]: { base: account, draft: account } } }));

export const getZombieDraft = (userID: string): ZombieDraft | undefined => getState().drafts[userID];

export function patchZombieDraft(userID: string, fields: Partial<ZombieAccount>): void {
  const entry = getZombieDraft(userID);
  if (!entry) return;
  const changed = { ...entry, draft: { ...entry.draft, ...fields } };
  setState(({ drafts }) => ({ drafts: { ...drafts, [userID]: changed } }));
}

export const dropZombieDraft = (userID: string): void =>
  setState(({ drafts: { [userID]: _, ...drafts } }) => ({ drafts }));

export const useZombieDraft = (userID: string): ZombieDraft | undefined =>
  useDraftStore(({ drafts }) => drafts[userID]);
