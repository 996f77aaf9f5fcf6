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

/**
 * Gives a runner for what people change. A second tap asks for the same as the last one and shares its operation;
 * whoever asks for anything else with that key waits for their turn. `wish`: all that tells two of them apart.
 */
export function createTurns() {
  const last = new Map<string, { asked: string; running: Promise<unknown> }>();
  return <T>(key: string, wish: unknown, operation: () => Promise<T>): Promise<T> => {
    const asked = JSON.stringify(wish);
    const before = last.get(key);
    if (before && before.asked === asked) return before.running as Promise<T>;
    const running = (before ? before.running.then(operation, operation) : operation()).finally(() => {
      if (last.get(key)?.running === running) last.delete(key);
    });
    last.set(key, { asked, running });
    return running;
  };
}

/**
 * For lists that one also changes: an answer that was asked for before the last change may not know of it, so it is
 * asked for again.
 */
export function createFreshReads() {
  let changes = 0;
  const read = async <T>(ask: () => Promise<T>): Promise<T> => {
    const before = changes;
    const answer = await ask();
    return before === changes ? answer : read(ask);
  };
  const noteChange = () => {
    changes += 1;
  };
  return { read, noteChange };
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
