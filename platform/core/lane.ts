export type Lane = <T>(task: () => Promise<T> | T) => Promise<T>;

/** A lane for each key. */
export function createLanes(): <T>(key: string, task: () => Promise<T> | T) => Promise<T> {
  const lanes = new Map<string, Lane>();
  return (key, task) => {
    const lane = lanes.get(key) ?? createLane();
    lanes.set(key, lane);
    return lane(task);
  };
}

/** Runs tasks strictly one after another; a task must never wait for a later one. */
export function createLane(): Lane {
  let last: Promise<unknown> = Promise.resolve();
  return (task) => {
    const run = last.then(task);
    last = run.catch(() => {});
    return run;
  };
}
