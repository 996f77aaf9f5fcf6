import { createBriefCopy } from '@/base/briefCopy';
import { businessApi } from './client';

interface AiPause {
  state: 'none' | 'operator' | 'platform' | 'noCredential';
}

export interface AiActivityItem {
  id: string;
  kind: string;
  aiUser: { userID: string; nickname: string; faceURL: string; remark?: string };
  target: { type: string; id: string; name: string };
  replyTo?: { userID: string; nickname: string; remark?: string };
  text: string;
  preview: string;
  createdAt: number;
  /** 0 while it stands */
  deletedAt: number;
  clientMsgID: string;
}

export interface AiOverview {
  isOperator: boolean;
  paused: AiPause;
  today: { groupMessages: number; momentComments: number; privateReplies: number };
  accounts: { active: number; total: number };
  aiReply: { enabled: boolean; configured: boolean; purpose: string };
  groups: {
    groupID: string;
    name: string;
    faceURL: string;
    inGroup: number;
    pump: string;
    roundsToday: number;
  }[];
  recent: AiActivityItem[];
}

interface AiActivityQuery {
  kinds?: string[];
  aiUserID?: string;
  groupID?: string;
  cursor?: string;
  limit?: number;
}

const FRESH_MS = 30_000;

const overview = createBriefCopy(FRESH_MS, async () => {
  const { data } = await businessApi.post<AiOverview>('/manager/ai/overview', {});
  return data;
});

export const { peek: peekAiOverview, invalidate: invalidateAiOverview, fetch: fetchAiOverview } = overview;

let failedAt = Number.NEGATIVE_INFINITY;

/** Many screens ask: a server without an answer is left alone for a while. */
export async function checkIsOperator(): Promise<boolean> {
  if (Date.now() - failedAt < FRESH_MS) return false;
  try {
    return (await fetchAiOverview()).isOperator === true;
  } catch {
    failedAt = Date.now();
    return false;
  }
}

export const listAiActivity = ({ kinds, aiUserID, groupID, cursor, limit = 20 }: AiActivityQuery) =>
  businessApi.post<{
    items?: AiActivityItem[];
    facets?: { groups?: { id: string; name: string }[] };
    nextCursor?: string;
  }>('/manager/ai/activity/list', {
    ...(kinds?.length ? { kinds } : {}),
    ...(aiUserID ? { aiUserID } : {}),
    ...(groupID ? { groupID } : {}),
    ...(cursor ? { cursor } : {}),
    limit,
  });

export const deleteAiActivity = (id: string) =>
  businessApi.post<unknown>('/manager/ai/activity/delete', { id }, { isRepeatable: true });

export const setAiPaused = (paused: boolean) =>
  businessApi.post<{ paused: AiPause }>('/manager/ai/pause', { paused }, { isRepeatable: true });
