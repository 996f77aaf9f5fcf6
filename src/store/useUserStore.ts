import { create } from 'zustand';
import { clearProfile, getChatToken, getImToken, useMustChangePasswordStore } from '@/api/credentials';
import { signOutDeviceQuietly } from '@/api/deviceApi';
import { clearDeviceBound } from '@/api/deviceBinding';
import { readErrCode } from '@/api/errorText';
import {
  isSessionExpiredError,
  isStaleSessionToken,
  reportSessionExpired,
  runSessionExpiryAction,
  type SessionExpiredReport,
  sessionEndMessageKey,
  setForceReloginNotifier,
} from '@/api/sessionPolicy';
import { toast } from '@/api/toast';
import { type BusinessUser, type ProfileChanges, updateUserProfile } from '@/api/userApi';
import { unsubscribeWebPush } from '@/api/webPush';
import { readLocal, writeLocal } from '@/base/storage';
import { describeError, diagLog } from '@/diagnostics/diagLog';
import { t } from '@/i18n/i18n';
import { type AppLocale, effectiveLanguage, setStoredLocale } from '@/i18n/localePreference';
import { IMSDK } from '@/im/imsdk';
import type { ImUser } from '@/im/types';
import { useDeviceProtectionStore } from './useDeviceProtectionStore';
import { ensurePeople, patchPerson, usePeopleStore } from './usePeopleStore';
import { runUserCleared } from './userScope';

/** The signed-in user as the IM core and the business server know them; `userID` is '' while signed out. */
export type SelfInfo = BusinessUser &
  Partial<Omit<ImUser, 'userID' | 'nickname' | 'faceURL'>> & {
    operator?: unknown;
    tenantID?: string;
  };

interface AppSettings {
  locale: AppLocale;
  /** notifications show the message, not only who wrote */
  showMessageDetail: boolean;
}

interface UserState {
  isLogining: boolean;
  isLoadingRuntime: boolean;
  selfInfo: SelfInfo;
  appSettings: AppSettings;
  updateIsLogining(flag: boolean): void;
  updateIsLoadingRuntime(flag: boolean): void;
  getSelfInfoByReq(): Promise<void>;
  updateSelfInfo(fields: Partial<SelfInfo>): void;
  updateAppSettings(fields: Partial<AppSettings>): void;
  /** `forced`: the server or an error ended the session, not the person. */
  userLogout(forced?: boolean): Promise<void>;
}

const SHOW_DETAIL_KEY = 'vq.showMessageDetail';
const NOBODY: SelfInfo = { userID: '', nickname: '', faceURL: '' };
const SELF_RETRY_MS = [5000, 15_000, 30_000];
const REVOCATION_GUARD_MS = 5000;

let retryTimer: ReturnType<typeof setTimeout> | undefined;
let retryPosition = 0;
/** Grows with every sign-out: what was asked before it belongs to somebody else. */
let signOuts = 0;
let logoutOverride: ((forced: boolean) => void | Promise<void>) | undefined;

/** The sign-in flow takes over the last part of the sign-out. */
export function setLogoutOverride(override: (forced: boolean) => void | Promise<void>): void {
  logoutOverride = override;
}

function endSession(report: SessionExpiredReport): void {
  reportSessionExpired(report, () => toast.error(t(report.messageKey)));
  void useUserStore.getState().userLogout(true);
}

export const useUserStore = create<UserState>()((set, get) => ({
  isLogining: false,
  isLoadingRuntime: false,
  selfInfo: NOBODY,
  appSettings: { locale: effectiveLanguage(), showMessageDetail: readLocal(SHOW_DETAIL_KEY) !== '0' },

  updateIsLogining: (isLogining) => set({ isLogining }),
  updateIsLoadingRuntime: (isLoadingRuntime) => set({ isLoadingRuntime }),
  updateSelfInfo: (fields) => set(({ selfInfo }) => ({ selfInfo: { ...selfInfo, ...fields } })),

  updateAppSettings: (fields) => {
    if (fields.locale) setStoredLocale(fields.locale);
    if (fields.showMessageDetail !== undefined) writeLocal(SHOW_DETAIL_KEY, fields.showMessageDetail ? '1' : '0');
    set(({ appSettings }) => ({ appSettings: { ...appSettings, ...fields } }));
  },

  getSelfInfoByReq: async () => {
    clearTimeout(retryTimer);
    const scope = signOuts;
    const isStale = () => scope !== signOuts;
    try {
      const { data } = await IMSDK.getSelfUserInfo();
      if (isStale()) return;
      retryPosition = 0;
      // What the business server has said about the user stays in force.
      get().updateSelfInfo({ ...data, ...usePeopleStore.getState().people[data.userID] });
      ensurePeople([data.userID]);
    } catch (error) {
      if (isStale()) return;
      if (isSessionExpiredError(error)) {
        diagLog(`getSelfInfo session invalid: ${describeError(error)}`, 'error');
        const messageKey = sessionEndMessageKey(readErrCode(error));
        runSessionExpiryAction(() => endSession({ messageKey, source: 'selfInfo' }));
        return;
      }
      diagLog(`getSelfInfo failed (non-auth, session kept): ${describeError(error)}`, 'warn');
      const delay = SELF_RETRY_MS[retryPosition];
      if (delay === undefined) return;
      retryPosition += 1;
      retryTimer = setTimeout(() => void get().getSelfInfoByReq(), delay);
    }
  },

  userLogout: async (forced = false) => {
    clearTimeout(retryTimer);
    retryPosition = 0;
    signOuts += 1;
    if (!forced) {
      try {
        await IMSDK.logout();
      } catch (error) {
        diagLog(`IMSDK.logout failed, continue local cleanup: ${describeError(error)}`, 'warn');
      }
    }
    await unsubscribeWebPush();
    if (!forced) await signOutDeviceQuietly();
    clearDeviceBound();
    useDeviceProtectionStore.getState().clearProtection();
    clearProfile();
    if (logoutOverride) {
      await logoutOverride(forced);
      return;
    }
    set({ selfInfo: NOBODY });
    runUserCleared();
    useMustChangePasswordStore.getState().setMustChangePassword(false);
  },
}));

usePeopleStore.subscribe(({ people }, before) => {
  const { selfInfo, updateSelfInfo } = useUserStore.getState();
  const own = people[selfInfo.userID];
  if (own && own !== before.people[selfInfo.userID]) updateSelfInfo(own);
});

/** Changes the signed-in user's own record. Fails with the error of the request. */
export async function saveOwnProfile(changes: ProfileChanges): Promise<void> {
  await updateUserProfile(changes);
  const { selfInfo, updateSelfInfo } = useUserStore.getState();
  updateSelfInfo(changes);
  patchPerson(selfInfo.userID, changes);
}

let lastRevocationAt = Number.NEGATIVE_INFINITY;

/** The business server says that the account or its sessions are over. */
export function onAccountRevoked(code: number, requestToken?: string): void {
  if (Date.now() - lastRevocationAt < REVOCATION_GUARD_MS || !getChatToken()) return;
  if (isStaleSessionToken(requestToken, [getChatToken(), getImToken()])) {
    diagLog(`account revoked (errCode ${code}) ignored: response belongs to a previous session`, 'warn');
    return;
  }
  lastRevocationAt = Date.now();
  diagLog(`account revoked (errCode ${code}): clearing session`, 'warn');
  endSession({ messageKey: sessionEndMessageKey(code), source: 'http', code });
}

setForceReloginNotifier((code, requestToken) => runSessionExpiryAction(() => onAccountRevoked(code, requestToken)));
