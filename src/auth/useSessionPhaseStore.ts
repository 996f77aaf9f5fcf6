import { create } from 'zustand';
import type { SessionEndReason } from '@/api/sessionPolicy';

export type SessionPhase =
  | { kind: 'signedOut' }
  /** "restore": the stored session is taken up at start */
  | { kind: 'signingIn'; via: 'restore' | 'form' }
  | { kind: 'needDeviceVerify' }
  | { kind: 'needPasswordChange' }
  | { kind: 'ready' }
  /** ended from outside: the dialog is up and the device is being cleared */
  | { kind: 'terminated'; reason: SessionEndReason };

interface SessionPhaseState {
  phase: SessionPhase;
  /** counts sign-in attempts and session ends */
  generation: number;
}

/** What the sign-in machine says; nobody else writes it. */
export const useSessionPhaseStore = create<SessionPhaseState>()(() => ({
  phase: { kind: 'signingIn', via: 'restore' },
  generation: 0,
}));

export const useSessionPhase = (): SessionPhaseState => useSessionPhaseStore();

export const isSessionTerminated = () => useSessionPhaseStore.getState().phase.kind === 'terminated';
