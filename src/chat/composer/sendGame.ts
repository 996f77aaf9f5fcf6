import { businessApi } from '@/api/client';
import { newOperationID } from '@/base/ids';
import { createInflightSet } from '@/conversations/idempotency';
import { describeError, diagLog } from '@/diagnostics/diagLog';

const underWay = createInflightSet();

/** Throws in a chat: the server decides the result and posts the message. A second tap while it does is ignored. */
export async function sendGame(conversationID: string, gameType: 'dice' | 'rps'): Promise<'sent' | 'busy' | 'failed'> {
  if (!conversationID) return 'failed';
  const key = `${conversationID}:${gameType}`;
  if (!underWay.begin(key)) return 'busy';
  try {
    const requestID = newOperationID();
    await businessApi.post('/msg/send_game', { conversationID, gameType, requestID }, { isRepeatable: true });
    return 'sent';
  } catch (error) {
    diagLog(`game: ${gameType} not sent ${describeError(error)}`, 'warn');
    return 'failed';
  } finally {
    underWay.end(key);
  }
}
