import { create } from 'zustand';
import { type AiActivityItem, deleteAiActivity, invalidateAiOverview, listAiActivity } from '@/api/aiOpsApi';
import { serverNow } from '@/base/serverClock';
import { createFreshReads, createGenerationCounter } from '@/base/singleFlight';
import { isAiPermissionDenied } from './aiOpsStore';
import { requestZombieList, type ZombieAccount } from './zombieApi';

interface ActivityFilter {
  /** '' = all, in each of them */
  kind: string;
  aiUserID: string;
  groupID: string;
}

interface ActivityState {
  filter: ActivityFilter;
  /** newest first */
  items: AiActivityItem[];
  groupFacets: { id: string; name: string }[];
  accounts: ZombieAccount[];
  status: 'loading' | 'data' | 'error';
  permissionDenied: boolean;
  /** '' = there is no further page */
  nextCursor: string;
  more: 'idle' | 'loading' | 'error' | 'end';
  expandedID: string;
}

const FRESH = {
  items: [],
  status: 'loading',
  nextCursor: '',
  more: 'end',
  expandedID: '',
} satisfies Partial<ActivityState>;

export const useAiActivity = create<ActivityState>()(() => ({
  ...FRESH,
  filter: { kind: '', aiUserID: '', groupID: '' },
  groupFacets: [],
  accounts: [],
  permissionDenied: false,
}));

const { getState, setState } = useAiActivity;

export const isAiActivityFiltered = ({ kind, aiUserID, groupID }: ActivityFilter): boolean =>
  Boolean(kind || aiUserID || groupID);

/** Answers of an earlier one are void. */
const generations = createGenerationCounter();

const { read, noteChange } = createFreshReads();

function request(cursor = '') {
  const { kind, aiUserID, groupID } = getState().filter;
  return read(() => listAiActivity({ kinds: kind ? [kind] : [], aiUserID, groupID, cursor }));
}

const moreAfter = (cursor: string) => (cursor ? 'idle' : 'end');

export async function loadAiActivityFirstPage(): Promise<void> {
  const current = generations.bump();
  if (getState().items.length === 0) setState({ status: 'loading' });
  try {
    const { items = [], facets, nextCursor = '' } = (await request()).data;
    if (!generations.isCurrent(current)) return;
    setState(({ groupFacets }) => ({
      items,
      groupFacets: facets?.groups ?? groupFacets,
      nextCursor,
      more: moreAfter(nextCursor),
      status: 'data',
      permissionDenied: false,
    }));
  } catch (error) {
    if (!generations.isCurrent(current)) return;
    console.warn('[ai-activity] list failed', error);
    const permissionDenied = isAiPermissionDenied(error);
    setState(({ items, nextCursor }) =>
      items.length === 0 || permissionDenied
        ? { items: [], status: 'error', permissionDenied }
        : // a next page that was under way is void
          { more: moreAfter(nextCursor) },
    );
    throw error;
  }
}

const showFirstPage = () => void loadAiActivityFirstPage().catch(() => {}); // the page shows the state of the store

export function openAiActivity(kind: string): void {
  setState({ ...FRESH, filter: { kind, aiUserID: '', groupID: '' } });
  showFirstPage();
  requestZombieList().then(
    ({ data }) => setState({ accounts: data.accounts ?? [] }),
    (error) => console.warn('[ai-activity] accounts failed', error),
  );
}

export async function loadMoreAiActivity(): Promise<void> {
  const { more, nextCursor } = getState();
  if (more !== 'idle' || !nextCursor) return;
  const current = generations.current();
  setState({ more: 'loading' });
  try {
    const { items = [], nextCursor: next = '' } = (await request(nextCursor)).data;
    if (!generations.isCurrent(current)) return;
    setState((state) => ({ items: [...state.items, ...items], nextCursor: next, more: moreAfter(next) }));
  } catch (error) {
    if (!generations.isCurrent(current)) return;
    console.warn('[ai-activity] load more failed', error);
    setState({ more: 'error' });
  }
}

export function retryMoreAiActivity(): void {
  setState({ more: 'idle' });
  void loadMoreAiActivity();
}

export function setAiActivityFilter(changes: Partial<ActivityFilter>): void {
  setState(({ filter }) => ({ ...FRESH, filter: { ...filter, ...changes } }));
  showFirstPage();
}

export const toggleAiActivityExpanded = (id: string): void =>
  setState(({ expandedID }) => ({ expandedID: expandedID === id ? '' : id }));

const markDeleted = (id: string, deletedAt: number) =>
  setState(({ items }) => ({ items: items.map((item) => (item.id === id ? { ...item, deletedAt } : item)) }));

export async function deleteAiActivityEntry(id: string): Promise<void> {
  markDeleted(id, serverNow());
  try {
    await deleteAiActivity(id);
    noteChange();
    invalidateAiOverview();
  } catch (error) {
    markDeleted(id, 0);
    throw error;
  }
}
