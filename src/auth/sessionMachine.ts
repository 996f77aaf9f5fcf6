import type { SessionEndReason } from '@/api/sessionPolicy';
import { SESSION_ENDS } from './sessionEnds';
import type { SessionPhase } from './useSessionPhaseStore';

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

/** The server often says why right after the session has ended: that long its word is waited for. */
const EXPLANATION_WAIT_MS = 1500;
const isExplanation = (reason: SessionEndReason) => SESSION_ENDS[reason].isExplained;

/** A session that this device ends itself, and what it has heard of that from elsewhere. */
interface LocalEnd {
  reason: SessionEndReason;
  heard?: SessionEndReason;
}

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
  let localEnd: LocalEnd | null = null;
  /** set while a reason for the end may still come */
  let explain: ((reason: SessionEndReason) => void) | null = null;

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

  const betterReasonThan = (reason: SessionEndReason) =>
    new Promise<SessionEndReason>((resolve) => {
      const timer = setTimeout(() => resolve(reason), EXPLANATION_WAIT_MS);
      explain = (better) => {
        clearTimeout(timer);
        enter({ kind: 'terminated', reason: better });
        resolve(better);
      };
    }).finally(() => {
      explain = null;
    });

  async function showAndClear(firstReason: SessionEndReason): Promise<void> {
    const own = generation;
    const reason = isExplanation(firstReason) ? firstReason : await betterReasonThan(firstReason);
    // Who has signed out meanwhile needs no explanation, and the sign-out clears.
    if (generation !== own) return;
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

    /** Ends the session from outside, once however many signals say so; of several reasons the best one is told. */
    terminate(reason: SessionEndReason): boolean {
      if (localEnd && (reason === localEnd.reason || !isExplanation(reason))) {
        // The server's echo of what this device is doing.
        if (localEnd.heard !== localEnd.reason) localEnd.heard = reason;
        return false;
      }
      if (explain && phase.kind === 'terminated' && isExplanation(reason)) {
        explain(reason);
        return true;
      }
      if (!canTerminate()) return false;
      localEnd = null;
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

    /** This device is about to end the session itself: until that has been decided, no sign of it ends anything. */
    beginLocalEnd(reason: SessionEndReason) {
      const own: LocalEnd | null = canTerminate() ? { reason } : null;
      localEnd = own;
      const finish = () => {
        const isCurrent = own !== null && localEnd === own;
        if (isCurrent) localEnd = null;
        return isCurrent;
      };
      return {
        /** False when the session has ended in another way meanwhile. */
        commit(): boolean {
          const isCommitted = finish();
          if (isCommitted) terminatedGeneration = generation;
          return isCommitted;
        },
        /** The session goes on, unless something was heard that ends it. */
        abort: (): SessionEndReason | undefined => (finish() ? own?.heard : undefined),
      };
    },

    signOut(): boolean {
      if (phase.kind === 'signedOut') return false;
      generation += 1;
      enter({ kind: 'signedOut' });
      return true;
    },
  };
}
