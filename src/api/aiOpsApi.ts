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

export const requestAiOverview = () => businessApi.post<AiOverview>('/manager/ai/overview', {});

export interface AiActivityPage {
  items?: AiActivityItem[];
  /** all groups in which the AI has spoken */
  facets?: { groups?: { id: string; name: string }[] };
  nextCursor?: string;
}

export const listAiActivity = ({ kinds, aiUserID, groupID, cursor, limit = 20 }: AiActivityQuery) =>
  businessApi.post<AiActivityPage>('/manager/ai/activity/list', {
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
