/*
 * Takes a package from download to installer as a chain of phases and reports each change through
 * a callback. Starting checks the preconditions, downloads with retries and then goes on to
 * install; a missing permission parks the machine until the app is resumed. Since a promise can't
 * be stopped from outside, each start takes a new run number, and work that returns after a
 * cancel, a dispose or a newer start finds itself stale and changes nothing. State is replaced,
 * never altered in place.
 */
import { readErrCodeText } from './updateErrors';

export type UpdateFailure = 'network' | 'integrity' | 'storage' | 'install' | 'unsupported';

export interface UpdateState {
  phase: 'idle' | 'downloading' | 'verifying' | 'needsPermission' | 'readyToInstall' | 'failed';
  /** bytes */
  received: number;
  /**
   * Null as long as the size is unknown.
   */
  total: number | null;
  failure: UpdateFailure | null;
  /**
   * Counts the times the machine ended in "failed", not the retries within a download. A new start
   * does not reset it, so the dialog can offer the browser from the second failure on.
   */
  failedAttempts: number;
}

interface UpdatePackage {
  url: string;
  /** 64 lower-case hexadecimal digits */
  sha256: string;
}

export interface UpdateDeps {
  supported: boolean;
  /** gives the path of the file; the phone has checked its digest by then */
  download(file: UpdatePackage, onProgress: (received: number, total: number) => void): Promise<string>;
  cancel(): void;
  canInstall(): Promise<boolean>;
  openInstallSettings(): void;
  install(path: string, sha256: string): Promise<void>;
  wait(ms: number): Promise<void>;
  log(message: string): void;
}

/**
 * One wait before each retry, so two entries make three tries.
 */
const RETRY_DELAYS_MS = [1000, 3000];
const START: UpdateState = { phase: 'idle', received: 0, total: null, failure: null, failedAttempts: 0 };

/**
 * Codes that are not listed count as network failures and are the only ones retried.
 */
const DOWNLOAD_FAILURES: Record<string, UpdateFailure> = {
  CHECKSUM_ERROR: 'integrity',
  STORAGE_FAILED: 'storage',
  BAD_ARGS: 'unsupported',
  URL_NOT_ALLOWED: 'unsupported',
};

export const isUpdateBusy = ({ phase }: UpdateState): boolean => phase === 'downloading' || phase === 'verifying';

/** One attempt after the other to bring a package onto the phone and to its installer. */
export function createUpdateMachine(file: UpdatePackage, deps: UpdateDeps, onState: (state: UpdateState) => void) {
  let state = START;
  let run = 0;
  let isCancelled = false;
  let isDisposed = false;
  // Keeps a second resume or tap from opening the installer twice. It stays set until the phone
  // has answered, even after a cancel, and start refuses to run meanwhile.
  let isInstalling = false;
  let path = '';

  const change = (patch: Partial<UpdateState>) => {
    if (isDisposed) return;
    state = { ...state, ...patch };
    onState(state);
  };
  const fail = (failure: UpdateFailure) =>
    change({ phase: 'failed', failure, failedAttempts: state.failedAttempts + 1 });
  // Must be asked again after each await, because anything may have happened in between.
  const isStale = (own: number) => isDisposed || isCancelled || own !== run;

  const install = async (own: number) => {
    if (isInstalling) return;
    isInstalling = true;
    try {
      const isAllowed = await deps.canInstall();
      // A cancel while the permission was being asked for must not open the installer.
      if (isStale(own)) return;
      if (!isAllowed) {
        change({ phase: 'needsPermission', failure: null });
        return;
      }
      await deps.install(path, file.sha256);
      if (!isStale(own)) change({ phase: 'readyToInstall', failure: null });
    } catch (error) {
      const code = readErrCodeText(error);
      deps.log(`install failed: ${code}`);
      if (isStale(own)) return;
      // The permission can be refused at this point although canInstall said yes, and that leads
      // to the settings, not to a failure.
      if (code === 'INSTALL_NOT_ALLOWED') change({ phase: 'needsPermission', failure: null });
      else fail(code === 'CHECKSUM_ERROR' ? 'integrity' : 'install');
    } finally {
      isInstalling = false;
    }
  };

  // True only when the path is set and the run is still current; start goes on to install on
  // nothing else.
  const download = async (own: number): Promise<boolean> => {
    for (let attempt = 0; ; attempt += 1) {
      try {
        path = await deps.download(file, (received, total) => {
          // A total of zero or less means that the size is not known.
          if (!isStale(own)) change({ received, total: total > 0 ? total : null });
        });
        return !isStale(own);
      } catch (error) {
        const code = readErrCodeText(error);
        if (isStale(own) || code === 'CANCELLED') return false;
        const failure = DOWNLOAD_FAILURES[code] ?? 'network';
        deps.log(`download failed (attempt ${attempt + 1}): ${failure}`);
        // At the third try the index is 2, past the end of the list, and the undefined delay ends
        // the loop.
        const delay = RETRY_DELAYS_MS[attempt];
        if (failure !== 'network' || delay === undefined) {
          fail(failure);
          return false;
        }
        await deps.wait(delay);
        if (isStale(own)) return false;
      }
    }
  };

  return {
    get state() {
      return state;
    },
    async start() {
      if (isDisposed || isUpdateBusy(state) || isInstalling) return;
      // Checked before the run number rises. Capitals in the digest or an empty url fail here
      // without a download.
      if (!deps.supported || !/^[0-9a-f]{64}$/.test(file.sha256) || !file.url) {
        deps.log('unsupported: not in android shell or manifest sha256 missing');
        change({ phase: 'failed', failure: 'unsupported' });
        return;
      }
      run += 1;
      const own = run;
      // Clearing this can't revive an earlier run, because its number no longer matches.
      isCancelled = false;
      change({ phase: 'downloading', received: 0, total: null, failure: null });
      if (!(await download(own))) return;
      change({ phase: 'verifying' });
      await install(own);
    },
    cancel() {
      if (!isUpdateBusy(state)) return;
      // Set before the phone is told, so the rejection that a cancelled download may give finds
      // its run stale.
      isCancelled = true;
      change({ phase: 'idle', failure: null });
      deps.cancel();
    },
    openInstallPermissionSettings() {
      if (state.phase === 'needsPermission') deps.openInstallSettings();
    },
    /** The person comes back, perhaps from the phone's settings. */
    async onResumed() {
      // An error while asking counts as "not allowed", and the machine stays where it is. The
      // current run number is passed on because no new download takes place.
      if (state.phase === 'needsPermission' && (await deps.canInstall().catch(() => false))) await install(run);
    },
    async installAgain() {
      if (state.phase === 'readyToInstall') await install(run);
    },
    dispose() {
      if (isDisposed) return;
      // Read first, since the phone is told to cancel only if work was under way. The callback is
      // not called any more after this.
      const wasBusy = isUpdateBusy(state);
      isCancelled = true;
      isDisposed = true;
      if (wasBusy) deps.cancel();
    },
  };
}

export type UpdateMachine = ReturnType<typeof createUpdateMachine>;
