import { create } from 'zustand';
import { raceWithDefault } from '@/base/timers';

/** Milliseconds that a step may hold up the rest. */
export const WIPE_TIMEOUTS = { shell: 1500, sdkLogout: 2000, deviceSignOut: 5500, snapshot: 1000, profile: 3000 };

type Step = () => unknown;
type Log = (line: string) => void;

export interface WipeSteps {
  stopShell: Step;
  sdkLogout: Step;
  deviceSignOut: Step;
  clearSnapshot: Step;
  clearProfile: Step;
  /** shows the app anew */
  reload: () => void;
  log: Log;
}

/** Never rejects. A step that takes too long goes on by itself. */
async function runWipeStep(name: string, timeoutMs: number, step: Step, log: Log): Promise<void> {
  const done = Promise.resolve()
    .then(step)
    .then(() => true);
  try {
    const isDone = await raceWithDefault(done, timeoutMs, false);
    if (!isDone) log(`wipe: ${name} 超过 ${timeoutMs}ms 未返回，放弃等待继续清场`);
  } catch (error) {
    log(`wipe: ${name} 失败（${error instanceof Error ? error.message : String(error)}），继续清场`);
  }
}

/** While a wipe runs nobody can sign in: what they got would be wiped too. */
export const useWipeStore = create<{ running: boolean }>()(() => ({ running: false }));

/** Gives the function that clears this device of its user; `full` leaves the servers as well. It runs once a page. */
export function createWipe(steps: WipeSteps): (full: boolean) => Promise<void> {
  let run: Promise<void> | undefined;

  const runSteps = async (full: boolean) => {
    const { log } = steps;
    useWipeStore.setState({ running: true });
    await runWipeStep('stopShell', WIPE_TIMEOUTS.shell, steps.stopShell, log);
    if (full) {
      await runWipeStep('sdkLogout', WIPE_TIMEOUTS.sdkLogout, steps.sdkLogout, log);
      await runWipeStep('deviceSignOut', WIPE_TIMEOUTS.deviceSignOut, steps.deviceSignOut, log);
    }
    await runWipeStep('clearSnapshot', WIPE_TIMEOUTS.snapshot, steps.clearSnapshot, log);
    await runWipeStep('clearProfile', WIPE_TIMEOUTS.profile, steps.clearProfile, log);
    steps.reload();
  };

  return (full) => {
    run ??= runSteps(full);
    return run;
  };
}
