import axios, { type AxiosError, AxiosHeaders, type AxiosResponse } from 'axios';
import { apiBase, imApiBase } from '@/base/config';
import { newOperationID } from '@/base/ids';
import { noteServerDate } from '@/base/serverClock';
import { diagLog } from '@/diagnostics/diagLog';
import { t } from '@/i18n/i18n';
import { getChatToken, getImToken, useMustChangePasswordStore } from './credentials';
import { isUnanswered, readErrCode, UnansweredError } from './errorText';
import {
  isAccountRevokedCode,
  isSessionExpiredCode,
  isStaleSessionToken,
  sessionEndReasonOf,
  terminateSession,
} from './sessionPolicy';
import { toast } from './toast';
import { withRetry } from './withRetry';

/** Every answer of the business and the message server. */
export interface ApiEnvelope<T = unknown> {
  /** 0 on success */
  errCode: number;
  /** never shown to the user */
  errMsg: string;
  errDlt: string;
  data: T;
}

export interface RequestOptions {
  headers?: Record<string, string | undefined>;
  /** milliseconds */
  timeout?: number;
  signal?: AbortSignal;
  /** Doing it twice changes nothing: it is asked again when no answer comes, and what was done does not count as failed. */
  isRepeatable?: boolean;
}

export interface ApiClient {
  /** Resolves with the envelope of a success; rejects with the envelope of a refusal, or with an error that `isUnanswered` knows. */
  post<T = unknown>(path: string, body?: unknown, options?: RequestOptions): Promise<ApiEnvelope<T>>;
  get<T = unknown>(path: string, options?: RequestOptions): Promise<ApiEnvelope<T>>;
}

const REQUEST_TIMEOUT_MS = 25_000;
const PASSWORD_CHANGE_REQUIRED_CODE = 20904;

/** What a refusal does to the session, beside failing the request. */
function applySessionPolicy(refusal: ApiEnvelope<unknown>, requestToken: unknown): void {
  const { errCode } = refusal;
  if (isSessionExpiredCode(errCode)) {
    if (isAccountRevokedCode(errCode) && isStaleSessionToken(requestToken, [getChatToken(), getImToken()])) {
      diagLog(`account revoked (errCode ${errCode}) ignored: response belongs to a previous session`, 'warn');
      return;
    }
    terminateSession(sessionEndReasonOf(refusal));
  } else if (errCode === PASSWORD_CHANGE_REQUIRED_CODE) {
    const { mustChangePassword, setMustChangePassword } = useMustChangePasswordStore.getState();
    if (mustChangePassword) return;
    setMustChangePassword(true);
    toast.error(t('errCode.passwordChangeRequired'));
  }
}

/** A client of one server; `useImToken` says whose token goes into requests that bring none. */
export function createApiClient(baseURL: string, useImToken = true): ApiClient {
  const http = axios.create({ baseURL, timeout: REQUEST_TIMEOUT_MS, validateStatus: null });

  http.interceptors.request.use((config) => {
    const headers = AxiosHeaders.from(config.headers);
    headers.set('token', headers.get('token') ?? (useImToken ? getImToken() : getChatToken()));
    headers.set('operationID', newOperationID());
    config.headers = headers;
    return config;
  });

  async function settle<T>(pending: Promise<AxiosResponse<ApiEnvelope<T>>>): Promise<ApiEnvelope<T>> {
    const askedAt = Date.now();
    const {
      data: envelope,
      status,
      headers,
      config,
    } = await pending.catch((error: AxiosError) => {
      if (/timeout|Network Error/.test(error.message)) {
        console.error('request failed:', error.config?.method, error.config?.url, error.message);
      }
      throw error;
    });
    if (status >= 300 || readErrCode(envelope) === undefined) {
      const error = new UnansweredError(`${config.method} ${config.url}`, status);
      console.error('request failed:', error.message);
      throw error;
    }
    noteServerDate(headers?.date, askedAt);
    if (envelope.errCode === 0) return envelope;
    applySessionPolicy(envelope, config.headers.get('token'));
    throw envelope;
  }

  function repeat<T>(ask: () => Promise<T>): Promise<T> {
    const startedAt = Date.now();
    const isRetryable = (error: unknown) => isUnanswered(error) && Date.now() - startedAt < REQUEST_TIMEOUT_MS;
    return withRetry(ask, { isRetryable });
  }

  return {
    post<T>(path: string, body: unknown = {}, { isRepeatable, ...options }: RequestOptions = {}) {
      const ask = () => settle<T>(http.post(path, body, options));
      return isRepeatable ? repeat(ask) : ask();
    },
    get: (path, options) => settle(http.get(path, options)),
  };
}

/** Calls of the signed-in user to the business server. */
export const businessApi = createApiClient(apiBase, false);
/** The few REST calls of the message server. */
export const imApi = createApiClient(imApiBase);
