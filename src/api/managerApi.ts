/*
 * Posts requests about users, their IP records and online status, the AI reply settings and the
 * persona templates to the business server. The functions keep no state and catch nothing, so a
 * failure of the client reaches the caller. Saving, updating and deleting are marked as
 * repeatable; adding a template is not.
 */
import { businessApi } from './client';

interface UserIpRecord {
  ip: string;
  region: string;
}

interface OnlineStatus {
  userID: string;
  lastOnlineAt: number;
}

/** Passed through as the server gives them; their fields belong to the AI reply pages. */
type AiConfigRecord = Record<string, unknown>;
type ReplyPersonaRecord = Record<string, unknown>;

export const searchUsersByKeyword = (keyword: string, pageNumber: number, showNumber: number) =>
  businessApi.post<{ users?: { userID: string; nickname?: string; faceURL?: string }[] }>('/manager/search_users', {
    keyword,
    pageNumber,
    showNumber,
  });

export const getUserIpInfo = (userID: string) =>
  businessApi.post<{ records?: UserIpRecord[] }>('/manager/user/ip_info', { userID });

/**
 * The answer's data is the bare array here, not an object with a list inside as in the calls
 * around it.
 */
export const getOnlineStatus = (userIDs: string[]) =>
  businessApi.post<OnlineStatus[]>('/user/online_status', { userIDs });

export const getAiConfig = () => businessApi.post<AiConfigRecord>('/manager/ai_config/get', {});

/** Only what is to change: another device may have changed the rest meanwhile. */
export const saveAiConfig = (changes: AiConfigRecord) =>
  businessApi.post<unknown>('/manager/ai_config/save', changes, { isRepeatable: true });

/**
 * Sends `enabled` alone, so the other settings are not overwritten with values that this device
 * read earlier.
 */
export const setAiReplyEnabled = (enabled: boolean) => saveAiConfig({ enabled });

/**
 * `Template` is the caller's claim about the items; nothing checks it at run time, and `items` may
 * be missing.
 */
export const getReplyPersonaTemplates = <Template>(lang: 'zh' | 'en') =>
  businessApi.post<{ items?: Template[] }>('/manager/reply_persona/templates', { lang });

export const addReplyPersonaTemplate = (template: ReplyPersonaRecord) =>
  businessApi.post<unknown>('/manager/reply_persona/templates/add', template);

export const updateReplyPersonaTemplate = (template: ReplyPersonaRecord) =>
  businessApi.post<unknown>('/manager/reply_persona/templates/update', template, { isRepeatable: true });

export const deleteReplyPersonaTemplate = (templateID: string) =>
  businessApi.post<unknown>('/manager/reply_persona/templates/delete', { templateID }, { isRepeatable: true });
