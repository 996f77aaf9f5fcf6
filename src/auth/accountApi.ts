/*
 * Sends the account requests, from sign-in and registration to password reset and deletion, and
 * turns a successful sign-in into local state. The requests themselves mostly just shape the body
 * and return the reply; storing a session is left to `applyLoginResponse`, which the caller has to
 * run with the envelope. Some functions take a plain password and pass it through
 * `transformPassword`, while `changePassword` and `applyAccountDeletion` expect it already
 * transformed, so doing it twice or not at all is the mistake to avoid.
 */
import { type ApiEnvelope, businessApi } from '@/api/client';
import { storeCredentials, useMustChangePasswordStore } from '@/api/credentials';
import { setDeviceBound } from '@/api/deviceBinding';
import { currentPlatformID, devicePayload, getLocalDeviceId } from '@/api/deviceIdentity';
import { toast } from '@/api/toast';
import { transformPassword } from '@/api/transformPassword';
import { HOUR_MS } from '@/base/durations';
import { t } from '@/i18n/i18n';
import { useUserStore } from '@/store/useUserStore';
import { clearRegistering, noteSecuritySetupDone, setNeedSecuritySetup } from './accountMemory';
import { DEFAULT_SECURITY_QUESTIONS, normalizeAccount, type SecurityForm, type SecurityQuestion } from './accountRules';
import { setDeviceProtection } from './deviceProtection';

/** What every successful way in is answered with. */
export interface LoginReply {
  chatToken: string;
  imToken: string;
  userID: string;
  role?: string;
  operator?: unknown;
  tenantID?: string;
  mustChangePassword?: boolean;
  needSecuritySetup?: boolean;
  /**
   * Both times are needed to work out how long the protection lasts; one alone gives no length.
   */
  deviceTrust?: { trustedAt?: number; protectionUntil?: number };
  /** the sign-in has called off a deletion of the account */
  deletionWithdrawn?: boolean;
  /** registration only: the new account has to sign in by itself */
  needLogin?: boolean;
}

interface LoginRequest {
  account: string;
  password: string;
  withdrawDeletion?: boolean;
}

/**
 * Takes the plain password. `withdrawDeletion` enters the body only when it is true, since
 * spreading false or undefined adds nothing.
 */
export const loginRequest = ({ account, password, withdrawDeletion }: LoginRequest) =>
  businessApi.post<LoginReply>('/account/login', {
    account: normalizeAccount(account),
    password: transformPassword(password),
    ...(withdrawDeletion && { withdrawDeletion }),
    platform: currentPlatformID,
    ...devicePayload(),
  });

export interface Registration extends SecurityForm {
  account: string;
  nickname: string;
  password: string;
  inviteCode: string;
}

/** `needSignIn`: the account exists, but the reply holds no session. */
export async function registerAccount(form: Registration) {
  // `autoLogin` asks for a session in the same reply. The answer is trimmed here as in the reset
  // and setup requests, so stray spaces cannot make the same answer differ later.
  const body = {
    invitationCode: form.inviteCode,
    autoLogin: true,
    securityQuestionID: form.questionID,
    securityAnswer: form.answer.trim(),
    user: {
      nickname: form.nickname,
      faceURL: '',
      account: form.account,
      password: transformPassword(form.password),
      areaCode: form.areaCode,
      phoneNumber: form.phoneNumber,
    },
    platform: currentPlatformID,
    ...devicePayload(),
  };
  const envelope = await businessApi.post<LoginReply | undefined>('/account/register', body, { isRepeatable: true });
  const { data } = envelope;
  // A session needs both tokens: a reply with an `imToken` but no `chatToken` still means signing
  // in separately. Check this before giving the envelope to `applyLoginResponse`, which reads
  // `data` without a test.
  return { needSignIn: !data || data.needLogin === true || !data.imToken || !data.chatToken, envelope };
}

/** Undefined when nobody could tell. */
export async function isUsernameAvailable(account: string): Promise<boolean | undefined> {
  try {
    const { data } = await businessApi.post<{ available?: boolean }>('/account/check_username', { account });
    return data?.available;
  } catch {
    // A failed request is not reported as false, which would tell the person that the name is
    // taken.
    return undefined;
  }
}

