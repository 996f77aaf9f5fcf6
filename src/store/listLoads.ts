import { createGenerationCounter } from '@/base/singleFlight';
import { sameOr } from './keepUnchanged';

export type Change<T> = (list: T[]) => T[];

const replaceAt = <T extends object>(list: T[], index: number, next: T): T[] =>
  sameOr(list[index], next) === next ? list.map((item, n) => (n === index ? next : item)) : list;

const replaceListed =
  <T extends object>(isSame: (item: T) => boolean, next: T): Change<T> =>
  (list) => {
    const index = list.findIndex(isSame);
    return index < 0 ? list : replaceAt(list, index, next);
  };

export const removeListed =
  <T>(isSame: (item: T) => boolean): Change<T> =>
  (list) =>
    list.some(isSame) ? list.filter((item) => !isSame(item)) : list;

export const putOrAppend =
  <T extends object>(isSame: (item: T) => boolean, next: T): Change<T> =>
  (list) => {
    const index = list.findIndex(isSame);
    return index < 0 ? [...list, next] : replaceAt(list, index, next);
  };

export const listChange = <T extends object>(isSame: (item: T) => boolean, next: T, remove: boolean): Change<T> =>
  remove ? removeListed(isSame) : replaceListed(isSame, next);

/**
 * Loads of one list. Only the newest one may write, and changes that came while it ran are made again
 * on its result, which may have been read before them.
 */
export function createListLoads<T>() {
  const generations = createGenerationCounter();
  let missed: Change<T>[] | null = null;
  return {
    begin: () => {
      missed = [];
      return generations.bump();
    },
    isCurrent: generations.isCurrent,
    note: (change: Change<T>) => void missed?.push(change),
    settle: (loaded: T[]) => {
      const changes = missed ?? [];
      missed = null;
      return changes.reduce((list, change) => change(list), loaded);
    },
    drop: () => {
      missed = null;
      generations.bump();
    },
  };
}
