// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { HOUR_MS } from '@/base/durations';

test('the same words are the same request until there is an answer, also for the next page', async () => {
  const GONE = new Error('gone');
  let page = await import('./unsentText');
  /** Gives the IDs under which this came to the server. */
  const send = async (content: string, ...failures: Error[]) => {
    const requestIDs: string[] = [];
    const arrive = async (requestID: string) => {
      requestIDs.push(requestID);
      const failure = failures.shift();
      if (failure) throw failure;
    };
    await page.sendOnce('m1.', content, arrive, (error) => error === GONE).catch(() => {});
    return requestIDs;
  };

  const [first] = await send('Yes!', new Error('timeout'));
  vi.resetModules();
  page = await import('./unsentText');
  expect(await send('Yes!')).toEqual([first]);
  // it was out, and has been deleted
  const [again, second] = await send('Yes!', GONE, new Error('timeout'));
  expect(again).toBe(first);
  expect(await send('Yes!')).toEqual([second]);

  const seen = [first, second];
  const expectNew = async (content: string) => {
    const [requestID] = await send(content);
    expect(seen).not.toContain(requestID);
    seen.push(requestID);
  };
  page.endRequest('m1.');
  await expectNew('Yes!');
  await expectNew('No');
  await expectNew('Yes!');
  page.keepUnsentText('m1.', '');
  await expectNew('Yes!');
  page.endAllRequests();
  await expectNew('Yes!');
  vi.setSystemTime(Date.now() + 12 * HOUR_MS);
  await expectNew('Yes!');
});
