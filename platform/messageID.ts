import { randomUuid } from '@/base/ids';

/** Begins with the time, so that messages written one after another lie together in every index. */
export const newMessageID = (time: number) =>
  time.toString(16).padStart(12, '0') + randomUuid().replaceAll('-', '').slice(12);
