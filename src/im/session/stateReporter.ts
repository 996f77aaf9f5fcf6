import type { GateResult } from './sdkGate';

const RETRY_DELAY_MS = 1000;
const MAX_RETRIES = 3;

interface StatePorts {
  canSend(): boolean;
  read(): boolean;
  send(state: boolean, reason: string): Promise<GateResult>;
}

/** Tells somebody the newest state: one send at a time, and after a failure three more tries, a second apart. */
export function createStateReporter({ canSend, read, send }: StatePorts) {
  /** undefined after a failure */
  let told: boolean | undefined;
  /** makes one send happen although nothing has changed */
  let forcedReason = '';
  let cycle: Promise<GateResult> | null = null;
  let retries = 0;
  let isRetryScheduled = false;

  async function sendUntilCurrent(reason: string): Promise<GateResult> {
    let result: GateResult = 'skipped';
    for (let nextReason = reason; canSend(); nextReason = `${reason}+latest`) {
      const state = read();
      if (!forcedReason && state === told) break;
      const sendReason = forcedReason || nextReason;
      forcedReason = '';
      told = state;
      result = await send(state, sendReason).catch((): GateResult => 'failed');
      if (result !== 'ok') {
        told = undefined;
        scheduleRetry();
        break;
      }
      retries = 0;
    }
    return result;
  }

  function runCycle(reason: string): Promise<GateResult> {
    // Begins after this step, so that a request from within the send joins this cycle.
    cycle ??= Promise.resolve(reason)
      .then(sendUntilCurrent)
      .finally(() => {
        cycle = null;
      });
    return cycle;
  }

  function scheduleRetry(): void {
    if (isRetryScheduled || retries >= MAX_RETRIES) return;
    isRetryScheduled = true;
    retries += 1;
    setTimeout(() => {
      isRetryScheduled = false;
      void runCycle('retry');
    }, RETRY_DELAY_MS);
  }

  return {
    report(reason: string): Promise<GateResult> {
      retries = 0;
      return runCycle(reason);
    },
    /** One send whatever the state. */
    force(reason: string): Promise<GateResult> {
      forcedReason = reason;
      return runCycle(reason);
    },
    /** What the other side takes for granted. */
    assume(state: boolean): void {
      told = state;
    },
    isCurrent: () => told === read(),
  };
}
