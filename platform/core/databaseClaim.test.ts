import { expect, test, vi } from 'vitest';
import { claimDatabase } from './databaseClaim';

test('a browser that blocks all storage is not taken for one with many tabs', async () => {
  const request = () => Promise.reject(new DOMException('The request was denied.', 'SecurityError'));
  vi.stubGlobal('navigator', { locks: { request } });
  expect(await claimDatabase('alice')).toMatchObject({ prefix: '', isBlocked: true });
});
