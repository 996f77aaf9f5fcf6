import { create } from 'zustand';
import { invalidateAiOverview } from '@/api/aiOpsApi';
import { readErrCode } from '@/api/errorText';
import { createFreshReads, createTurns } from '@/base/singleFlight';
import { setAiAccountCount } from './aiAccountsSummary';
import { isAiPermissionDenied } from './aiOpsStore';
import {
  type CreatedZombies,
  requestCreateZombies,
  requestRetireZombie,
  requestUpdateZombie,
  requestZombieList,
  type ZombieAccount,
  type ZombiePermission,
} from './zombieApi';

interface ZombieState {
  accounts: ZombieAccount[];
  permission: ZombiePermission | null;
  status: 'loading' | 'data' | 'error';
  /** the first load failed for lack of the right */
  permissionDenied: boolean;
  /** a list has arrived */
  loaded: boolean;
  creating: boolean;
}

export const useZombies = create<ZombieState>()(() => ({
  accounts: [],
  permission: null,
  status: 'loading',
  permissionDenied: false,
  loaded: false,
  creating: false,
}));

const { getState, setState } = useZombies;

const { read, noteChange } = createFreshReads();

function afterListChange(): void {
  setAiAccountCount(getState().accounts.length);
  invalidateAiOverview();
}

export async function loadZombies(): Promise<void> {
  if (!getState().loaded) setState({ status: 'loading' });
  try {
    const { accounts = [], permission = null } = (await read(requestZombieList)).data;
    setState({ accounts, permission, status: 'data', loaded: true, permissionDenied: false });
  } catch (error) {
    console.warn('[zombies] list failed', error);
    const permissionDenied = isAiPermissionDenied(error);
    // whoever has lost the right sees nothing of it any more
    if (permissionDenied) setState({ accounts: [], permission: null, loaded: false });
    if (!getState().loaded) setState({ status: 'error', permissionDenied });
    throw error;
  }
  afterListChange();
}

const reload = () => loadZombies().catch(() => {}); // the list shows what it has

/** The answer may have got lost after the deed: the list tells, and the quota is not spent twice. */
async function createOrFind(count: number): Promise<CreatedZombies> {
  const before = new Set(getState().accounts.map(({ userID }) => userID));
  try {
    const { data } = await requestCreateZombies(count);
    noteChange();
    return data;
  } catch (error) {
    if (readErrCode(error) !== undefined) throw error;
    noteChange();
    await reload();
    const isMade = getState().accounts.filter(({ userID }) => !before.has(userID)).length === count;
    if (!isMade) throw error;
    return { total: count };
  }
}

/** null: others are being created */
export async function createZombies(count: number): Promise<CreatedZombies | null> {
  if (getState().creating) return null;
  setState({ creating: true });
  try {
    const created = await createOrFind(count);
    await reload();
    return created;
  } finally {
    setState({ creating: false });
  }
}

/** What is changed about each account. */
const inTurn = createTurns();

const replaceAccount = (userID: string, changes: Partial<ZombieAccount>) =>
  setState(({ accounts }) => ({
    accounts: accounts.map((account) => (account.userID === userID ? { ...account, ...changes } : account)),
  }));

export const setZombieActive = (userID: string, isActive: boolean): Promise<void> =>
  inTurn(userID, { isActive }, async () => {
    await requestUpdateZombie({ userID, isActive });
    noteChange();
    replaceAccount(userID, { isActive });
    invalidateAiOverview();
  });

export const retireZombie = (userID: string): Promise<void> =>
  inTurn(userID, 'retire', async () => {
    await requestRetireZombie(userID);
    noteChange();
    setState(({ accounts }) => ({ accounts: accounts.filter((account) => account.userID !== userID) }));
    afterListChange();
    await reload();
  });

/** `patch` holds the changed fields of `account`. */
export async function saveZombie(account: ZombieAccount, patch: Partial<ZombieAccount>): Promise<void> {
  await requestUpdateZombie({ ...patch, userID: account.userID });
  noteChange();
  replaceAccount(account.userID, account);
  invalidateAiOverview();
}

export const findZombie = (userID: string): ZombieAccount | undefined =>
  getState().accounts.find((account) => account.userID === userID);

export const listZombieUserIDs = async (): Promise<string[]> =>
  ((await requestZombieList()).data.accounts ?? []).map(({ userID }) => userID);
