export interface HistoryRow {
  clientMsgID: string;
  seq: number;
  sendTime: number;
  status: number;
}

/** A method and its arguments behind the chat's ID. */
type Write = [method: string, ...params: string[]];

function randomNumbers(seed: number): (below: number) => number {
  let state = seed;
  return (below) => {
    state = (Math.imul(state, 48271) >>> 0) % 2147483647;
    return state % below;
  };
}

/**
 * A chat as it comes about: messages arrive one by one or in pages of older history, own ones wait, fail or get their
 * number later, some are deleted, and the device's clock is not the server's.
 */
export function randomHistory(seed: number): { writes: Write[]; pageSize: number } {
  const random = randomNumbers(seed);
  const writes: Write[] = [];
  const unsent: string[] = [];
  let oldest = 200;
  let newest = 200;
  let made = 0;
  const row = (seq: number, status: number): HistoryRow => ({
    clientMsgID: `${random(1000)}-${made++}`,
    seq,
    sendTime: 1000 + (seq || newest) * 10 + random(seq ? 10 : 400),
    status,
  });
  for (let step = 0; step < 30; step++) {
    const kind = random(5);
    if (kind === 0) {
      const older = Array.from({ length: 1 + random(8) }, () => row(--oldest, random(6) ? 2 : 4));
      writes.push(['batchInsertMessageList', JSON.stringify(older)]);
    } else if (kind === 1) {
      newest += 1 + random(2);
      writes.push(['insertMessage', JSON.stringify(row(newest, 2))]);
    } else if (kind === 2 && unsent.length > 0) {
      const [id = ''] = unsent.splice(random(unsent.length), 1);
      writes.push(['updateMessage', id, JSON.stringify({ seq: ++newest, status: 2 })]);
    } else {
      const own = row(0, random(2) ? 1 : 3);
      if (random(2)) unsent.push(own.clientMsgID);
      writes.push(['insertMessage', JSON.stringify(own)]);
    }
  }
  return { writes, pageSize: 1 + random(9) };
}

/** The IDs, oldest first: by number, and what has none behind the greatest number that was there when it was written. */
export function expectedHistory(writes: Write[]): string[] {
  const rows = new Map<string, HistoryRow & { anchor: number }>();
  const latest = () => Math.max(0, ...[...rows.values()].map(({ seq }) => seq));
  for (const [method, first = '', changes = ''] of writes) {
    const known = rows.get(first);
    if (method === 'updateMessage' && known) rows.set(first, { ...known, ...JSON.parse(changes) });
    else for (const row of [JSON.parse(first)].flat()) rows.set(row.clientMsgID, { ...row, anchor: latest() });
  }
  return [...rows.values()]
    .sort((a, b) => {
      const [placeA, placeB] = [a.seq || a.anchor + 0.5, b.seq || b.anchor + 0.5];
      return placeA - placeB || a.sendTime - b.sendTime || (a.clientMsgID < b.clientMsgID ? -1 : 1);
    })
    .map(({ clientMsgID }) => clientMsgID);
}
