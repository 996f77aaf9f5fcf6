/** Works on a long chat in the real storage and tells how long it took, with the SQL that it ran. */
import { methods } from '@/localdb/methods';
import { openDatabase } from '@/localdb/openDatabase';

const CHAT = 'si_ann_ben';
const CHAT_LENGTH = 100_000;
const BATCH = 500;
const PAGE = 20;
const RUNS = 80;

/** The SQL of one method call and its time in ms. */
export interface Work {
  name: 'fill' | 'page' | 'batch';
  statements: string[];
  time: number;
}

export interface BrowserWork {
  work: Work[];
  /** How much of a large file is read to open it, in %. */
  openingShare: number;
}

const work: Work[] = [];

async function measure(name: Work['name'], call: () => Promise<{ errCode: number }>): Promise<void> {
  const entry: Work = { name, statements: [], time: 0 };
  work.push(entry);
  const start = performance.now();
  const { errCode } = await call();
  entry.time = performance.now() - start;
  if (errCode !== 0) throw new Error(`${name} answered ${errCode}`);
}

function batchAfter(seq: number): string {
  const messages = Array.from({ length: BATCH }, (_, index) => {
    const sendTime = 1.7e12 + (seq + index) * 60_000;
    return {
      clientMsgID: sendTime.toString(16).padStart(12, '0') + crypto.randomUUID().replaceAll('-', '').slice(12),
      serverMsgID: crypto.randomUUID().replaceAll('-', ''),
      sendID: index % 3 ? 'ann' : 'ben',
      recvID: index % 3 ? 'ben' : 'ann',
      senderNickname: 'Ann',
      contentType: 101,
      content: JSON.stringify({ content: 'Shall we meet at the station? '.repeat(1 + (index % 5)) }),
      isRead: true,
      status: 2,
      seq: seq + index + 1,
      sendTime,
      createTime: sendTime,
      attachedInfo: '{}',
      ex: '',
    };
  });
  return JSON.stringify(messages);
}

/** Opens the file again, grown by this many bytes, and shows a chat: the share of the pages that this reads, in %. */
async function readToOpen(growth: number): Promise<number> {
  const filler = { clientMsgID: 'long', seq: 1, sendTime: 1, content: 'x'.repeat(growth) };
  const { errMsg } = await methods.insertMessage('si_ann_cho', JSON.stringify(filler));
  if (errMsg) throw new Error(`the file did not grow: ${errMsg}`);
  await methods.close();
  let pagesRead = 0;
  const { get, getAll } = IDBObjectStore.prototype;
  IDBObjectStore.prototype.get = function (key) {
    pagesRead++;
    return get.call(this, key);
  };
  IDBObjectStore.prototype.getAll = function (range) {
    const pages = getAll.call(this, range);
    pages.addEventListener('success', () => {
      pagesRead += pages.result.length;
    });
    return pages;
  };
  await methods.initDB('bench', '');
  await methods.getMessageListNoTime(CHAT, PAGE);
  Object.assign(IDBObjectStore.prototype, { get, getAll });
  return (100 * pagesRead) / (growth / 8192);
}

async function run(): Promise<BrowserWork> {
  await methods.initDB('bench', '');
  const database = await openDatabase();
  const exec = database.exec;
  database.exec = async (sql, parameters) => {
    const results = await exec(sql, parameters);
    // only what succeeded: the database may try what needs a table that is not there yet
    work.at(-1)?.statements.push(sql);
    return results;
  };
  let seq = 0;
  const insert = (name: Work['name']) => {
    const messages = batchAfter(seq);
    seq += BATCH;
    return measure(name, () => methods.batchInsertMessageList(CHAT, messages));
  };
  while (seq < CHAT_LENGTH) await insert('fill');
  for (let index = 0; index < RUNS; index++) {
    const start = CHAT_LENGTH - index * PAGE;
    await measure('page', () => methods.getMessageList(CHAT, PAGE, 0, start, 'x', false));
  }
  for (let index = 0; index < RUNS; index++) await insert('batch');
  return { work, openingShare: await readToOpen(100_000_000) };
}

self.postMessage(await run());
