import { textOf } from '@/base/records';
import { keepForNextPage, keptForNextPage, removeSession } from '@/base/storage';
import { diagLog } from '@/diagnostics/diagLog';
import { postCallFinish } from './callApi';
import { CALL_TIMEOUTS, type CallUi } from './callState';

const UNMET_CALL_KEY = 'vrel.call.unmet';

/** The other side has heard of this call: should this page begin anew before the two meet, they would wait for a minute. */
export const noteUnmetCall = ({ callId, role }: CallUi) =>
  keepForNextPage(UNMET_CALL_KEY, { callId, role }, CALL_TIMEOUTS.ringTimeoutSeconds * 1000);

/** They have met, or the call is over. */
export const forgetUnmetCall = () => removeSession(UNMET_CALL_KEY);

/** Ends the call that the former page has left like that. */
export function endUnmetCall(): void {
  const call = keptForNextPage(UNMET_CALL_KEY);
  if (!call) return;
  forgetUnmetCall();
  postCallFinish(textOf(call.callId), call.role === 'caller' ? 'cancelled' : 'missed').catch((error) =>
    diagLog(`call: what the former page has left was not ended: ${error}`, 'warn'),
  );
}
