export interface Lane {
  <T>(task: () => Promise<T> | T): Promise<T>;
  /** Whether this is what the last task gave. */
  endsWith(run: Promise<unknown>): boolean;
}

/** A lane for each key. */
export function createLanes(): <T>(key: string, task: () => Promise<T> | T) => Promise<T> {
  const lanes = new Map<string, Lane>();
  return (key, task) => {
    const lane = lanes.get(key) ?? createLane();
    lanes.set(key, lane);
    const run = lane(task);
    const leave = () => {
      if (lane.endsWith(run)) lanes.delete(key);
    };
    run.then(leave, leave);
    return run;
  };
}

/** Runs tasks strictly one after another; a task must never wait for a later one. */
export function createLane(): Lane {
  let last: Promise<unknown> = Promise.resolve();
  let lastRun = last;
  function lane<T>(task: () => Promise<T> | T): Promise<T> {
    const run = last.then(task);
    lastRun = run;
    last = run.catch(() => {});
    return run;
  }
  return Object.assign(lane, { endsWith: (run: Promise<unknown>) => run === lastRun });
}
