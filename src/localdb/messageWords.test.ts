import { expect, test, vi } from 'vitest';
import type { DbResult } from './dbResult';
import { methods } from './methods';

vi.mock('./openSqlite', () => import('./memorySqlite'));

async function call(method: keyof typeof methods, ...params: unknown[]) {
  const answer = await (methods[method] as (...args: unknown[]) => Promise<DbResult>)(...params);
  if (answer.errCode === 10001) throw new Error(`${method}: ${answer.errMsg}`);
  return answer;
}

async function noteAll() {
  while ((await call('noteMessages', 30)).data !== 0);
}

async function search(word: string, types: number[], conversationID = ''): Promise<string[]> {
  const asked = [conversationID, JSON.stringify(types), JSON.stringify([word]), Number.MAX_SAFE_INTEGER, 0, 1e6];
  let answer = await call('searchNotedMessages', ...asked);
  if (answer.errCode !== 0) {
    await noteAll();
    answer = await call('searchNotedMessages', ...asked);
  }
  const { messages }: { messages: { clientMsgID: string }[] } = JSON.parse(String(answer.data));
  return messages.map(({ clientMsgID }) => clientMsgID).sort();
}

/** Each line is one word, as different keyboards write it. */
const WORDS = [
  ['zoë', 'Zoe', 'ZOË', 'zoe\u0308'],
  ["isn't", 'isn’t', 'Isnʼt'],
  ['２３', '23'],
  ['ПРИвет', 'привет'],
  ['水'],
  ['q'],
  ['👩‍👩‍👧'],
];

const wrapped = (originalMsg: object) => JSON.stringify({ customType: 300, originalMsg });

const KINDS = [
  { type: 101, content: (text: string) => ({ content: text }) },
  { type: 106, content: (text: string) => ({ text, atUserList: ['zoe'], isAtSelf: false }) },
  { type: 105, content: (text: string) => ({ fileName: text, sourceUrl: '/23/q.pdf' }) },
  { type: 114, content: (text: string) => ({ text: '', quoteMessage: { textElem: { content: text }, sendID: 'q' } }) },
  { type: 102, content: () => ({ sourcePicture: { url: '/23/q.png' } }) },
  // a message that was saved
  { type: 110, content: (text: string) => ({ data: wrapped({ textElem: { content: text } }), description: 'zoe' }) },
];

interface Known {
  chat: string;
  type: number;
  /** the lines of `WORDS` that it shows */
  shown: number[];
  seq: number;
}

function randomFrom(seed: number) {
  let state = seed;
  return (below: number) => {
    state = (state * 1_103_515_245 + 12_345) % 2_147_483_648;
    return Math.floor((state / 2_147_483_648) * below);
  };
}

