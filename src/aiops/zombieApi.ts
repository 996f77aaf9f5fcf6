import { businessApi } from '@/api/client';
import { newOperationID } from '@/base/ids';

/** An AI account of the operator. */
export interface ZombieAccount {
  userID: string;
  nickname: string;
  faceURL: string;
  remark?: string;
  /** 1 male, 2 female, 0 not set */
  gender: number;
  /** 0 = not set */
  age: number;
  region: string;
  occupation: string;
  interests: string;
  personality: string;
  catchphrase: string;
  background: string;
  roleType: string;
  styleType: string;
  chronotype: string;
  language: string;
  isActive: boolean;
  /** '' = in none */
  currentGroupName: string;
}

export interface ZombiePermission {
  canCreate: boolean;
  canPump: boolean;
  remaining?: number;
  zombieQuota?: number;
  used?: number;
  /** why there can be no more: "nickname", "avatar", else the quota */
  limitedBy?: string;
}

interface ZombieList {
  accounts?: ZombieAccount[];
  permission?: ZombiePermission;
}

export interface CreatedZombies {
  total: number;
  warnings?: string[];
}

export const requestCreateZombies = (count: number) =>
  businessApi.post<CreatedZombies>(
    '/manager/zombie/create_all',
    { ...(count > 0 && { count }), requestID: newOperationID() },
    { isRepeatable: true },
  );

export const requestZombieList = () => businessApi.post<ZombieList>('/manager/zombie/list', {});

export const requestUpdateZombie = (patch: Partial<ZombieAccount> & { userID: string }) =>
  businessApi.post<unknown>('/manager/zombie/update', patch, { isRepeatable: true });

export const requestRetireZombie = (userID: string) =>
  businessApi.post<unknown>('/manager/zombie/retire', { userID }, { isRepeatable: true });
