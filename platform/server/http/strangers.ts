import type { Duplex } from 'node:stream';
import type { WebSocket } from 'ws';

/** Much more than anybody needs to say who they are. */
const BYTES_MAX = 4096;

/** Ends a connection that says a lot before it says whose it is; gives the function that lifts this. */
export function limitStranger(socket: WebSocket, stream: Duplex): () => void {
  let left = BYTES_MAX;
  const count = (chunk: Buffer) => {
    left -= chunk.length;
    if (left < 0) socket.terminate();
  };
  stream.on('data', count);
  return () => {
    left = Number.POSITIVE_INFINITY;
    stream.off('data', count);
  };
}