test('after any changes a search finds what a plain scan finds', async () => {
  const seed = Number(process.env.SEED ?? 1);
  console.info(`SEED=${seed}`);
  const random = randomFrom(seed);
  const known = new Map<string, Known>();
  let made = 0;

  function write(kindIndex = random(KINDS.length)) {
    const kind = KINDS[kindIndex] ?? KINDS[0];
    const shown = WORDS.flatMap((_, line) => (random(4) === 0 ? [line] : []));
    const text = shown.map((line) => WORDS[line]?.[random(WORDS[line].length)]).join(' – ');
    const isPicture = kind?.type === 102;
    const row = {
      contentType: kind?.type,
      content: JSON.stringify(kind?.content(text)),
      // Only pictures show what stands there.
      ex: JSON.stringify({ caption: isPicture ? text : 'zoe 23 q' }),
    };
    return { kindIndex, type: kind?.type ?? 0, shown, row };
  }

  function messagesFor(chat: string, count: number) {
    return Array.from({ length: count }, () => {
      const { type, shown, row } = write();
      made += 1;
      const seq = random(5) === 0 ? 0 : made;
      known.set(`m${made}`, { chat, type, shown, seq });
      return { clientMsgID: `m${made}`, seq, status: seq ? 2 : 3, sendTime: random(1000), ...row };
    });
  }

  const chats = ['si_ann_ben', "si_ann_o'hara", 'sg_1', 'sg_2'];
  const forget = (isGone: (message: Known, id: string) => boolean) => {
    for (const [id, message] of known) if (isGone(message, id)) known.delete(id);
  };
  const changes: ((chat: string, id: string) => Promise<unknown>)[] = [
    (chat) => call('insertMessage', chat, JSON.stringify(messagesFor(chat, 1)[0])),
    (chat) => call('batchInsertMessageList', chat, JSON.stringify(messagesFor(chat, 1 + random(700)))),
    async (chat, id) => {
      const message = known.get(id);
      if (!message) return;
      const { shown, row } = write(KINDS.findIndex(({ type }) => type === message.type));
      message.shown = shown;
      await call('updateMessage', chat, id, JSON.stringify(row));
    },
    async (chat, id) => {
      const seq = known.get(id)?.seq;
      if (!known.delete(id)) return;
      const recalled = JSON.stringify({ status: 4, content: '', ex: '' });
      await (seq ? call('updateMessageBySeq', chat, seq, recalled) : call('updateMessage', chat, id, recalled));
    },
    async (chat, id) => {
      if (known.delete(id)) await call('deleteConversationMsgs', chat, JSON.stringify([id]));
    },
    async (chat) => {
      if (random(4) > 0 || ![...known.values()].some((message) => message.chat === chat)) return;
      forget((message) => message.chat === chat);
      await call('deleteConversationAllMessages', chat);
    },
    async (chat, id) => {
      const upTo = known.get(id)?.seq;
      if (!upTo || random(4) > 0) return;
      forget((message) => message.chat === chat && message.seq > 0 && message.seq <= upTo);
      await call('deleteMessagesUpTo', chat, upTo, 1);
    },
    async () => {
      if (random(8) > 0) return;
      forget(({ seq }) => seq > 0);
      await call('deleteServerMessages');
    },
    () => call('noteMessages', 1),
    async () => {
      await call('close');
      await call('initDB', 'ann', '');
    },
  ];

  await call('initDB', 'ann', '');
  for (let round = 0; round < 40; round += 1) {
    for (let step = 0; step < 10; step += 1) {
      const chat = chats[random(chats.length)] ?? '';
      const ids = [...known].filter(([, message]) => message.chat === chat).map(([id]) => id);
      await changes[random(changes.length)]?.(chat, ids[random(ids.length)] ?? '');
    }
    const line = random(WORDS.length);
    const word = WORDS[line]?.[random(WORDS[line].length)] ?? '';
    const types = KINDS.filter(() => random(2) === 0).map(({ type }) => type);
    const chat = random(2) ? (chats[random(chats.length)] ?? '') : '';
    const expected = [...known].filter(
      ([, message]) => message.shown.includes(line) && types.includes(message.type) && (!chat || message.chat === chat),
    );
    expect(await search(word, types, chat), `SEED=${seed}, round ${round}, "${word}"`).toEqual(
      expected.map(([id]) => id).sort(),
    );
  }
});

test('a history cleared right after the start leaves none of its words', async () => {
  await call('initDB', 'ann', '');
  const store = (clientMsgID: string, seq: number, text: string) => {
    const content = JSON.stringify({ content: text });
    const message = { clientMsgID, seq, status: 2, contentType: 101, content, sendTime: seq };
    return call('insertMessage', 'si_ann_cleared', JSON.stringify(message));
  };
  await store('before', 1, 'harbour');
  await noteAll();
  await call('close');
  await call('initDB', 'ann', '');
  await call('deleteMessagesUpTo', 'si_ann_cleared', 1, 1);
  await store('after', 2, 'meadow');
  expect(await search('harbour', [101])).toEqual([]);
  expect(await search('meadow', [101])).toEqual(['after']);
});

test('what an older release of the app has stored meanwhile is noted anew', async () => {
  await call('initDB', 'ann', '');
  const position = (createTime: number) =>
    JSON.stringify({ tableName: 'sync', entityID: 'ann', versionID: '', version: 1, createTime, uidList: [] });
  const text = { clientMsgID: 'old', seq: 1, status: 2, contentType: 101, content: '{"content":"lighthouse"}' };
  await call('insertMessage', 'si_ann_old', JSON.stringify({ ...text, sendTime: 1 }));
  await call('setVersionSync', position(1));
  await noteAll();
  // As a release would that knows nothing of the words: a new connection, the same tables.
  await call('close');
  await call('initDB', 'ann', '');
  await methods.exec(`
    INSERT INTO chat_logs_si_ann_old (client_msg_id, seq, status, content_type, content, send_time)
      VALUES ('older', 2, 2, 101, '{"content":"lighthouse"}', 2);
    UPDATE local_sync_version SET create_time = 2`);
  await call('close');
  await call('initDB', 'ann', '');
  expect(await search('Lighthouse', [101])).toEqual(['old', 'older']);
  await call('setVersionSync', position(3));
  await call('close');
  await call('initDB', 'ann', '');
  expect((await call('searchNotedMessages', '', '[101]', '["lighthouse"]', 9, 0, 9)).errCode).toBe(0);
});
