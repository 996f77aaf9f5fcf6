/** Lets a test take the network away from one side of a call: its room socket and all that the two browsers send. */
import { createSocket, type Socket } from 'node:dgram';
import type { Page, WebSocketRoute } from '@playwright/test';

interface Line {
  cut(): void;
  mend(): void;
  close(): void;
}

/** Stands before an address and passes packets both ways, each sender by a socket of its own. */
function relay(host: string, port: number, isCut: () => boolean) {
  const outside = createSocket('udp4');
  const inside = new Map<string, Socket>();
  outside.on('message', (packet, sender) => {
    if (isCut()) return;
    const key = `${sender.address}:${sender.port}`;
    let socket = inside.get(key);
    if (!socket) {
      socket = createSocket('udp4');
      socket.on('message', (answer) => {
        if (!isCut()) outside.send(answer, sender.port, sender.address);
      });
      inside.set(key, socket);
    }
    socket.send(packet, port, host);
  });
  return {
    port: new Promise<number>((resolve) => outside.bind(0, host, () => resolve(outside.address().port))),
    close() {
      for (const socket of [outside, ...inside.values()]) socket.close();
    },
  };
}

/** Call it for both pages before the call, with the same `network`, so that no packet finds a way around. */
export async function routeCall(page: Page, network: { isCut: boolean; relays: { close(): void }[] }, isOwnLine: boolean) {
  /** "udp" candidates get the address of a relay; all others are left out */
  const behindRelay = async (candidate: string) => {
    const parts = candidate.split(' ');
    if (parts[2]?.toLowerCase() !== 'udp' || !/^\d+\.\d+\.\d+\.\d+$/.test(parts[4] ?? '')) return undefined;
    const between = relay(String(parts[4]), Number(parts[5]), () => network.isCut);
    network.relays.push(between);
    parts[5] = String(await between.port);
    return parts.join(' ');
  };
  const passOn = async (text: string, server: WebSocketRoute) => {
    const frame = JSON.parse(text);
    if (frame.t === 'sdp') frame.description.sdp = frame.description.sdp.replace(/a=candidate.*\r\n/g, '');
    if (frame.t === 'ice') {
      const candidate = await behindRelay(frame.candidate.candidate);
      if (!candidate) return;
      frame.candidate.candidate = candidate;
    }
    server.send(JSON.stringify(frame));
  };
  await page.routeWebSocket(/\/ws\/room$/, (socket) => {
    const server = socket.connectToServer();
    socket.onMessage((text) => {
      if (!(isOwnLine && network.isCut)) void passOn(String(text), server);
    });
    server.onMessage((text) => {
      if (!(isOwnLine && network.isCut)) socket.send(text);
    });
  });
}

/** The network of the first page can be cut. */
export async function cuttableCall(page: Page, peer: Page): Promise<Line> {
  const network = { isCut: false, relays: [] as { close(): void }[] };
  await routeCall(page, network, true);
  await routeCall(peer, network, false);
  return {
    cut() {
      network.isCut = true;
    },
    mend() {
      network.isCut = false;
    },
    close() {
      for (const { close } of network.relays) close();
    },
  };
}
