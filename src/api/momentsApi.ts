/*
 * Describes the posts of the moments feed and wraps the server calls that list, publish, like,
 * comment on and delete them, along with their notifications. Lists are read page by page with a
 * cursor that the caller keeps, since nothing is stored here. Failures pass through to the caller,
 * who can use the two checks at the end to recognise posts and comments that are gone.
 */
import { businessApi } from './client';
import { readErrCode } from './errorText';

export interface MomentAuthor {
  userID: string;
  nickname: string;
  faceURL: string;
}

export interface Moment {
  id: string;
  author: MomentAuthor;
  content: string;
  images: { url: string }[];
  video?: { url: string; coverURL: string; durationSec: number };
  createdAt: number;
  likeCount: number;
  /** by the signed-in user */
  liked: boolean;
  commentCount: number;
  pinned: boolean;
  interactionsDisabled: boolean;
}

export interface MomentComment {
  id: string;
  author: MomentAuthor;
  content: string;
}

export interface MomentNotification {
  id: string;
  type: 'like' | 'comment' | 'reply';
  actor: MomentAuthor;
  /** '' for likes */
  content: string;
  createdAt: number;
  momentID: string;
  momentThumb: string;
  momentDigest: string;
}

export interface MomentPage {
  moments: Moment[];
  /**
   * This time and the ID below it form one cursor: they match `cursorCreatedAt` and `cursorID` of
   * `fetchMomentList`, whose defaults 0 and '' ask for the first page.
   */
  nextCursorAt: number;
  nextCursorID: string;
  hasMore: boolean;
}

/**
 * All fields are optional, so a missing count has to be handled by whoever reads it.
 */
interface MomentNotifySummary {
  unreadCount?: number;
  countCapped?: boolean;
  actors?: MomentAuthor[];
}

export interface MomentPublishRequest {
  content: string;
  images: string[];
  video?: string;
  videoCoverURL?: string;
  durationSec?: number;
  aiComment?: boolean;
  /** the draft's key: sending it twice makes one post */
  requestID: string;
}

/** `fromID`: begins with that post */
export const fetchMomentList = (cursorCreatedAt = 0, cursorID = '', authorID = '', fromID?: string) =>
  businessApi.post<Partial<MomentPage>>('/moment/list', { cursorCreatedAt, cursorID, authorID, fromID });

/**
 * Liking and unliking are two calls that name the wanted state. A toggle could not be repeated, as
 * the second sending would undo the first.
 */
export const likeMoment = (id: string) => businessApi.post<unknown>('/moment/like', { id }, { isRepeatable: true });

export const unlikeMoment = (id: string) => businessApi.post<unknown>('/moment/unlike', { id }, { isRepeatable: true });

export const deleteMoment = (id: string) => businessApi.post<unknown>('/moment/delete', { id }, { isRepeatable: true });

/**
 * Not marked as repeatable. The `requestID` in the body is also what `withdrawMoment` needs, so
 * the caller has to keep it; `signal` lets the caller abort the request.
 */
export const publishMomentRequest = (request: MomentPublishRequest, signal?: AbortSignal) =>
  businessApi.post<unknown>('/moment/publish', request, { signal });

/** Also for a post that has not come out: it never will. */
export const withdrawMoment = (requestID: string) =>
  businessApi.post<unknown>('/moment/withdraw', { requestID }, { isRepeatable: true });

/** Newest first, from the one before `cursorID` on. */
export const fetchMomentComments = (momentID: string, cursorID = '') =>
  businessApi.post<{ comments?: MomentComment[]; hasMore?: boolean }>(
    '/moment/comment/list',
    { momentID, cursorID },
    { isRepeatable: true },
  );

/**
 * The caller supplies `requestID` and has to reuse it when sending the same comment again, because
 * a new one makes it a new request.
 */
export const addMomentComment = (momentID: string, content: string, requestID: string) =>
  businessApi.post<unknown>('/moment/comment/add', { momentID, content, requestID });

export const deleteMomentComment = (id: string) =>
  businessApi.post<unknown>('/moment/comment/delete', { id }, { isRepeatable: true });

export const fetchMomentNotifyList = (cursorCreatedAt = 0, cursorID = '') =>
  businessApi.post<{
    notifications?: MomentNotification[];
    nextCursorAt?: number;
    nextCursorID?: string;
    hasMore?: boolean;
  }>('/moment/notify/list', { cursorCreatedAt, cursorID });

/**
 * A `before` of 0 counts as not given: the body is then `{ all: true }` without a limit.
 */
export const readMomentNotifications = (before?: number) =>
  businessApi.post<{ unreadCount?: number }>('/moment/notify/read', before ? { all: true, before } : { all: true });

export const fetchMomentNotifySummary = () => businessApi.post<MomentNotifySummary>('/moment/notify/summary', {});

export const fetchComposeDefaults = () =>
  businessApi.post<{ aiCommentDefaultOn?: boolean }>('/manager/compose_defaults', {}, { isRepeatable: true });

/** Deleted, or by somebody who is no friend any more. */
export const isMomentNotFound = (error: unknown) => [20303, 20304].includes(readErrCode(error) ?? 0);

/**
 * A failure without a readable code gives undefined and so false: a lost answer is not taken for a
 * deleted comment.
 */
export const isMomentCommentNotFound = (error: unknown) => readErrCode(error) === 20305;
