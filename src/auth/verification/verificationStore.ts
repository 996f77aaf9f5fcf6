import { create } from 'zustand';
import { businessApi } from '@/api/client';
import { FALLBACK_TEXT_KEY, NETWORK_TEXT_KEY, readErrCode } from '@/api/errorText';
import { fieldsOf } from '@/base/records';
import { createSingleFlight } from '@/base/singleFlight';
import { diagLog } from '@/diagnostics/diagLog';
import { imageFormatOfBytes, readHead } from '@/media/mediaFormats';
import { watchOfficialNotices } from '@/store/officialNotices';
import { refreshPerson } from '@/store/usePeopleStore';
import { selfUserID } from '@/store/useUserStore';
import { type ApplicationFacts, buildApplicationBody, type OrgType, type VerificationForm } from './verificationForm';

const STATUS_FRESH_MS = 30_000;
const UPLOAD_MAX_BYTES = 5 * 1024 * 1024;
const UPLOAD_TIMEOUT_MS = 120_000;
const UPLOAD_FORMATS = ['jpeg', 'png', 'webp'];

const STATES = ['none', 'pending', 'rejected', 'approved', 'revoked'] as const;
export type VerificationState = (typeof STATES)[number];

export interface VerificationApplication extends ApplicationFacts {
  applicationID: string;
  rejectReason?: string;
  submittedAt?: number;
  reviewedAt?: number;
}

interface VerificationStatus {
  state: VerificationState;
  application?: VerificationApplication;
  /** from when an organisation that lost its badge may apply again */
  canApplyAt: number;
}

interface StatusStore {
  status?: VerificationStatus;
  loading: boolean;
  /** of the last load */
  failed: boolean;
  fetchedAt: number;
}

const useVerificationStatusStore = create<StatusStore>()(() => ({ loading: false, failed: false, fetchedAt: 0 }));

const orgTypeOf = (value: unknown): OrgType => {
  if (value === 'individual_business' || value === 'individual') return 'individual_business';
  return value === 'overseas' ? 'overseas' : 'company';
};

function readStatus(data: unknown): VerificationStatus {
  const { state, application, canApplyAt } = fieldsOf(data);
  const fields = application ? (application as VerificationApplication) : undefined;
  return {
    state: STATES.find((known) => known === state) ?? 'none',
    application: fields && { ...fields, orgType: orgTypeOf(fields.orgType) },
    canApplyAt: typeof canApplyAt === 'number' ? canApplyAt : 0,
  };
}

const singleFlight = createSingleFlight();

async function loadStatus(): Promise<void> {
  useVerificationStatusStore.setState({ loading: true });
  try {
    const { data } = await businessApi.post('/verification/status', {});
    const before = useVerificationStatusStore.getState().status?.state;
    const status = readStatus(data);
    useVerificationStatusStore.setState({ status, failed: false, fetchedAt: Date.now() });
    // the badge beside one's own name goes with it
    if (before && before !== status.state) void refreshPerson(selfUserID());
  } catch (error) {
    console.warn('verification status failed:', error);
    useVerificationStatusStore.setState({ failed: true });
  } finally {
    useVerificationStatusStore.setState({ loading: false });
  }
}

/** Asks now; a load that runs already is joined. */
export const refreshVerificationStatus = (): Promise<void> => singleFlight('status', loadStatus);

export async function ensureVerificationStatus(): Promise<void> {
  const { status, fetchedAt } = useVerificationStatusStore.getState();
  if (!status || Date.now() - fetchedAt >= STATUS_FRESH_MS) await refreshVerificationStatus();
}

/** Every decision comes with a notice of the official account: whoever looks at the old state sees the new one. */
watchOfficialNotices(() => {
  if (useVerificationStatusStore.getState().status) void refreshVerificationStatus();
});

/** What holds after a change; a load that began before it does not count. Nothing when it could not be read. */
async function statusAfterChange(): Promise<VerificationStatus | undefined> {
  if (useVerificationStatusStore.getState().loading) await refreshVerificationStatus();
  await refreshVerificationStatus();
  const { failed, status } = useVerificationStatusStore.getState();
  return failed ? undefined : status;
}

/** What is known is out of date, and what holds could not be read: the page says so and offers to try again. */
const forgetStatus = () => useVerificationStatusStore.setState({ status: undefined, fetchedAt: 0 });

export function useVerificationStatus() {
  const { status, loading, failed } = useVerificationStatusStore();
  return {
    state: status?.state,
    application: status?.application,
    canApplyAt: status?.canApplyAt ?? 0,
    loading,
    failed,
  };
}

const ERROR_KEYS: Record<number, string> = {
  20028: 'uirVerificationErrorPending',
  20029: 'uirVerificationErrorLimit',
  20031: 'uirVerificationErrorRevokeCooldown',
  20030: 'errCodeBadRequest',
  1001: 'errCodeBadRequest',
};

const verificationErrorKey = (errCode: number | undefined): string =>
  errCode === undefined ? NETWORK_TEXT_KEY : (ERROR_KEYS[errCode] ?? FALLBACK_TEXT_KEY);

type VerificationOutcome<Result = unknown> = { ok: true } & Result;
interface Refused {
  ok: false;
  /** of the text that says why */
  key: string;
}

function refusedBy(what: string, error: unknown): Refused {
  const errCode = readErrCode(error);
  diagLog(`verification: ${what} failed: ${errCode ?? String(error)}`, 'warn');
  return { ok: false, key: verificationErrorKey(errCode) };
}

/** The picture goes out as it was picked: a reviewer has to read it. */
export async function uploadVerificationFile(
  file: File,
  kind: 'license' | 'letter',
): Promise<VerificationOutcome<{ fileID: string }> | Refused> {
  try {
    const format = imageFormatOfBytes(await readHead(file));
    if (!format || !UPLOAD_FORMATS.includes(format)) return { ok: false, key: 'uirVerificationErrorFileType' };
    if (file.size > UPLOAD_MAX_BYTES) return { ok: false, key: 'uirVerificationErrorFileTooLarge' };
    const form = new FormData();
    form.set('kind', kind);
    form.set('file', file);
    const { data } = await businessApi.post<{ fileID: string }>('/verification/upload', form, {
      timeout: UPLOAD_TIMEOUT_MS,
    });
    return { ok: true, fileID: data.fileID };
  } catch (error) {
    return refusedBy(`upload(${kind})`, error);
  }
}

/** Sends the application. When only the answer got lost, the status tells that it has arrived. */
export async function submitVerificationApplication(form: VerificationForm): Promise<VerificationOutcome | Refused> {
  const body = buildApplicationBody(form);
  try {
    await businessApi.post('/verification/apply', body);
    if (!(await statusAfterChange())) forgetStatus();
    return { ok: true };
  } catch (error) {
    const status = await statusAfterChange();
    const { orgName, creditCode } = status?.application ?? {};
    const hasArrived = status?.state === 'pending' && orgName === body.orgName && creditCode === body.creditCode;
    return hasArrived ? { ok: true } : refusedBy('apply', error);
  }
}

export async function withdrawVerificationApplication(applicationID: string): Promise<VerificationOutcome | Refused> {
  try {
    await businessApi.post('/verification/withdraw', { applicationID });
    if (!(await statusAfterChange())) forgetStatus();
    return { ok: true };
  } catch (error) {
    const status = await statusAfterChange();
    const isGone = status !== undefined && status.application?.applicationID !== applicationID;
    if (isGone) return { ok: true };
    const isDecided = status !== undefined && status.state !== 'pending';
    return isDecided ? { ok: false, key: 'verif.alreadyReviewed' } : refusedBy('withdraw', error);
  }
}
