/** Settings of a build: `VITE_` ones come from the environment, `VREL_` ones are written by the build itself. */
interface ImportMetaEnv {
  readonly VITE_API_BASE?: string;
  readonly VITE_IM_WS_URL?: string;
  readonly VITE_STORAGE_BASE?: string;
  readonly VITE_MEDIA_BASE?: string;
  /** further origins, separated by commas, from which files may be downloaded */
  readonly VITE_MEDIA_ORIGINS?: string;
  /** host names of development servers, separated by commas; one with a leading dot stands for all its subdomains */
  readonly VITE_DEV_MEDIA_HOSTS?: string;
  /** host names, separated by commas, whose invite links the app opens; the first one is the app's own */
  readonly VITE_DEEP_LINK_HOSTS?: string;
  /** address of the media server of calls, as the business server names it */
  readonly VITE_CALL_SERVER?: string;
  readonly VITE_LEGAL_OPERATOR?: string;
  readonly VITE_LEGAL_CONTACT?: string;
  /** '0' keeps the message core out of a worker */
  readonly VITE_SDK_WORKER?: string;
  /** '1' lets the message core log everything */
  readonly VITE_SDK_VERBOSE?: string;
  readonly VREL_BUILD_INFO?: { version: string; commit: string; builtAt: string };
  /** the message core's three files, relative to the page, with their content versions */
  readonly VREL_SDK_ASSETS?: { coreWasmPath: string; sqlWasmPath: string; wasmExecUrl: string };
}
