import { type NativeCallAction, VrelCall } from '@/base/plugins';
import { diagLog } from '@/diagnostics/diagLog';

type CallActionListener = (action: NativeCallAction) => void;

const listeners = new Set<CallActionListener>();
/** tapped on the phone's own call screen before the app could take calls */
let pending: NativeCallAction | null = null;

export function dispatchCallAction(event: NativeCallAction): void {
  const { action, invite } = event;
  diagLog(`shell call action ${action} room=${invite?.roomID ?? ''}`);
  if (listeners.size > 0) {
    for (const listener of [...listeners]) listener(event);
  } else if (action === 'decline') {
    VrelCall.declineNative({ invite }).catch(() => undefined);
  } else {
    pending = event;
  }
}

/** Gives the remover. */
export function subscribeCallActions(listener: CallActionListener): () => void {
  listeners.add(listener);
  if (pending) {
    const waiting = pending;
    pending = null;
    listener(waiting);
  }
  return () => listeners.delete(listener);
}
