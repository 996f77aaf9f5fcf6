import { textOf } from '@/base/records';
import { keepForNextPage, keptForNextPage, removeSession } from '@/base/storage';
import { diagLog } from '@/diagnostics/diagLog';
import { postCallFinish } from './callApi';
import { CALL_TIMEOUTS, type CallUi } from './callState';

const UNMET_CALL_KEY = 'vrel.call.unmet';

/** Notes a call in which the two have not met yet: should this page begin anew, the other side would wait for a minute. */
export function noteUnmetCall({ phase, callId, role }: CallUi): void {
  const isUnmet = phase === 'ringingOut' || phase === 'connecting';
  if (isUnmet) keepForNextPage(UNMET_CALL_KEY, { callId, role }, CALL_TIMEOUTS.ringTimeoutSeconds * 1000);
  else removeSession(UNMET_CALL_KEY);
}

/** Ends the call that the former page has left like that. */
export function endUnmetCall(): void {
  const call = keptForNextPage(UNMET_CALL_KEY);
  if (!call) return;
  removeSession(UNMET_CALL_KEY);
  postCallFinish(textOf(call.callId), call.role === 'caller' ? 'cancelled' : 'missed').catch((error) =>
    diagLog(`call: what the former page has left was not ended: ${error}`, 'warn'),
  );
}
