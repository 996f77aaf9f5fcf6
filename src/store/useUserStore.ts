import { create } from 'zustand';
import { isSessionExpiredError, sessionEndReasonOf, terminateSession } from '@/api/sessionPolicy';
import { type BusinessUser, type ProfileChanges, updateUserProfile } from '@/api/userApi';
import { createTurns } from '@/base/singleFlight';
import { onLocalChange, readLocal, writeLocal } from '@/base/storage';
import { describeError, diagLog } from '@/diagnostics/diagLog';
import { type AppLocale, effectiveLanguage, setStoredLocale } from '@/i18n/localePreference';
import { IMSDK } from '@/im/imsdk';
import type { ImUser } from '@/im/types';
import { ensurePeople, patchPerson, usePeopleStore } from './usePeopleStore';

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
}

const SHOW_DETAIL_KEY = 'vq.showMessageDetail';
const readShowDetail = () => readLocal(SHOW_DETAIL_KEY) !== '0';

const NOBODY: SelfInfo = { userID: '', nickname: '', faceURL: '' };
const SELF_RETRY_MS = [5000, 15_000, 30_000];

let retryTimer: ReturnType<typeof setTimeout> | undefined;
let retryPosition = 0;

export const useUserStore = create<UserState>()((set, get) => ({
  isLogining: false,
  isLoadingRuntime: false,
  selfInfo: NOBODY,
  appSettings: { locale: effectiveLanguage(), showMessageDetail: readShowDetail() },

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
    try {
      const { data } = await IMSDK.getSelfUserInfo();
      retryPosition = 0;
      // What the business server has said about the user stays in force.
      get().updateSelfInfo({ ...data, ...usePeopleStore.getState().people[data.userID] });
      ensurePeople([data.userID]);
    } catch (error) {
      if (isSessionExpiredError(error)) {
        diagLog(`getSelfInfo session invalid: ${describeError(error)}`, 'error');
        terminateSession(sessionEndReasonOf(error));
        return;
      }
      diagLog(`getSelfInfo failed (non-auth, session kept): ${describeError(error)}`, 'warn');
      const delay = SELF_RETRY_MS[retryPosition];
      if (delay === undefined) return;
      retryPosition += 1;
      retryTimer = setTimeout(() => void get().getSelfInfoByReq(), delay);
    }
  },
}));

onLocalChange(
  () => SHOW_DETAIL_KEY,
  () => {
    const { appSettings } = useUserStore.getState();
    useUserStore.setState({ appSettings: { ...appSettings, showMessageDetail: readShowDetail() } });
  },
);

/** '' while signed out */
export const selfUserID = (): string => useUserStore.getState().selfInfo.userID;
export const useSelfUserID = (): string => useUserStore(({ selfInfo }) => selfInfo.userID);

usePeopleStore.subscribe(({ people }, before) => {
  const { selfInfo, updateSelfInfo } = useUserStore.getState();
  const own = people[selfInfo.userID];
  // the server leaves the role out for whoever has none, or none any more
  if (own && own !== before.people[selfInfo.userID]) updateSelfInfo({ role: undefined, ...own });
});

const inTurn = createTurns();

/** Changes the signed-in user's own record. Fails with the error of the request. */
export const saveOwnProfile = (changes: ProfileChanges): Promise<void> =>
  inTurn('self', changes, async () => {
    await updateUserProfile(changes);
    const { selfInfo, updateSelfInfo } = useUserStore.getState();
    updateSelfInfo(changes);
    patchPerson(selfInfo.userID, changes);
  });
