/** Does one of several things: when it fails that is logged, and the others are done all the same. */
export function attempt(what: string, work: () => void): void {
  try {
    work();
  } catch (error) {
    console.error(`${what} failed:`, error);
  }
}

/** Does something again and again, whether it works out or not; gives the function that ends it. */
export function repeat(everyMs: number, what: string, work: () => void): () => void {
  const timer = setInterval(() => attempt(what, work), everyMs);
  return () => clearInterval(timer);
}
