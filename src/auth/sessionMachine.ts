import type { SessionEndReason, SessionPhase } from './useSessionPhaseStore';

type PhaseKind = SessionPhase['kind'];

const PHASE_TRANSITIONS: Record<PhaseKind, readonly PhaseKind[]> = {
  signedOut: ['signingIn'],
  signingIn: ['needDeviceVerify', 'needPasswordChange', 'ready', 'signedOut'],
  needDeviceVerify: ['signingIn', 'signedOut'],
  needPasswordChange: ['signingIn', 'signedOut'],
  ready: ['signedOut'],
  terminated: ['signedOut'],
};

/** The phases that an attempt to sign in can end in. */
type SettledPhase = 'ready' | 'needDeviceVerify' | 'needPasswordChange' | 'signedOut';

interface SessionControllerConfig {
  onPhase(phase: SessionPhase, generation: number): void;
  /** settles when the person has read why the session ended */
  showSessionEnd(reason: SessionEndReason): Promise<void>;
  /** at once when a session is ended from outside */
  onTerminated?(reason: SessionEndReason): void;
  /** what is cleared once the end has been read */
  clearSession(reason: SessionEndReason): Promise<void>;
  onError(error: unknown, where: 'onTerminated' | 'showSessionEnd' | 'clearSession'): void;
}

/**
 * The one authority on who is signed in. Every attempt and every end takes a new generation, so that an answer which
 * arrives after the person has moved on is told apart and changes nothing.
 */
export function createSessionController(config: SessionControllerConfig) {
  let phase: SessionPhase = { kind: 'signingIn', via: 'restore' };
  let generation = 0;
  let terminatedGeneration = -1;
  let terminateCount = 0;

  const enter = (next: SessionPhase) => {
    phase = next;
    config.onPhase(phase, generation);
  };
  const allows = (kind: PhaseKind) => PHASE_TRANSITIONS[phase.kind].includes(kind);

  function transition(next: SessionPhase): boolean {
    if (!allows(next.kind)) return false;
    enter(next);
    return true;
  }

  /** A report during a sign-in by hand is left to the failure of that sign-in. */
  const canTerminate = () =>
    terminatedGeneration !== generation &&
    (phase.kind === 'ready' ||
      phase.kind === 'needPasswordChange' ||
      (phase.kind === 'signingIn' && phase.via === 'restore'));

  async function showAndClear(reason: SessionEndReason): Promise<void> {
    const own = generation;
    try {
      await config.showSessionEnd(reason);
    } catch (error) {
      config.onError(error, 'showSessionEnd');
    }
    try {
      await config.clearSession(reason);
    } catch (error) {
      config.onError(error, 'clearSession');
    }
    if (generation !== own || phase.kind !== 'terminated') return;
    generation += 1;
    enter({ kind: 'signedOut' });
  }

  return {
    get phase() {
      return phase;
    },
    get generation() {
      return generation;
    },
    get terminateCount() {
      return terminateCount;
    },
    transition,

    /** Gives the new generation; undefined while another attempt runs or somebody is signed in. */
    beginSignIn(via: 'restore' | 'form'): number | undefined {
      if (!allows('signingIn')) return undefined;
      generation += 1;
      enter({ kind: 'signingIn', via });
      return generation;
    },

    settleSignIn: (attempt: number, kind: SettledPhase): boolean =>
      attempt === generation && phase.kind === 'signingIn' && transition({ kind }),

    /** Ends the session from outside, once however many signals say so. */
    terminate(reason: SessionEndReason): boolean {
      if (!canTerminate()) return false;
      terminatedGeneration = generation;
      terminateCount += 1;
      enter({ kind: 'terminated', reason });
      try {
        config.onTerminated?.(reason);
      } catch (error) {
        config.onError(error, 'onTerminated');
      }
      void showAndClear(reason);
      return true;
    },

    signOut(): boolean {
      if (phase.kind === 'signedOut') return false;
      generation += 1;
      enter({ kind: 'signedOut' });
      return true;
    },
  };
}
