import { createListeners } from './emitter';

const reconnects = createListeners();

/** Runs whenever what failed without a connection may be answered now. */
export const onReconnect = reconnects.listen;
export const noteReconnect = (): void => reconnects.tell();

// the connection of the chats outlives a short time without a network
globalThis.addEventListener?.('online', noteReconnect);
