/**
 * The phone shell's services as the app calls them. Outside the shell every call rejects and every
 * listener stays silent, so callers need no check of their own where a failure does no harm.
 */
export interface PluginListener {
  remove(): Promise<void> | void;
}

type Call<Args extends unknown[] = [], Result = unknown> = (...args: Args) => Promise<Result>;

interface ListenerHost<Events extends object> {
  addListener<K extends keyof Events & string>(
    event: K,
    handler: (payload: Events[K]) => void,
  ): Promise<PluginListener>;
}

interface PhoneShellBridge {
  getPlatform?(): string;
  isNativePlatform?(): boolean;
  isPluginAvailable?(name: string): boolean;
  convertFileSrc?(path: string): string;
  Plugins?: Record<string, Record<string, (...args: unknown[]) => Promise<unknown>> | undefined>;
}

interface BootTracer {
  mark?(label: string, at: number): void;
  flags?(): string;
  runtime?(): string;
}

/** Both are written by the phone shell before the page's scripts run. */
const shellGlobals = globalThis as { Capacitor?: PhoneShellBridge; VqBoot?: BootTracer };

export const phoneShell = (): PhoneShellBridge | undefined => shellGlobals.Capacitor;

/** The shell's boot tracer; it never throws, and says '' where there is none. */
export const VqBoot = {
  mark(label: string, at: number): void {
    try {
      shellGlobals.VqBoot?.mark?.(label, at);
    } catch {
      // Measuring never disturbs the start.
    }
  },
  /** Whether a flag such as "snap=0" is set. */
  hasFlag(flag: string): boolean {
    try {
      return (shellGlobals.VqBoot?.flags?.() ?? '').split(/\s+/).includes(flag);
    } catch {
      return false;
    }
  },
  /** the message core that the shell asks for: "wasm" for the page's own */
  runtime(): string {
    try {
      return shellGlobals.VqBoot?.runtime?.() ?? '';
    } catch {
      return '';
    }
  },
};

/** Looks the plugin up at every call: the shell may register it after this module was evaluated. */
function plugin<T extends object>(name: string): T {
  return new Proxy({} as T, {
    get(_, method) {
      if (typeof method !== 'string') return undefined;
      return async (...args: unknown[]) => {
        const operation = phoneShell()?.Plugins?.[name]?.[method];
        if (!operation) throw new Error(`${name}.${method} is not available`);
        return operation(...args);
      };
    },
  });
}

interface NativeInvite {
  roomID: string;
  [field: string]: unknown;
}
export interface NativeCallAction {
  action: string;
  invite?: NativeInvite;
  caller?: string;
}

export const AppPlugin = plugin<
  ListenerHost<{ backButton: unknown; appUrlOpen: { url: string }; resume: unknown }> & {
    minimizeApp: Call;
    getLaunchUrl: Call<[], { url: string } | undefined>;
  }
>('App');

export const KeyboardPlugin = plugin<ListenerHost<{ keyboardDidShow: unknown; keyboardDidHide: unknown }>>('Keyboard');

/** "dark" asks for light signs on a dark bar. */
export const SystemBarsPlugin = plugin<{
  setStyle: Call<[{ style: 'DARK' | 'LIGHT'; bar: 'StatusBar' | 'NavigationBar' }]>;
}>('SystemBars');

export const VrelImSdk = plugin<
  ListenerHost<{ sessionEnd: { reason?: string }; im: { m: string; a: unknown[] } }> & {
    invoke: Call<[{ method: string; args: unknown[]; [field: string]: unknown }]>;
    stageFileOpen: Call<[{ name: string; size: number }], { id: string }>;
    stageFileAppend: Call<[{ id: string; data: string }]>;
    stageFileClose: Call<[{ id: string }], { path: string }>;
    stageFileDiscard: Call<[{ id: string }]>;
    stageFileRelease: Call<[{ paths: string[] }]>;
    setRemoteRuntime: Call<[{ value: string }], { next?: string }>;
    attach: Call;
  }
