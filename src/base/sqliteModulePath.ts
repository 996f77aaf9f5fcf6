/** Web views that cannot suspend WebAssembly get the larger build of the database, which lies beside the other. */
export const canSuspendWasm = () => 'Suspending' in WebAssembly;

export const sqliteModulePath = (wasmPath: string): string =>
  canSuspendWasm() ? wasmPath : wasmPath.replace(/\.wasm(?=$|[?#])/, '-asyncify.wasm');
