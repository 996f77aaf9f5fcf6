import type { RequestPage } from './pagePaths';
import { closePageAt, pushPage } from './useNavStore';

interface Pending<Request, Answer> {
  request: Request;
  settled: boolean;
  settle: (answer: Answer | null) => void;
}

/** Pages that are opened with a question: the ID of the question ends their path. `prefix` begins the IDs. */
export function createPageRequests<Request, Answer>(prefix: string, page: RequestPage) {
  const pending = new Map<string, Pending<Request, Answer>>();
  let lastNumber = 0;
  return {
    /** Null when the user leaves the page without an answer. */
    ask(request: Request): Promise<Answer | null> {
      lastNumber += 1;
      const id = `${prefix}${lastNumber}`;
      return new Promise((settle) => {
        pending.set(id, { request, settled: false, settle });
        pushPage(`${page}/${id}`);
      });
    },

    /** Nothing for an ID from before the app was reloaded. */
    find: (id: string): Request | undefined => pending.get(id)?.request,

    /** Answers once, and closes the page. */
    answer(id: string, answer: Answer): void {
      const found = pending.get(id);
      if (!found || found.settled) return;
      found.settled = true;
      found.settle(answer);
      closePageAt(`${page}/${id}`);
    },

    /** The page is gone. */
    drop(id: string): void {
      const found = pending.get(id);
      if (found && !found.settled) found.settle(null);
      pending.delete(id);
    },
  };
}
