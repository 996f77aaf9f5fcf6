import { queryOptions } from '@tanstack/react-query';
import { businessApi } from '@/api/client';
import { FALLBACK_TEXT_KEY, NETWORK_TEXT_KEY, readErrCode } from '@/api/errorText';
import { fieldsOf } from '@/base/records';
import { useAnswer } from '@/components/useAnswer';
import { diagLog } from '@/diagnostics/diagLog';
import { imageFormatOfBytes, readHead } from '@/media/mediaFormats';
import { watchOfficialNotices } from '@/store/officialNotices';
import { askAgain, askNow, queries } from '@/store/queries';
import { refreshPerson } from '@/store/usePeopleStore';
import { selfUserID } from '@/store/useUserStore';
import { type ApplicationFacts, buildApplicationBody, type OrgType, type VerificationForm } from './verificationForm';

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

const QUERY_KEY = ['verification'];

async function loadStatus(): Promise<VerificationStatus> {
  const status = readStatus((await businessApi.post('/verification/status', {})).data);
  const before = queries.getQueryData<VerificationStatus>(QUERY_KEY)?.state;
  // the badge beside one's own name goes with it
  if (before && before !== status.state) void refreshPerson(selfUserID());
  return status;
}

const verificationStatus = queryOptions({ queryKey: QUERY_KEY, queryFn: loadStatus, staleTime: 30_000 });

const ask = () => askNow(verificationStatus).catch(() => undefined); // pages say so, and offer to try again

// Every decision comes with a notice of the official account.
watchOfficialNotices(() => {
  askAgain(QUERY_KEY);
  if (queries.getQueryData(QUERY_KEY)) void ask();
});

export function useVerificationStatus() {
  const { data, isError, refetch } = useAnswer(verificationStatus);
  const { state, application, canApplyAt = 0 } = data ?? {};
  return { state, application, canApplyAt, isFailed: isError, retry: refetch };
}

/** What holds after a change, if it can be read. */
function statusAfterChange(): Promise<VerificationStatus | undefined> {
  askAgain(QUERY_KEY);
  return ask();
}

/** Nobody is shown the state before a change that was made. */
async function showStatusAfterChange(): Promise<void> {
  if (!(await statusAfterChange())) await queries.resetQueries({ queryKey: QUERY_KEY });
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
    await showStatusAfterChange();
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
    await showStatusAfterChange();
    return { ok: true };
  } catch (error) {
    const status = await statusAfterChange();
    const isGone = status !== undefined && status.application?.applicationID !== applicationID;
    if (isGone) return { ok: true };
    const isDecided = status !== undefined && status.state !== 'pending';
    return isDecided ? { ok: false, key: 'verif.alreadyReviewed' } : refusedBy('withdraw', error);
  }
}
