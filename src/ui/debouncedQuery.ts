const DEFAULT_TIMERS = {
  set: (run: () => void, ms: number): unknown => setTimeout(run, ms),
  clear: (timer: unknown) => clearTimeout(timer as ReturnType<typeof setTimeout>),
};

interface DebouncedQueryOptions {
  initial: string;
  /** asked before every wait */
  getDelay: () => number;
  onQuery: (text: string) => void;
  /** what Enter calls, if anything */
  getSubmit: () => ((text: string) => void) | undefined;
  timers?: typeof DEFAULT_TIMERS;
}

/**
 * Turns typing into queries: one after each pause, none twice, an empty one at once. What is being composed counts too:
 * many phones compose every word until the blank after it. Only Enter, which may choose a word, waits for the end.
 */
export function createDebouncedQuery({
  initial,
  getDelay,
  onQuery,
  getSubmit,
  timers = DEFAULT_TIMERS,
}: DebouncedQueryOptions) {
  let lastQuery = initial.trim();
  let isComposing = false;
  let isDisposed = false;
  let timer: unknown;

  const cancel = () => {
    timers.clear(timer);
    timer = undefined;
  };
  const emit = (text: string) => {
    const query = text.trim();
    if (query === lastQuery || isDisposed) return;
    lastQuery = query;
    onQuery(query);
  };
  const schedule = (text: string) => {
    cancel();
    const query = text.trim();
    if (!query) emit('');
    else if (query !== lastQuery) timer = timers.set(() => emit(query), Math.max(0, getDelay()));
  };

  return {
    input(text: string) {
      if (!isDisposed) schedule(text);
    },
    compositionStart() {
      isComposing = true;
    },
    compositionEnd(text: string) {
      isComposing = false;
      if (!isDisposed) schedule(text);
    },
    submit(text: string) {
      if (isComposing || isDisposed) return;
      cancel();
      const submit = getSubmit();
      if (!submit) return emit(text);
      lastQuery = text.trim();
      submit(lastQuery);
    },
    clear() {
      cancel();
      emit('');
    },
    dispose() {
      isDisposed = true;
      cancel();
    },
  };
}

export type DebouncedQuery = ReturnType<typeof createDebouncedQuery>;
