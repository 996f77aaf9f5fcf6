import type { MomentComment, MomentPage } from '@/api/momentsApi';
import { describeError, diagLog } from '@/diagnostics/diagLog';
import type { MomentsState } from './momentsState';

export interface MomentsApi {
  /** Without an author: what friends post. `fromID`: begins with that post, or fails when it is gone. */
  list(cursorAt: number, cursorID: string, authorID?: string, fromID?: string): Promise<MomentPage>;
  like(id: string): Promise<unknown>;
  unlike(id: string): Promise<unknown>;
  remove(id: string): Promise<unknown>;
  /** oldest first */
  listComments(id: string): Promise<MomentComment[]>;
  addComment(momentID: string, content: string, requestID: string): Promise<unknown>;
  deleteComment(commentID: string): Promise<unknown>;
  isMomentGone(error: unknown): boolean;
  isCommentGone(error: unknown): boolean;
  selfUserID(): string;
  sleep?: (ms: number) => Promise<void>;
}

/** What the parts of the store share. */
export interface MomentsContext {
  api: MomentsApi;
  getState(): MomentsState;
  update(change: (state: MomentsState) => MomentsState): void;
  /** The user has posted, written or deleted something, or lost a friend. */
  noteChange(): void;
  /** Gives the question whether the same user is still signed in: an answer that comes later concerns nobody. */
  sameUser(): () => boolean;
}

export const warn = (what: string, error: unknown) =>
  diagLog(`moments ${what} failed: ${describeError(error)}`, 'warn');
