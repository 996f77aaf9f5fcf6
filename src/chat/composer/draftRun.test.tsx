// @vitest-environment jsdom

import { answerTables } from '@platform/server/answers';
import { addDraftEndpoints, draftTables } from '@platform/server/chats/draftEndpoints';
import { openDatabase } from '@platform/server/database';
import type { Endpoints } from '@platform/server/http/endpoints';
import type { Platform } from '@platform/server/platform';
import { createRandom } from '@platform/server/testRandom';
import { act, type RenderHookResult, renderHook } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import type { ComposerInputHandle } from './useComposerText';

/* One person writes in one chat on two devices with two tabs each, while these lose their connection and answers get
   lost. More of it, or one run again:
   DRAFT_RUNS=500 DRAFT_SEED=7 npx vitest run src/chat/composer/draftRun.test.tsx */
const RUNS = Number(process.env.DRAFT_RUNS ?? 12);
/**
 * By default the seeds run from 1 to 12. Each restarts the random numbers and has a chat of its
 * own, while server and devices carry on from run to run.
 */
const FIRST_SEED = Number(process.env.DRAFT_SEED ?? 1);
const STEPS = 40;
const ME = 'me';

type Post = (path: string, body: object) => Promise<{ data: unknown }>;
type Signal = { conversationID: string; text: string; hasDraft: boolean; updatedAt: number; truncated: boolean };

/** The drafts as the platform keeps them. */
function startServer(tell: (signal: Signal) => void) {
  // The platform's own draft endpoints run over a database in memory; the platform around them is
  // cut down to membership and signals.
  const db = openDatabase(':memory:');
  db.exec(draftTables + answerTables);
  // Takes the place of HTTP: the endpoints register their answers by path, and `ask` looks them
  // up.
  const answers = new Map<string, (body: { deviceID: string }) => unknown>();
  const im = { takesPart: () => true, signal: (_: string[], signal: Signal) => tell(signal) };
  addDraftEndpoints(
    { db, im } as unknown as Platform,
    {
      // The device goes into the session instead of the body. The trip through JSON drops
      // undefined fields before the schema sees them, as a real request would.
      user: (path: string, schema: { parse(body: unknown): object }, answer: (body: object, who: object) => unknown) =>
        answers.set(path, ({ deviceID, ...body }) =>
          answer(schema.parse(JSON.parse(JSON.stringify(body))), { userID: ME, session: { deviceID } }),
        ),
    } as unknown as Endpoints,
  );
  return { ask: (path: string, body: { deviceID: string }) => answers.get(path)?.(body), close: () => db.close() };
}

interface Device {
  isOnline: boolean;
  /**
   * Common to both tabs of a device, like the browser's local storage. `sdkDrafts` is shared in
   * the same way.
   */
  storage: Map<string, string>;
  sdkDrafts: Map<string, string>;
  tabs: Tab[];
}

interface Tab {
  device: Device;
  /** another tab has written */
  hear(key: string): void;
  /**
   * Each tab has its own instance of the modules, so two tabs meet only through the device's maps
   * and the server.
   */
  sync: typeof import('@/store/draftSync');
  useComposerDraft: typeof import('./useComposerDraft').useComposerDraft;
  /**
   * Missing while the chat is closed in this tab; the module state of the tab stays.
   */
  field?: Field;
}

interface Field {
  text: string;
  hook: RenderHookResult<ReturnType<Tab['useComposerDraft']>, unknown>;
}

/** A page of the app with modules of its own. */
async function openTab(device: Device, post: Post): Promise<void> {
  const listeners = new Set<(key: string) => void>();
  const hear = (key: string) => {
    for (const listener of listeners) listener(key);
  };
  // Makes the imports below build new modules. `doMock` affects only later imports, so the mocks
  // have to stand between this and them.
  vi.resetModules();
  vi.doMock('@/chat/bubbles/RichText', () => ({ messageTextOf: () => '' }));
  vi.doMock('@/api/client', () => ({ businessApi: { post } }));
  vi.doMock('@/im/imsdk', () => ({
    IMSDK: {
      getMultipleConversation: async ([id = '']) => ({
        data: [{ conversationID: id, draftText: device.sdkDrafts.get(id) ?? '' }],
      }),
      setConversationDraft: async ({ conversationID = '', draftText = '' }) =>
        void device.sdkDrafts.set(conversationID, draftText),
    },
  }));
  vi.doMock('@/base/storage', async (original) => ({
    ...(await original<object>()),
    readLocal: (key: string) => device.storage.get(key) ?? null,
    writeLocal: (key: string, value: string) => {
      device.storage.set(key, value);
      // Like a storage event, this skips the writing tab and reaches the other one later. The tabs
      // are looked up on each write, so one that opened afterwards is told too.
      for (const other of device.tabs) if (other.hear !== hear) setTimeout(other.hear, 1, key);
      return true;
    },
    removeLocal: (key: string) => void device.storage.delete(key),
    onLocalChange: (keyOf: () => string, run: () => void) => {
      // `keyOf` is asked on every write, so a key that changes is followed.
      listeners.add((key) => key === keyOf() && run());
    },
  }));
  const { useComposerDraft } = await import('./useComposerDraft');
  const sync = await import('@/store/draftSync');
  const { useUserStore } = await import('@/store/useUserStore');
  useUserStore.getState().updateSelfInfo({ userID: ME });
  device.tabs.push({ device, hear, sync, useComposerDraft });
}

