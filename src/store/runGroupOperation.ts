import { createTurns } from '@/base/singleFlight';

/** What people change in groups. */
export const runGroupOperation = createTurns();