>('VrelImSdk');

export const VrelPush = plugin<
  ListenerHost<{ tokenRefresh: { token: string }; notificationTap: { conversationID?: string } }> & {
    checkPermission: Call<[], { notifications?: string }>;
    requestPermission: Call<[], { notifications?: string }>;
    openNotificationSettings: Call;
    getToken: Call<[], { token: string }>;
    deleteToken: Call;
    setPrefs: Call<[{ loggedIn: boolean; globalDnd: boolean; mutedConversationIDs: string[] }]>;
    clearMessageNotification: Call;
    notifyMessage: Call<[{ clientMsgIDs: string[] }]>;
    retractMessage: Call<[{ clientMsgID: string }]>;
  }
>('VrelPush');

export const VrelCall = plugin<
  ListenerHost<{ callAction: NativeCallAction }> & {
    getPermissionState: Call<[], { fullScreenIntent?: string; backgroundPopup?: string }>;
    openFullScreenIntentSettings: Call;
    openBackgroundPopupSettings: Call;
    declineNative: Call<[{ invite?: NativeInvite }]>;
    showIncoming: Call<[{ invite: object; caller: string }]>;
    dismissIncoming: Call<[{ roomID: string; releaseLockScreen: boolean }]>;
    isRinging: Call<[], { ringing?: boolean; invite?: NativeInvite }>;
    getRingerMode: Call<[], { mode?: string }>;
    startOngoing: Call<[{ video: boolean }], { started?: boolean }>;
    stopOngoing: Call;
    setSpeaker: Call<[{ on: boolean }]>;
    setKeepScreenOn: Call<[{ on: boolean }]>;
    getMediaPermissions: Call<[], { camera?: string | boolean }>;
  }
>('VrelCall');

export const VrelDevice = plugin<{
  getDeviceId: Call<[], { deviceId?: unknown }>;
  getDeviceInfo: Call<[], { manufacturer?: unknown; model?: unknown; osVersion?: unknown }>;
  setBarColors: Call<[{ top: string; bottom: string }]>;
  setThemeMode: Call<[{ mode: string }]>;
  setSecure: Call<[{ value: boolean }]>;
}>('VrelDevice');

export interface NativeCapture {
  path: string;
  name?: string;
  mime?: string;
  kind?: string;
}

export const VrelFile = plugin<
  ListenerHost<{ progress: { id: string; loaded: number; total: number } }> & {
    openRemoteFile: Call<[{ id: string; url: string; fileName: string }]>;
    cancel: Call<[{ id: string }]>;
    peekRestoredCapture: Call<[], NativeCapture | undefined>;
    ackRestoredCapture: Call;
  }
>('VrelFile');

type GalleryPayload = { data: string; mimeType: string; fileName: string } | { url: string; fileName: string };

export const VrelMediaStore = plugin<{
  saveImage: Call<[GalleryPayload], { uri?: string }>;
  saveVideo: Call<[GalleryPayload], { uri?: string }>;
}>('VrelMediaStore');

export interface UpdateInfo {
  hasUpdate: boolean;
  /** the update may not be dismissed */
  force: boolean;
  version: string;
  build: string;
  url: string;
  sha256: string;
  notes: string;
  notes_i18n?: Record<string, string>;
}

export const VrelUpdate = plugin<
  ListenerHost<{ downloadProgress: { received: number; total: number } }> & {
    check: Call<[], UpdateInfo>;
    getInfo: Call<[], { version: string; build: string | number }>;
    pending: Call<[Record<string, never>], { path?: string }>;
    download: Call<[{ url: string; sha256: string }], { path: string }>;
    cancel: Call;
    canInstall: Call<[], { allowed: boolean }>;
    openInstallSettings: Call;
    install: Call<[{ path: string; sha256: string }]>;
    openInBrowser: Call<[{ url: string }]>;
  }
>('VrelUpdate');
