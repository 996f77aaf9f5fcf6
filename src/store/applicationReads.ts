import { create } from 'zustand';
import { readLocalList, writeLocal } from '@/base/storage';
import type { ImFriendApplication, ImGroupApplication } from '@/im/types';
import { selfUserID } from './useUserStore';

type ApplicationKind = 'friend' | 'group';

/** Which requests a user has seen. Each set is ordered, the newest mark last. */
interface ApplicationReadState {
  owner: string;
  friend: ReadonlySet<string>;
  group: ReadonlySet<string>;
}

const MAX_KEYS = 2000;

const storageKey = (kind: ApplicationKind, owner: string) => `vq.appRead.${kind}.${owner}` as const;

const readStoredKeys = (kind: ApplicationKind, owner: string): Set<string> =>
  new Set(owner ? readLocalList(storageKey(kind, owner)).filter((key) => typeof key === 'string') : []);

export const useApplicationReadStore = create<ApplicationReadState>()(() => ({
  owner: '',
  friend: new Set(),
  group: new Set(),
}));

export function ensureApplicationReadOwner(): void {
  const owner = selfUserID();
  if (useApplicationReadStore.getState().owner === owner) return;
  useApplicationReadStore.setState({
    owner,
    friend: readStoredKeys('friend', owner),
    group: readStoredKeys('group', owner),
  });
}

export const readMarksFor = (kind: ApplicationKind, state: ApplicationReadState, owner: string): ReadonlySet<string> =>
  state.owner === owner ? state[kind] : readStoredKeys(kind, owner);

export function markApplicationsRead(kind: ApplicationKind, keys: string[]): void {
  ensureApplicationReadOwner();
  if (keys.length === 0) return;
  const { owner, [kind]: marked } = useApplicationReadStore.getState();
  const renewed = new Set(keys);
  const next = [...[...marked].filter((key) => !renewed.has(key)), ...renewed].slice(-MAX_KEYS);
  useApplicationReadStore.setState({ [kind]: new Set(next) });
  if (owner) writeLocal(storageKey(kind, owner), JSON.stringify(next));
}

export const countUnreadApplications = <T extends { handleResult: number }>(
  applications: readonly T[],
  read: ReadonlySet<string>,
  keyOf: (application: T) => string,
): number =>
  applications.filter((application) => application.handleResult === 0 && !read.has(keyOf(application))).length;

export const friendApplicationKey = ({ fromUserID, toUserID, createTime }: ImFriendApplication): string =>
  `${fromUserID}-${toUserID}-${createTime}`;

export const groupApplicationKey = (application: ImGroupApplication): string => {
  const { groupID, creatorUserID, reqTime, userID, inviterUserID } = application;
  return `${groupID}-${creatorUserID ?? ''}-${reqTime}-${userID}--${inviterUserID ?? ''}`;
};
