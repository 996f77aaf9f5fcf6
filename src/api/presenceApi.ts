import { businessApi } from './client';
import { postQuietly } from './quietPost';

/** The user IDs that the server accepted. */
export const subscribeOnlineUsers = async (userIDs: string[]): Promise<string[]> =>
  (await businessApi.post<{ userIDs?: string[] }>('/user/online_subscribe', { userIDs })).data?.userIDs ?? [];

export const unsubscribeOnlineUsers = () => businessApi.post<unknown>('/user/online_unsubscribe', {});

/** `ts` strictly grows from report to report, in microseconds. */
export const reportPresenceFocus = (platformID: number, away: boolean, ts: number) =>
  businessApi.post<unknown>('/user/presence_focus', { platformID, away, ts });

const REPORT_TIMEOUT_MS = 25_000;

/** The same report with a token already at hand, for the moment in which the page is being hidden. */
export async function reportPresenceFocusByFetch(
  token: string,
  platformID: number,
  away: boolean,
  ts: number,
): Promise<void> {
  const { ok, httpStatus, envelope } = await postQuietly('/user/presence_focus', {
    token,
    body: { platformID, away, ts },
    timeoutMs: REPORT_TIMEOUT_MS,
  });
  if (!ok || envelope?.errCode !== 0) {
    throw new Error(`presence_focus failed: http=${httpStatus} errCode=${envelope?.errCode}`);
  }
}
