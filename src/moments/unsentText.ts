import { readLocal, removeLocal, writeLocal } from '@/base/storage';
import { selfUserID } from '@/store/useUserStore';

const keyOf = (target: string) => `vrel:momenttext:${selfUserID()}:${target}` as const;

/** Of the post that is being written; the others are those of comments. */
export const NEW_POST = 'post';

/** What somebody has begun to write there is found again until it is sent or discarded. */
export const unsentText = (target: string): string => readLocal(keyOf(target)) ?? '';

export function keepUnsentText(target: string, text: string): void {
  if (text.trim()) writeLocal(keyOf(target), text);
  else removeLocal(keyOf(target));
}
