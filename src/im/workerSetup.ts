/** The same mark that the page's own console redaction leaves. */
const MASKED = Symbol.for('vrelmoot.consoleRedact');
/**
 * Matches the base64url start of a JSON web token, then a dot, the payload and, if present, the
 * signature: 'token=eyJ…' is printed as 'token=***'.
 */
const TOKEN = /eyJ[\w-]{15,}\.[\w-]{5,}\.?[\w-]*/g;

/** Keeps tokens out of what the core prints. */
export function installTokenMask(target: Console): void {
  // A second installation would wrap the wrapped methods again.
  if (Reflect.get(target, MASKED)) return;
  Reflect.set(target, MASKED, true);
  // The cheap search for 'eyJ' spares ordinary lines the regular expression.
  const mask = (value: unknown) =>
    typeof value === 'string' && value.includes('eyJ') ? value.replace(TOKEN, '***') : value;
  for (const name of ['log', 'info', 'warn', 'error', 'debug'] as const) {
    const print = target[name].bind(target);
    target[name] = (...args: unknown[]) => print(...args.map(mask));
  }
}

type Mark = (label: string) => void;

const CORE_MODULE = 'im-core.wasm';
const addressOf = (input: RequestInfo | URL) =>
  typeof input === 'string' ? input : input instanceof URL ? input.href : input.url;

/** Marks how far the download and the start of a compiled core have come. */
export function instrumentCoreStart(mark: Mark): void {
  // Bound to self, since fetch fails when it is called on another object.
  const fetchFile = self.fetch.bind(self);
  self.fetch = async (input, init) => {
    if (!addressOf(input).includes(CORE_MODULE)) return fetchFile(input, init);
    // Same precedence as fetch itself: init, then the request, then GET.
    const method = init?.method ?? (input instanceof Request ? input.method : 'GET');
    mark(`wasm:fetch-${method}-start`);
    const response = await fetchFile(input, init);
    mark(`wasm:fetch-${method}-headers`);
    return response;
  };

  // Browsers offer Cache only in secure contexts.
  if (typeof Cache !== 'undefined') {
    const match = Cache.prototype.match;
    // A plain function, because `this` has to be the cache that was asked.
    Cache.prototype.match = async function (request, options) {
      if (!addressOf(request).includes(CORE_MODULE)) return match.call(this, request, options);
      mark('wasm:cache-match-start');
      const found = await match.call(this, request, options);
      mark(found ? 'wasm:cache-hit' : 'wasm:cache-miss');
      return found;
    };
  }

  const instantiate = WebAssembly.instantiateStreaming.bind(WebAssembly);
  WebAssembly.instantiateStreaming = async (source, imports) => {
    mark('wasm:instantiate-start');
    // A failure leaves out the 'done' mark and reaches the caller unchanged.
    const result = await instantiate(source, imports);
    mark('wasm:instantiate-done');
    return result;
  };
}

/** The loader script of a compiled core brings the class that runs it. */
export function markCoreRun(mark: Mark): void {
  // The script must have run before this, otherwise there is no class to wrap and no mark is set.
  const runtime = (globalThis as { Go?: { prototype: { run(...args: unknown[]): unknown } } }).Go;
  if (!runtime) return;
  const { run } = runtime.prototype;
  runtime.prototype.run = function (...args) {
    mark('wasm:go-run');
    return run.apply(this, args);
  };
}
