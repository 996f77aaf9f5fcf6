import { type NativeCallAction, VrelCall } from '@/base/plugins';
import { diagLog } from '@/diagnostics/diagLog';

type CallActionListener = (action: NativeCallAction) => void;

const listeners = new Set<CallActionListener>();
const KEPT_MS = 60_000;
/** tapped on the phone's own call screen before the app could take calls; by then an older one is nobody's wish */
let pending: { event: NativeCallAction; at: number } | null = null;

export function dispatchCallAction(event: NativeCallAction): void {
  const { action, invite } = event;
  diagLog(`shell call action ${action} room=${invite?.roomID ?? ''}`);
  if (listeners.size > 0) {
    for (const listener of [...listeners]) listener(event);
  } else if (action === 'decline') {
    VrelCall.declineNative({ invite }).catch(() => undefined);
  } else {
    pending = { event, at: Date.now() };
  }
}

/** Gives the remover. */
export function subscribeCallActions(listener: CallActionListener): () => void {
  listeners.add(listener);
  if (pending) {
    const { event, at } = pending;
    pending = null;
    if (Date.now() - at < KEPT_MS) listener(event);
  }
  return () => listeners.delete(listener);
}
