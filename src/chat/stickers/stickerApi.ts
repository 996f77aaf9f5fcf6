import { businessApi } from '@/api/client';

export interface StickerItem {
  id: string;
  url: string;
  /** a small one for grids */
  thumbUrl?: string;
  width: number;
  height: number;
  animated: boolean;
}

export interface StickerPack {
  id: string;
  name: string;
  cover?: StickerItem;
}

/** `notModified`: the list that has the asked revision still holds. */
export interface ListAnswer<T> {
  notModified?: boolean;
  rev: number;
  items?: T[];
  /** of the favourites: how many one may have */
  limit?: number;
}

export interface FavoriteAdded {
  added?: boolean;
  /** it was among them already */
  existed?: boolean;
  item?: StickerItem;
}

/** Phones send slowly. */
const UPLOAD_TIMEOUT_MS = 120_000;

export async function listPacks(rev: number): Promise<ListAnswer<StickerPack>> {
  const { data } = await businessApi.post<ListAnswer<never> & { packs?: StickerPack[] }>('/sticker/list', { rev });
  return { ...data, items: data.packs };
}

export const listPackItems = async (packID: string, rev: number) =>
  (await businessApi.post<ListAnswer<StickerItem>>('/sticker/pack/items', { packID, rev })).data;

export const listFavorites = async (rev: number) =>
  (await businessApi.post<ListAnswer<StickerItem>>('/sticker/favorite/list', { rev })).data;

export const addFavorite = async (message: { conversationID: string; clientMsgID: string; seq: number }) =>
  (await businessApi.post<FavoriteAdded>('/sticker/favorite/add', message, { isRepeatable: true })).data;

/** Sent again with the same `uploadID`, a file is taken once and answered as before. */
export async function uploadFavorite(file: File, uploadID: string): Promise<FavoriteAdded> {
  const form = new FormData();
  form.set('uploadID', uploadID);
  form.set('file', file);
  return (await businessApi.post<FavoriteAdded>('/sticker/favorite/upload', form, { timeout: UPLOAD_TIMEOUT_MS })).data;
}

export const removeFavorites = async (ids: readonly string[]) => {
  await businessApi.post('/sticker/favorite/delete', { ids }, { isRepeatable: true });
};

export const moveToFront = async (ids: readonly string[]) =>
  (await businessApi.post<ListAnswer<StickerItem>>('/sticker/favorite/move_front', { ids }, { isRepeatable: true }))
    .data;
