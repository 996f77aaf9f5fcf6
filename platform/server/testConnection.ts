import { onTestFinished } from 'vitest';
import WebSocket from 'ws';

interface CustomPayload {
  customType: string | number;
  // biome-ignore lint/suspicious/noExplicitAny: the content depends on the type
  [field: string]: any;
}

/** A connected device: hears what the business side sends through the IM side. */
export async function connect(url: string, imToken: string) {
  const socket = new WebSocket(`${url.replace('http', 'ws')}/ws`);
  // biome-ignore lint/suspicious/noExplicitAny: frames of every kind
  const frames: any[] = [];
  const waiting = new Set<() => void>();
  socket.on('message', (data) => {
    frames.push(JSON.parse(data.toString()));
    for (const look of waiting) look();
  });
  onTestFinished(() => socket.terminate());
  await new Promise((resolve) => socket.once('open', resolve));
  socket.send(JSON.stringify({ t: 'hello', v: 1, token: imToken, since: 0, epoch: '', background: false }));

  const next = <T>(pick: (frame: (typeof frames)[number]) => T | undefined) =>
    new Promise<T>((resolve) => {
      const look = () => {
        for (const [index, frame] of frames.entries()) {
          const found = pick(frame);
          if (found === undefined) continue;
          frames.splice(index, 1);
          waiting.delete(look);
          return resolve(found);
        }
      };
      waiting.add(look);
      look();
    });

  await next((frame) => (frame.t === 'welcome' ? true : undefined));
  let requests = 0;
  return {
    next,
    request: (m: string, p: unknown) => {
      requests += 1;
      const id = requests;
      socket.send(JSON.stringify({ t: 'req', id, m, p }));
      return next((frame) => (frame.t === 'res' && frame.id === id ? frame : undefined));
    },
    nextCustom: (customType: string | number) =>
      next((frame): CustomPayload | undefined => {
        const data = frame.k === 'message' && frame.d.message.customElem?.data;
        const payload = data && JSON.parse(data);
        return payload?.customType === customType ? payload : undefined;
      }),
    nextSignal: () => next((frame) => (frame.k === 'OnRecvCustomBusinessMessage' ? frame.d : undefined)),
    nextBusiness: (key: string) =>
      next((frame) => (frame.k === 'OnRecvCustomBusinessMessage' && frame.d.key === key ? frame.d.data : undefined)),
  };
}
