import { useEffect } from 'react';
import { create } from 'zustand';
import { createFreshReads, createSingleFlight } from '@/base/singleFlight';
import { useRetryOnReconnect } from '@/base/useRetryOnReconnect';
import { describeError, diagLog } from '@/diagnostics/diagLog';
import {
  type FavoriteAdded,
  type ListAnswer,
  listFavorites,
  listPackItems,
  listPacks,
  type StickerItem,
  type StickerPack,
} from './stickerApi';

interface Loaded<T> {
  /** missing until a load succeeds; a failed one takes nothing away */
  items?: T[];
  /** the revision of `items` */
  rev: number;
  limit?: number;
  failed?: boolean;
}

interface StickerState {
  packs: Loaded<StickerPack>;
  packItems: Record<string, Loaded<StickerItem>>;
  favorites: Loaded<StickerItem>;
}

const FAVORITES_MAX = 300;
const NOTHING: Loaded<never> = { rev: 0 };
const NO_PACKS: StickerPack[] = [];
const INITIAL: StickerState = { packs: NOTHING, packItems: {}, favorites: NOTHING };

const useStickerStore = create<StickerState>()(() => INITIAL);
const { getState, setState } = useStickerStore;

const once = createSingleFlight();

interface Source<T> {
  name: string;
  read: () => Loaded<T>;
  ask: (rev: number) => Promise<ListAnswer<T>>;
  write: (list: Loaded<T>) => void;
}

/** Asks for what has changed since the known revision. */
function reload<T>({ name, read, ask, write }: Source<T>): Promise<void> {
  return once(name, async () => {
    if (read().failed) write({ ...read(), failed: false });
    try {
      const { notModified, rev, items = [], limit = read().limit } = await ask(read().items ? read().rev : 0);
      write({ rev, limit, items: (notModified && read().items) || items });
    } catch (error) {
      diagLog(`stickers: ${name} not loaded ${describeError(error)}`, 'warn');
      write({ ...read(), failed: true });
    }
  });
}

type GridState = { status: 'loading' } | { status: 'error' } | { status: 'data'; items: StickerItem[] };

const gridStateOf = ({ items, failed }: Loaded<StickerItem>): GridState =>
  items ? { status: 'data', items } : { status: failed ? 'error' : 'loading' };

// Packs

export const reloadPacks = () =>
  reload<StickerPack>({
    name: 'packs',
    read: () => getState().packs,
    ask: listPacks,
    write: (packs) => setState({ packs }),
  });

/** The published packs, asked for anew whenever they are shown; nothing when none could be loaded. */
export function useStickerPacks(): StickerPack[] | undefined {
  useEffect(() => void reloadPacks(), []);
  const { items, failed = false } = useStickerStore(({ packs }) => packs);
  useRetryOnReconnect(failed, reloadPacks);
  return items ?? (failed ? undefined : NO_PACKS);
}

export const reloadPack = (packID: string) =>
  reload<StickerItem>({
    name: `pack ${packID}`,
    read: () => getState().packItems[packID] ?? NOTHING,
    ask: (rev) => listPackItems(packID, rev),
    write: (list) => setState(({ packItems }) => ({ packItems: { ...packItems, [packID]: list } })),
  });

/** The stickers of a pack, asked for when they are not those of the newest catalogue. */
export function useStickerPack(packID: string): GridState {
  const catalogue = useStickerStore(({ packs }) => packs.rev);
  const list = useStickerStore(({ packItems }) => packItems[packID] ?? NOTHING);
  const isKnown = list.items !== undefined && list.rev === catalogue;
  useEffect(() => {
    if (!isKnown) void reloadPack(packID);
  }, [packID, isKnown]);
  useRetryOnReconnect(list.failed === true, () => reloadPack(packID));
  return gridStateOf(list);
}

// Favourites

const { read, noteChange } = createFreshReads();

const keepFavorites = (favorites: Loaded<StickerItem>) => setState({ favorites });

export const reloadFavorites = () =>
  reload<StickerItem>({
    name: 'favourites',
    read: () => getState().favorites,
    ask: (rev) => read(() => listFavorites(rev)),
    write: keepFavorites,
  });

export const favoriteStickers = (): readonly StickerItem[] => getState().favorites.items ?? [];
const maxOf = ({ limit = 0 }: Loaded<StickerItem>) => (limit > 0 ? limit : FAVORITES_MAX);
export const isFavoritesFull = () => favoriteStickers().length >= maxOf(getState().favorites);

/** Asked for anew whenever they are shown: other devices change them, too. */
export function useFavoriteStickers(): GridState & { limit: number } {
  useEffect(() => void reloadFavorites(), []);
  const favorites = useStickerStore((state) => state.favorites);
  useRetryOnReconnect(favorites.failed === true, reloadFavorites);
  return { ...gridStateOf(favorites), limit: maxOf(favorites) };
}

/**
 * Shows a change before the list is asked for again. The revision stays the old one: with the new one the
 * server would keep back what other devices have changed meanwhile.
 */
function change(edit: (items: readonly StickerItem[]) => StickerItem[]): void {
  noteChange();
  const { favorites } = getState();
  if (favorites.items) keepFavorites({ ...favorites, items: edit(favorites.items) });
}

export function noteAdded({ added, item }: FavoriteAdded): void {
  const isListed = favoriteStickers().some(({ id }) => id === item?.id);
  if (added && item) change((items) => [item, ...items.filter(({ id }) => id !== item.id)]);
  else if (!isListed) void reloadFavorites();
}

export const noteRemoved = (ids: readonly string[]) => change((items) => items.filter(({ id }) => !ids.includes(id)));

export function noteMoved({ rev, items = [], limit }: ListAnswer<StickerItem>): void {
  noteChange();
  keepFavorites({ rev, items, limit });
}
