import { createSlots } from '@platform/server/slots';
import { createLanes } from '@/base/lane';

/** More would leave no thread to read files with, and take all the memory. */
const inSlot = createSlots(2);
const inTurn = createLanes();

/**
 * For all work on pictures: one at a time of each person. Large ones take seconds, and nobody else's may wait for them
 * all.
 */
export const inPictureTurn = <T>(userID: string, work: () => Promise<T>): Promise<T> =>
  inTurn(userID, () => inSlot(work));
