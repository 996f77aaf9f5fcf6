/*
 * Joins the browser's socket, upload, timers, database worker and file storage into one core, puts
 * the facade around it, and keeps the result for the life of the module.
 */
import { openBrowserSocket } from './browserSocket';
import { uploadByRequest } from './browserUpload';
import { createCore } from './createCore';
import { claimDatabase, claimLeftDatabases, deleteFilesOfOthers } from './databaseClaim';
import { createDatabaseWorker } from './databaseWorker';
import { createFacade } from './facade';
import { createFileStorage } from './fileStorage';
import type { Sdk, SdkConfig } from './sdkTypes';

let sdk: Sdk | null = null;

/** The one core of this page or worker; a second call gives the same object. */
export function getSDK({ sqlWasmPath }: SdkConfig): Sdk {
  // The path counts in the first call; a later call with another one still gets the core that runs
  // with the first.
  sdk ??= createFacade((emit) =>
    createCore({
      now: Date.now,
      after(ms, run) {
        const timer = setTimeout(run, ms);
        return () => clearTimeout(timer);
      },
      openSocket: openBrowserSocket,
      database: createDatabaseWorker(sqlWasmPath),
      // A function, so that this worker starts when the core asks for it, unlike the one above,
      // which starts at once.
      openSecondDatabase: () => createDatabaseWorker(sqlWasmPath),
      claimDatabase,
      claimLeftDatabases,
      deleteFilesOfOthers,
      files: createFileStorage(),
      upload: uploadByRequest,
      emit,
      logError: (text, error) => console.error(text, error),
    }),
  );
  return sdk;
}
