import { useMemo } from 'react';
import { parseList } from '@/base/records';
import { readLocalList, writeLocal } from '@/base/storage';
import { useLocal } from '@/base/useLocal';
import type { ImFriendApplication, ImGroupApplication } from '@/im/types';
import { selfUserID, useSelfUserID } from './useUserStore';

type ApplicationKind = 'friend' | 'group';

const MAX_KEYS = 2000;

const storageKey = (kind: ApplicationKind, userID: string) => `vq.appRead.${kind}.${userID}` as const;

/** The keys of the requests that the signed-in user has seen. */
export function useReadApplications(kind: ApplicationKind): ReadonlySet<unknown> {
  const stored = useLocal(storageKey(kind, useSelfUserID()));
  return useMemo(() => new Set(parseList(stored)), [stored]);
}

export function markApplicationsRead(kind: ApplicationKind, keys: string[]): void {
  const userID = selfUserID();
  if (!userID || keys.length === 0) return;
  const earlier = readLocalList(storageKey(kind, userID)).filter((key) => !keys.includes(String(key)));
  writeLocal(storageKey(kind, userID), JSON.stringify([...earlier, ...keys].slice(-MAX_KEYS)));
}

export const countUnreadApplications = <T extends { handleResult: number }>(
  applications: readonly T[],
  read: ReadonlySet<unknown>,
  keyOf: (application: T) => string,
): number =>
  applications.filter((application) => application.handleResult === 0 && !read.has(keyOf(application))).length;

export const friendApplicationKey = ({ fromUserID, toUserID, createTime }: ImFriendApplication): string =>
  `${fromUserID}-${toUserID}-${createTime}`;

export const groupApplicationKey = (application: ImGroupApplication): string => {
  const { groupID, creatorUserID, reqTime, userID, inviterUserID } = application;
  return `${groupID}-${creatorUserID ?? ''}-${reqTime}-${userID}--${inviterUserID ?? ''}`;
};