function openField({ useComposerDraft }: Tab, chat: string): Field {
  // Text that the draft logic puts into the field is reported back through `keepText`, as a real
  // input reports a change. Before the first render there is no `shown` to report to.
  const write = (text: string) => {
    field.text = text;
    shown?.keepText(text);
  };
  const input = { current: { getText: () => field.text, setText: write } as ComposerInputHandle };
  const field = { text: '' } as Field;
  let shown: ReturnType<typeof useComposerDraft> | undefined;
  field.hook = renderHook(() => {
    const draft = useComposerDraft(chat, input, { onBegin: () => {}, onFollow: () => {} });
    // as the input does, which is there before any effect writes into it
    if (!shown) field.text = draft.initialDraft;
    shown = draft;
    return draft;
  });
  return field;
}

/**
 * Moves the faked clock and lets promises settle between timers, within `act` so that React
 * applies the updates.
 */
const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));

afterEach(() => {
  vi.useRealTimers();
  vi.resetModules();
});

test('what was typed last in a field is never missing, and all fields come to the same text', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date', 'performance'] });
  const devices: Device[] = [0, 1].map(() => ({
    isOnline: true,
    storage: new Map(),
    sdkDrafts: new Map(),
    tabs: [],
  }));
  // Replaced for each seed. The closures below read the variable itself and so follow along.
  let random = createRandom(0);
  const oneOf = <T,>(list: T[]) => list[random.below(list.length)] as T;
  const server = startServer((signal) => {
    for (const { isOnline, tabs } of devices) {
      // The writer's own tabs are told as well. Delays of 0 to 49 ms let signals overtake each
      // other, and a device that is offline at this moment misses the signal.
      if (isOnline) for (const { sync } of tabs) setTimeout(() => void sync.applyDraftPush(signal), random.below(50));
    }
  });
  for (const device of devices) {
    const post: Post = async (path, body) => {
      const wait = () => new Promise((resolve) => setTimeout(resolve, random.below(200)));
      await wait();
      // Lost on the way there: the server knows nothing of it.
      if (!device.isOnline || random.chance(0.05)) throw new Error('Network Error');
      const data = server.ask(path, { ...body, deviceID: `${devices.indexOf(device)}` });
      await wait();
      // Lost on the way back: the server has already answered, so the client sees a failure for a
      // write that went through.
      if (!device.isOnline || random.chance(0.05)) throw new Error('Network Error');
      return { data };
    };
    // One after the other, because each call resets the modules and mocks that the next one sets
    // up again.
    for (let tab = 0; tab < 2; tab += 1) await openTab(device, post);
  }
  const tabs = devices.flatMap((device) => device.tabs);
  const connect = (device: Device) => {
    device.isOnline = true;
    for (const { sync } of device.tabs) void sync.reconcileDraftsOnColdStart();
  };

  for (let seed = FIRST_SEED; seed < FIRST_SEED + RUNS; seed += 1) {
    random = createRandom(seed);
    const chat = `si_me_${seed}`;
    const log: string[] = [];
    /** typed, and neither deleted nor sent by anybody who saw them */
    const live = new Set<string>();
    const fieldOf = (tab: Tab): Field => {
      tab.field ??= openField(tab, chat);
      return tab.field;
    };
    const write = (tab: Tab, text: string) => {
      const field = fieldOf(tab);
      // A word that leaves the text was deleted by somebody who saw it, so it is no longer
      // expected. The dot that ends each word keeps 'w1.' from being found in 'w12.'.
      for (const word of field.text.split(/\s/)) if (!text.includes(word)) live.delete(word);
      field.text = text;
      act(() => field.hook.result.current.keepText(text));
    };
    const close = (tab: Tab) => {
      tab.field?.hook.unmount();
      tab.field = undefined;
    };
    for (let step = 0; step < STEPS; step += 1) {
      const tab = oneOf(tabs);
      const name = `${devices.indexOf(tab.device)}.${tab.device.tabs.indexOf(tab)}`;
      const word = `w${step}.`;
      // 0 to 3 append a word, 4 puts it in place of the text, 5 empties the field, 6 does so as
      // for a sent text, 7 closes the field, 8 and 9 switch the connection.
      const dice = random.below(10);
      const before = tab.field?.text;
      if (dice < 5) {
        live.add(word);
        write(tab, dice < 4 ? `${fieldOf(tab).text} ${word}`.trim() : word);
      } else if (dice < 7) {
        write(tab, '');
        if (dice === 6) act(() => tab.field?.hook.result.current.clearSent());
      } else if (dice < 8) close(tab);
      else if (tab.device.isOnline) tab.device.isOnline = false;
      else connect(tab.device);
      log.push(
        `${name} ${dice} ${JSON.stringify(before)} -> ${JSON.stringify(tab.field?.text)} ${tab.device.isOnline}`,
      );
      // A request waits up to 199 ms each way, so after 0 or 20 ms it is mostly still under way,
      // while 2000 ms let it finish.
      await pass(oneOf([0, 20, 300, 2000, 5000]));
    }
    // Opens the fields that are closed, so that all four are compared.
    tabs.forEach(fieldOf);
    // Repeated because reconciling may fail too: even online, a request is lost with a chance of 1
    // - 0.95 * 0.95, nearly 10%.
    for (let round = 0; round < 6; round += 1) {
      await pass(40_000);
      devices.forEach(connect);
    }
    await pass(40_000);
    const shown = tabs.map((tab) => fieldOf(tab).text);
    // Absence from a single field is enough to count as missing.
    const missing = [...live].filter((word) => !shown.every((text) => text.includes(word)));
    // Closed and given time before the check, so that what this seed left running does not reach
    // into the next.
    tabs.forEach(close);
    await pass(5000);
    expect(
      { missing, texts: new Set(shown).size },
      `DRAFT_SEED=${seed}\n${log.join('\n')}\n${shown.join('\n--\n')}`,
    ).toEqual({
      missing: [],
      texts: 1,
    });
  }
  server.close();
});
