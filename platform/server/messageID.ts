import { randomUUID } from 'node:crypto';

/** Begins with the time, so that neighbours in a conversation are neighbours in the index of every database. */
export const newMessageID = (time: number) =>
  time.toString(16).padStart(12, '0') + randomUUID().replaceAll('-', '').slice(12);
