/** What a service worker's global scope has beside that of a page; the project's types know pages only. */

export interface WindowClient {
  /**
   * With ports listed in transfer, the sender gives them up and the page becomes their owner.
   */
  postMessage(message: unknown, transfer?: Transferable[]): void;
  focus?(): Promise<unknown>;
}

interface ExtendableEvent extends Event {
  /**
   * The browser may stop the worker once its listeners have returned; a promise handed over here
   * keeps it running until that promise settles.
   */
  waitUntil(work: Promise<unknown>): void;
}

export interface PushEvent extends ExtendableEvent {
  data: { json(): unknown; text(): string } | null;
}

export interface FetchEvent extends ExtendableEvent {
  request: Request;
  /**
   * Must be called while the listener still runs, not after an await; otherwise the browser loads
   * the request itself.
   */
  respondWith(response: Promise<Response>): void;
}

interface ServiceWorkerEvents {
  install: ExtendableEvent;
  activate: ExtendableEvent;
  push: PushEvent;
  notificationclick: ExtendableEvent & { notification: Notification };
  message: ExtendableEvent & { data: unknown; ports: readonly MessagePort[] };
  fetch: FetchEvent;
  error: ErrorEvent;
  unhandledrejection: PromiseRejectionEvent;
}

interface ServiceWorkerScope {
  registration: ServiceWorkerRegistration;
  clients: {
    /**
     * With includeUncontrolled the list also has open pages that this worker does not control yet.
     */
    matchAll(options: { type: 'window'; includeUncontrolled: boolean }): Promise<WindowClient[]>;
    openWindow?(url: string): Promise<unknown>;
    claim(): Promise<void>;
  };
  skipWaiting(): Promise<void>;
  addEventListener<Type extends keyof ServiceWorkerEvents>(
    type: Type,
    listener: (event: ServiceWorkerEvents[Type]) => void,
  ): void;
}

/**
 * The cast checks nothing at run time: a member declared wrongly above fails only where it is
 * used.
 */
export const scope = globalThis as unknown as ServiceWorkerScope;

/**
 * The error is spread so that a call without one does not print "undefined" after the text.
 */
export const warn = (text: string, error?: unknown) => console.warn(`[SW] ${text}`, ...(error ? [error] : []));
