/** Calls the handlers of a type in the order they were added; a handler may remove itself or others. */
export function createEmitter<Events extends object>() {
  const handlers = new Map<keyof Events, ((payload: never) => void)[]>();

  function off<K extends keyof Events>(type: K, handler: (payload: Events[K]) => void): void {
    const list = handlers.get(type);
    const index = list?.indexOf(handler) ?? -1;
    if (index >= 0) list?.splice(index, 1);
  }

  return {
    /** Gives the function that removes the handler again. */
    on<K extends keyof Events>(type: K, handler: (payload: Events[K]) => void): () => void {
      const list = handlers.get(type) ?? [];
      list.push(handler);
      handlers.set(type, list);
      return () => off(type, handler);
    },
    off,
    emit<K extends keyof Events>(type: K, payload: Events[K]): void {
      const list = (handlers.get(type) ?? []) as ((payload: Events[K]) => void)[];
      for (const handler of [...list]) handler(payload);
    },
  };
}

/** Those who want to hear of one thing; they are told in the order they came. */
export function createListeners<Args extends unknown[] = []>() {
  const listeners = new Set<(...args: Args) => void>();
  return {
    /** Gives the function that removes the listener again. */
    listen(listener: (...args: Args) => void): () => void {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
    tell(...args: Args): void {
      for (const listener of [...listeners]) listener(...args);
    },
  };
}
