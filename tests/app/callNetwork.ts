/** Takes the network away from one side of a call: its room socket, and all that the two browsers send each other. */
import { createSocket, type Socket } from 'node:dgram';
import type { Page, WebSocketRoute } from '@playwright/test';

/** Stands before an address and passes packets both ways, those of each sender by a socket of its own. */
function relayTo(host: string, port: number, isCut: () => boolean) {
  const outside = createSocket('udp4');
  const inside = new Map<string, Socket>();
  const socketFor = (senderPort: number, sender: string) => {
    const key = `${sender}:${senderPort}`;
    const known = inside.get(key);
    if (known) return known;
    const socket = createSocket('udp4');
    socket.on('message', (answer) => {
      if (!isCut()) outside.send(answer, senderPort, sender);
    });
    inside.set(key, socket);
    return socket;
  };
  outside.on('message', (packet, sender) => {
    if (!isCut()) socketFor(sender.port, sender.address).send(packet, port, host);
  });
  return {
    port: new Promise<number>((resolve) => outside.bind(0, host, () => resolve(outside.address().port))),
    close() {
      for (const socket of [outside, ...inside.values()]) socket.close();
    },
  };
}

/** Call it before the two talk. `cut` is what the owner of the line notices as a lost network. */
export async function cuttableCall(owner: Page, peer: Page) {
  let isCut = false;
  const relays: { close(): void }[] = [];

  /** The address of a relay in place of the browser's own; nothing for what no relay can stand before. */
  const behindRelay = async (candidate: string) => {
    const parts = candidate.split(' ');
    const [, , protocol, , host = '', port] = parts;
    if (protocol?.toLowerCase() !== 'udp' || !/^[\d.]+$/.test(host)) return undefined;
    const relay = relayTo(host, Number(port), () => isCut);
    relays.push(relay);
    return parts.with(5, String(await relay.port)).join(' ');
  };

  const passOn = async (text: string, server: WebSocketRoute) => {
    const frame = JSON.parse(text);
    if (frame.t === 'sdp') frame.description.sdp = frame.description.sdp.replace(/a=candidate.*\r\n/g, '');
    if (frame.t === 'ice') {
      frame.candidate.candidate = await behindRelay(frame.candidate.candidate);
      if (!frame.candidate.candidate) return;
    }
    server.send(JSON.stringify(frame));
  };

  for (const page of [owner, peer]) {
    const isLost = () => isCut && page === owner;
    await page.routeWebSocket(/\/ws\/room$/, (socket) => {
      const server = socket.connectToServer();
      socket.onMessage((text) => {
        if (!isLost()) void passOn(String(text), server);
      });
      server.onMessage((text) => {
        if (!isLost()) socket.send(text);
      });
    });
  }
  return {
    cut() {
      isCut = true;
    },
    mend() {
      isCut = false;
    },
    close() {
      for (const relay of relays) relay.close();
    },
  };
}
