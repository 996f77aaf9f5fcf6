/** Gives a runner that hands the running operation of a key to everybody who asks for the same key meanwhile. */
export function createSingleFlight() {
  const running = new Map<string, Promise<unknown>>();
  return <T>(key: string, operation: () => Promise<T>): Promise<T> => {
    const current = running.get(key);
    if (current) return current as Promise<T>;
    const started = operation().finally(() => running.delete(key));
    running.set(key, started);
    return started;
  };
}

/** Lets the answer of an older request be recognised and dropped. */
export function createGenerationCounter() {
  let generation = 0;
  return {
    bump: () => ++generation,
    current: () => generation,
    isCurrent: (candidate: number) => candidate === generation,
  };
}
