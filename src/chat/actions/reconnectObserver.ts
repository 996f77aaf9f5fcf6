import type { ConnectionPhase } from '@/store/useConnectionStore';

/** Gives a function that is told every state of the connection and answers whether the connection has come back. */
export function createReconnectObserver(): (state: ConnectionPhase) => boolean {
  let wasDown = false;
  let everConnected = false;
  let isDead = false;
  return (state) => {
    if (state === 'sessionInvalid') isDead = true;
    if (state === 'disconnected' || (state === 'connecting' && everConnected)) wasDown = true;
    if (state !== 'connected') return false;
    const isBack = wasDown && !isDead;
    everConnected = true;
    wasDown = false;
    return isBack;
  };
}
