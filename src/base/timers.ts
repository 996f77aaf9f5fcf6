export const delay = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms));

/** The result, or the default when it takes longer than `ms`; a failure is passed on. */
export function raceWithDefault<T, D>(pending: Promise<T>, ms: number, fallback: D): Promise<T | D> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const timeout = new Promise<D>((resolve) => {
    timer = setTimeout(() => resolve(fallback), ms);
  });
  return Promise.race([pending, timeout]).finally(() => clearTimeout(timer));
}

/** Runs the task in idle time, at the latest after `timeout`; gives the function that cancels it. */
export function runWhenIdle(task: () => void, { timeout = 3000, fallback = 1500 } = {}): () => void {
  if (typeof requestIdleCallback === 'function') {
    const handle = requestIdleCallback(() => task(), { timeout });
    return () => cancelIdleCallback(handle);
  }
  const timer = setTimeout(task, fallback);
  return () => clearTimeout(timer);
}

/** Runs the task once the current state is on the screen: after `frames` animation frames. Gives the cancel function. */
export function afterFrames(frames: number, task: () => void): () => void {
  let handle = requestAnimationFrame(function next() {
    frames -= 1;
    if (frames > 0) handle = requestAnimationFrame(next);
    else task();
  });
  return () => cancelAnimationFrame(handle);
}

/** Runs the task after the next frame has been painted. */
export function afterPaint(task: () => void): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const cancelFrame = afterFrames(1, () => {
    timer = setTimeout(task, 0);
  });
  return () => {
    cancelFrame();
    clearTimeout(timer);
  };
}
