import { isUnanswered } from '@/api/errorText';
import { withdrawMoment } from '@/api/momentsApi';
import { onSynced } from '@/store/useConnectionStore';
import { warn } from './momentsContext';
import { momentsStore } from './momentsStore';

/** Given up after they were sent. Until the server answers, nobody knows whether they are out. */
const requestIDs = new Set<string>();

async function withdraw(requestID: string): Promise<void> {
  try {
    await withdrawMoment(requestID);
  } catch (error) {
    warn('withdraw', error);
    if (isUnanswered(error)) return;
  }
  requestIDs.delete(requestID);
  await momentsStore.showOwnPost();
}

/** Takes a post back, or keeps it from coming out late. */
export function withdrawPost(requestID: string): void {
  requestIDs.add(requestID);
  void withdraw(requestID);
}

onSynced(() => {
  for (const requestID of requestIDs) void withdraw(requestID);
});
