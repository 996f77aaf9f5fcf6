/** Web views that cannot suspend WebAssembly get the build of the database that never waits, which lies beside the other. */
export const canSuspendWasm = () => 'Suspending' in WebAssembly;

export const sqliteModulePath = (wasmPath: string): string =>
  canSuspendWasm() ? wasmPath : wasmPath.replace(/\.wasm(?=$|[?#])/, '-sync.wasm');
