export type Lane = <T>(task: () => Promise<T> | T) => Promise<T>;

/** Runs tasks strictly one after another; a task must never wait for a later one. */
export function createLane(): Lane {
  let last: Promise<unknown> = Promise.resolve();
  return (task) => {
    const run = last.then(task);
    last = run.catch(() => {});
    return run;
  };
}
