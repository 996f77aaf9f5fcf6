import { queryOptions } from '@tanstack/react-query';
import { isUnanswered } from '@/api/errorText';
import { useAnswer } from '@/components/useAnswer';
import { askAgain, askNow, queries, sendChange } from '@/store/queries';
import { permitted } from './permitted';
import {
  type CreatedZombies,
  requestCreateZombies,
  requestRetireZombie,
  requestUpdateZombie,
  requestZombieList,
  type ZombieAccount,
} from './zombieApi';

const zombieList = queryOptions({
  queryKey: ['ai', 'zombies'],
  queryFn: async () => {
    const { accounts = [], permission } = (await requestZombieList()).data;
    return { accounts, permission };
  },
});

export function useZombies() {
  const { data, error, refetch } = useAnswer(zombieList);
  return { ...permitted({ data, error }), refresh: refetch };
}

/** Whether the operator has no AI account yet; a list that cannot be read counts as empty. */
export function useNeedsZombies(): boolean {
  const { data, isError } = useAnswer({ ...zombieList, staleTime: 30_000 });
  return data ? data.accounts.length === 0 : isError;
}

const accountsNow = () => queries.getQueryData(zombieList.queryKey)?.accounts ?? [];

export const findZombie = (userID: string): ZombieAccount | undefined =>
  accountsNow().find((account) => account.userID === userID);

export const listZombieUserIDs = async (): Promise<string[]> =>
  (await askNow(zombieList)).accounts.map(({ userID }) => userID);

/** The answer may have got lost after the deed: the list tells, and the quota is not spent twice. */
export const createZombies = (count: number): Promise<CreatedZombies> =>
  sendChange(zombieList.queryKey, { count }, async () => {
    const before = new Set(accountsNow().map(({ userID }) => userID));
    try {
      return (await requestCreateZombies(count)).data;
    } catch (error) {
      if (!isUnanswered(error)) throw error;
      askAgain(zombieList.queryKey);
      const userIDs = await listZombieUserIDs().catch(() => []);
      if (userIDs.filter((userID) => !before.has(userID)).length !== count) throw error;
      return { total: count };
    }
  });

const changeAccounts = (edit: (accounts: ZombieAccount[]) => ZombieAccount[]) =>
  queries.setQueryData(zombieList.queryKey, (list) => list && { ...list, accounts: edit(list.accounts) });

/** `patch` holds the fields that change. */
export const updateZombie = (userID: string, patch: Partial<ZombieAccount>): Promise<void> =>
  sendChange([...zombieList.queryKey, userID], patch, async () => {
    await requestUpdateZombie({ ...patch, userID });
    changeAccounts((accounts) =>
      accounts.map((account) => (account.userID === userID ? { ...account, ...patch } : account)),
    );
  });

export const retireZombie = (userID: string): Promise<void> =>
  sendChange([...zombieList.queryKey, userID], 'retire', async () => {
    await requestRetireZombie(userID);
    changeAccounts((accounts) => accounts.filter((account) => account.userID !== userID));
  });
