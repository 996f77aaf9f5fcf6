// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { StartupItem } from './startupRules';

const bodies: Blob[] = [];
/**
 * What the faked beacon answers. False makes sendItems report a refusal, so the batch goes to the
 * stored queue; the body is recorded either way.
 */
let accepted = true;
const items = async (): Promise<StartupItem[][]> =>
  Promise.all(
    bodies.map(async (body) => {
      const text = await new Response(await readBytes(body)).text();
      return (JSON.parse(text) as { items: StartupItem[] }).items;
    }),
  );
const readBytes = (blob: Blob) =>
  new Promise<ArrayBuffer>((resolve) => {
    const reader = new FileReader();
    reader.onload = () => resolve(reader.result as ArrayBuffer);
    reader.readAsArrayBuffer(blob);
  });

beforeEach(() => {
  // The module under test keeps its report and the core's state in module variables, so each test
  // needs a fresh copy: a second start in the same copy returns at once.
  vi.resetModules();
  vi.useFakeTimers();
  bodies.length = 0;
  accepted = true;
  localStorage.clear();
  document.body.innerHTML = '<div id="root"></div>';
  vi.stubGlobal('matchMedia', () => ({ matches: false }));
  // With no resource entries, a script that is declared on the page gets the page's age as its
  // time.
  const timeline = { getEntriesByType: () => [], getEntriesByName: () => [] };
  vi.stubGlobal('performance', Object.assign(Object.create(performance), timeline));
  Object.assign(navigator, {
    sendBeacon: (_: string, body: Blob) => {
      bodies.push(body);
      return accepted;
    },
  });
});
afterEach(() => {
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

test('the final sample waits for something to tap and for the message core', async () => {
  const { startStartupReport, reportWasmSettled } = await import('./startupReport');
  startStartupReport('1a2b3c4d');
  document.getElementById('root')?.append(document.createElement('button'));
  await vi.advanceTimersByTimeAsync(10);
  expect(bodies).toHaveLength(0);
  reportWasmSettled(true, { dl: 120, ini: 30 });
  // This also passes the 120-second deadline: the final sample is out by then, so no second body
  // follows.
  await vi.advanceTimersByTimeAsync(130_000);
  vi.useRealTimers();
  expect(await items()).toMatchObject([[{ ver: '1a2b3c4d', done: true, m: { wdl: 120, wini: 30 } }]]);
});

test('a page that is left early sends a partial sample; one that was refused goes with the next', async () => {
  const { startStartupReport } = await import('./startupReport');
  startStartupReport('#!');
  accepted = false;
  dispatchEvent(new Event('pagehide'));
  // Comes within the two-second gap after the first partial sample, so it adds no body.
  dispatchEvent(new Event('beforeunload'));
  expect(bodies).toHaveLength(1);

  // A fresh copy stands for the next page load; localStorage still holds the refused sample.
  vi.resetModules();
  accepted = true;
  const next = await import('./startupReport');
  next.startStartupReport('2');
  next.reportNoWasmExpected();
  document.getElementById('root')?.append(document.createElement('input'));
  await vi.advanceTimersByTimeAsync(10);
  vi.useRealTimers();
  expect((await items()).at(-1)).toMatchObject([
    { ver: 'unknown', done: false },
    { ver: '2', done: true },
  ]);
});

test('the first script of the page reports a start in which the app never came', async () => {
  vi.stubGlobal('__VREL_COMMIT__', 'c1');
  vi.stubGlobal('__VREL_API_BASE__', '/api');
  document.head.innerHTML = '<script type="module" src="/assets/index-1.js"></script>';
  await import('./bootSentinel');
  dispatchEvent(new Event('pagehide'));
  dispatchEvent(new Event('beforeunload'));
  vi.useRealTimers();
  // Copies of startupReport from earlier tests still listen on the window and may send as well, so
  // only this test's version counts.
  const sent = (await items()).flat().filter(({ ver }) => ver === 'c1');
  expect(sent).toMatchObject([{ done: false, m: { r_entry: expect.any(Number) } }]);
});
