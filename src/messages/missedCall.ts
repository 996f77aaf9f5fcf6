/** How a call ended that its receiver did not take; it was not declined either. */
export const isMissedCallStatus = (status: unknown): boolean =>
  status === 'missed' || status === 'cancelled' || status === 'busy';
