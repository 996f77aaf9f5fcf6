/** One request serves everybody who asks while it is under way, and its answer for a while after it. */
export function createBriefCopy<T>(freshMs: number, request: () => Promise<T>) {
  let copy: { at: number; value: T } | null = null;
  let inFlight: Promise<T> | null = null;
  const peek = (): T | null => (copy && Date.now() - copy.at < freshMs ? copy.value : null);
  return {
    /** The copy while it is fresh, without a request. */
    peek,
    /** Something has changed: what is on its way may tell how it was before. */
    invalidate(): void {
      copy = null;
      inFlight = null;
    },
    fetch(force = false): Promise<T> {
      if (!force) {
        const fresh = peek();
        if (fresh) return Promise.resolve(fresh);
        if (inFlight) return inFlight;
      }
      const started: Promise<T> = request().then((value) => {
        if (inFlight === started) copy = { at: Date.now(), value };
        return value;
      });
      inFlight = started;
      const release = () => {
        if (inFlight === started) inFlight = null;
      };
      started.then(release, release);
      return started;
    },
  };
}
