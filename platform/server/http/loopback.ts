import { once } from 'node:events';
import { createServer, type Server } from 'node:http';

const COVERS_LOOPBACK = /^(localhost|127\.0\.0\.1|0\.0\.0\.0|::|::1)$/;

/** Hands what comes in on 127.0.0.1 to a server that listens on another address of this machine only. */
export async function listenOnThisMachine(server: Server, port: number, host: string): Promise<Server | null> {
  if (COVERS_LOOPBACK.test(host)) return null;
  // By itself it would break off a film that takes more than five minutes.
  const loopback = createServer({ requestTimeout: server.requestTimeout });
  for (const event of ['request', 'upgrade']) loopback.on(event, (...received) => server.emit(event, ...received));
  loopback.listen(port, '127.0.0.1');
  await once(loopback, 'listening');
  return loopback;
}
