/*
 * Looks up users on the business server and saves changes to one's own profile. Large lookups are
 * split into batches that run in paced rounds and are merged into one envelope, so callers see the
 * same shape for any number of IDs.
 */
import { delay } from '@/base/timers';
import { type ApiEnvelope, businessApi } from './client';
import { getUserID } from './credentials';

/** A user as the business server knows them. The fields after `verifiedSource` come only with one's own record. */
export interface BusinessUser {
  userID: string;
  nickname: string;
  faceURL: string;
  signature?: string;
  /** 1 = takes friend requests */
  allowAddFriend?: number;
  /** chosen status preset, 0 none */
  status?: number;
  /** 0 = never */
  statusExpireAt?: number;
  verified?: number;
  verifiedOrgName?: string;
  verifiedAt?: number;
  /** 'official' = badge without an organisation card */
  verifiedSource?: string;
  role?: string;
  phoneNumber?: string;
  areaCode?: string;
  allowBeep?: number;
  allowVibration?: number;
}

export interface FoundUser {
  userID: string;
  nickname: string;
  faceURL: string;
  account: string;
}

export type ProfileChanges = Partial<
  Pick<
    BusinessUser,
    'nickname' | 'signature' | 'faceURL' | 'status' | 'statusExpireAt' | 'allowBeep' | 'allowVibration'
  >
>;

/** The server takes up to 200 IDs and ten requests a second. */
const BATCH_SIZE = 200;
const BATCHES_AT_ONCE = 4;
/**
 * Four batches per 400 ms come to ten requests a second, the server's limit.
 */
const ROUND_MS = 400;

const findBatch = (userIDs: string[]) => businessApi.post<{ users: BusinessUser[] }>('/user/find/full', { userIDs });

export async function findUsersFull(ids: readonly string[]): Promise<ApiEnvelope<{ users: BusinessUser[] }>> {
  // Empty and repeated IDs are dropped first, so they take no room in a batch.
  const userIDs = [...new Set(ids.filter(Boolean))];
  if (userIDs.length <= BATCH_SIZE) return findBatch(userIDs);
  const answers: ApiEnvelope<{ users: BusinessUser[] }>[] = [];
  for (let start = 0; start < userIDs.length; start += BATCH_SIZE * BATCHES_AT_ONCE) {
    const round: Promise<ApiEnvelope<{ users: BusinessUser[] }>>[] = [];
    // With 1000 IDs the first round covers 0 to 800 in four batches, and the second 800 to 1000 in
    // one.
    const roundEnd = Math.min(start + BATCH_SIZE * BATCHES_AT_ONCE, userIDs.length);
    for (let from = start; from < roundEnd; from += BATCH_SIZE) {
      round.push(findBatch(userIDs.slice(from, from + BATCH_SIZE)));
    }
    // Started before the answers are awaited, so the time they take counts towards the pause; the
    // last round has none.
    const pause = roundEnd < userIDs.length ? delay(ROUND_MS) : undefined;
    // One failed batch rejects the whole lookup; no partial list is returned.
    answers.push(...(await Promise.all(round)));
    await pause;
  }
  const users = answers.flatMap((answer) => answer.data?.users ?? []);
  // The first answer's envelope stands for all, with only its `data` replaced by the merged users.
  return { errCode: 0, errMsg: '', errDlt: '', ...answers[0], data: { users } };
}

export const searchUsersFull = (keyword: string) =>
  businessApi.post<{ users: FoundUser[] }>('/user/search/full', {
    keyword,
    pagination: { pageNumber: 1, showNumber: 10 },
  });

/**
 * `userID` comes after the spread, so a value in `fields` cannot replace the signed-in user's.
 */
export const updateUserProfile = (fields: ProfileChanges) =>
  businessApi.post<unknown>('/user/update', { ...fields, userID: getUserID() }, { isRepeatable: true });
