/** Stands before the platform as a proxy or a hotel's network does, and gives single answers in its place. */
import { request as ask, createServer, type ServerResponse } from 'node:http';
import { type AddressInfo, connect } from 'node:net';

const page = (status: number, text: string) => (response: ServerResponse) =>
  response.writeHead(status, { 'content-type': 'text/html' }).end(`<!doctype html><title>${text}</title><h1>${text}`);

const FOREIGN_ANSWERS = {
  badGateway: page(502, 'Bad Gateway'),
  timeout: page(504, 'Gateway Timeout'),
  signInPage: page(200, 'Welcome to our WiFi'),
  empty: (response: ServerResponse) => response.writeHead(200).end(),
  /** breaks off: the app learns nothing */
  lost: (response: ServerResponse) =>
    response.writeHead(200, { 'content-length': 100 }).write('{', () => response.destroy()),
  /** breaks before its first byte: where the connection was in use already, the browser itself asks once more */
  repeated: (response: ServerResponse) => response.destroy(),
};

export type ForeignAnswer = keyof typeof FOREIGN_ANSWERS;
export const foreignAnswers = Object.keys(FOREIGN_ANSWERS) as ForeignAnswer[];

interface Spoil {
  /** in the address of the request */
  part: string;
  answer: ForeignAnswer;
  /** how many requests; all, until `mend`, with `Infinity` */
  times?: number;
  /** the request does not reach the platform; else it has been done when the answer is spoilt */
  isUndone?: boolean;
}

/** People open `url` in the place of the platform's own. */
export async function startGateway(platformUrl: string) {
  const { hostname, port } = new URL(platformUrl);
  let spoils: Required<Spoil>[] = [];

  const spoilFor = (address: string) => {
    const spoil = spoils.find(({ part, times }) => times > 0 && address.includes(part));
    if (spoil) spoil.times -= 1;
    return spoil;
  };

  const server = createServer((request, response) => {
    const { method, url = '', headers } = request;
    const spoil = spoilFor(url);
    const answerInstead = () => spoil && FOREIGN_ANSWERS[spoil.answer](response);
    if (spoil?.isUndone) {
      request.on('end', answerInstead).resume();
      return;
    }
    const passedOn = ask({ hostname, port, method, path: url, headers }, (answer) => {
      if (spoil) answer.on('end', answerInstead).resume();
      else answer.pipe(response.writeHead(answer.statusCode ?? 502, answer.headers));
    });
    passedOn.on('error', () => response.destroy());
    request.pipe(passedOn);
  });
  server.on('upgrade', ({ method, url, rawHeaders }, socket, head) => {
    const lines = rawHeaders.map((text, index) => (index % 2 ? `${text}\r\n` : `${text}: `));
    const inside = connect(Number(port), hostname, () => {
      inside.write(`${method} ${url} HTTP/1.1\r\n${lines.join('')}\r\n`);
      inside.write(head);
      inside.pipe(socket).pipe(inside);
    });
    inside.on('error', () => socket.destroy());
    socket.on('error', () => inside.destroy());
  });
  await new Promise<void>((resolve) => server.listen(0, resolve));

  return {
    url: `http://localhost:${(server.address() as AddressInfo).port}`,
    /** Gives how many more requests it is for. */
    spoil({ times = 1, isUndone = false, ...rest }: Spoil): () => number {
      const spoil = { times, isUndone, ...rest };
      spoils.push(spoil);
      return () => spoil.times;
    },
    mend() {
      spoils = [];
    },
    stop() {
      server.closeAllConnections();
      server.close();
    },
  };
}

export type Gateway = Awaited<ReturnType<typeof startGateway>>;