export async function loadSecurityQuestions(): Promise<readonly SecurityQuestion[]> {
  try {
    const { data } = await businessApi.post<{ questions?: SecurityQuestion[] }>(
      '/account/security_questions',
      {},
      { isRepeatable: true },
    );
    // A missing list, an empty one and a failed request all end in the default questions, so the
    // form has no error to handle.
    return data?.questions?.length ? data.questions : DEFAULT_SECURITY_QUESTIONS;
  } catch {
    return DEFAULT_SECURITY_QUESTIONS;
  }
}

/**
 * The token in the reply is the one `submitNewPassword` needs. The answer is taken out of the form
 * only to be trimmed; the other fields go as they are.
 */
export const verifyResetIdentity = async ({ answer, ...form }: SecurityForm) =>
  (
    await businessApi.post<{ resetToken: string }>('/account/password/reset/verify', {
      ...form,
      answer: answer.trim(),
      platform: currentPlatformID,
      // a known device still gets an answer when strangers have tried too often
      deviceID: getLocalDeviceId(),
    })
  ).data;

export async function submitNewPassword(change: { resetToken: string; newPassword: string }): Promise<void> {
  // Takes the new password in plain and transforms it here, unlike `changePassword` below.
  const body = {
    resetToken: change.resetToken,
    newPassword: transformPassword(change.newPassword),
    platform: currentPlatformID,
    ...devicePayload(),
  };
  await businessApi.post('/account/password/reset/confirm', body, { isRepeatable: true });
}

export async function submitSecuritySetup({ answer, ...form }: SecurityForm): Promise<void> {
  // If this throws, the lines after it are skipped and the setup is not noted as done.
  await businessApi.post('/account/security/bind', { ...form, answer: answer.trim() });
  noteSecuritySetupDone();
  // Not awaited: the setup counts as finished even while the user's own data is still loading.
  void useUserStore.getState().getSelfInfoByReq();
}

/** Both passwords as `transformPassword` gives them. */
export const changePassword = (change: { userID: string; currentPassword: string; newPassword: string }) =>
  businessApi.post('/account/password/change', change);

/** What stands in the way of a deletion, and how long it takes. */
export const precheckAccountDeletion = async () =>
  (await businessApi.post<unknown>('/account/deletion/precheck', {})).data;

/** The password as `transformPassword` gives it. */
export const applyAccountDeletion = async (password: string) =>
  (await businessApi.post<unknown>('/account/deletion/apply', { password })).data;

/** Makes this device that of the user who has just signed in. */
export function applyLoginResponse({ data }: ApiEnvelope<LoginReply>): void {
  // Expects a reply that holds both tokens, because they are stored without a further check.
  const { chatToken, imToken, userID, role, tenantID, deviceTrust } = data;
  storeCredentials({ chatToken, imToken, userID });
  clearRegistering();
  // An empty or missing role or tenant is left out of the update. `operator` is tested with `in`
  // instead, so that an explicit null is passed on too.
  useUserStore.getState().updateSelfInfo({
    userID,
    ...(role && { role }),
    ...('operator' in data && { operator: data.operator }),
    ...(tenantID && { tenantID }),
  });
  // Comparing with true turns a missing field into false, so a flag set by an earlier sign-in does
  // not linger.
  useMustChangePasswordStore.getState().setMustChangePassword(data.mustChangePassword === true);
  setNeedSecuritySetup(data.needSecuritySetup === true);
  setDeviceBound(userID, devicePayload().appVersion);
  const { trustedAt, protectionUntil } = deviceTrust ?? {};
  // The length of the protection, later rounded to whole hours: an end 86,400,000 ms after
  // `trustedAt` gives 24. If either time is missing, the length is undefined.
  const freshMs = trustedAt && protectionUntil ? protectionUntil - trustedAt : undefined;
  setDeviceProtection(protectionUntil, freshMs && Math.round(freshMs / HOUR_MS));
  if (data.deletionWithdrawn) toast.success(t('accountDeletion.withdrawn'));
}
