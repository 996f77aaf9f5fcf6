// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest';
import { clearFormerChats, keepForReturn, takeOverChats } from './formerChats';

/**
 * `vi.mock` is moved above the imports, so the function its factory uses must be hoisted as well.
 */
const deleteSdkDatabases = vi.hoisted(() => vi.fn(async () => 1));
vi.mock('@/diagnostics/localDbCleanup', () => ({ deleteSdkDatabases, deleteIndexedDbQuietly: vi.fn() }));

const UNSENT = 'vrel:unstoredtexts:alice:1';

beforeEach(() => {
  localStorage.clear();
  // Put back before each test, so a missing entry later means that the code under test removed it.
  localStorage.setItem(UNSENT, 'a text');
  vi.clearAllMocks();
});

test('who signs out leaves nothing of his chats behind, but what only this browser has', () => {
  const kept = ['vrel.theme', 'alice_quickReplies'];
  for (const key of ['vrel:draftledger:alice', 'vq.openPayments', ...kept]) localStorage.setItem(key, '[]');
  clearFormerChats();
  // The unsent text is gone too, because no entry says that anybody may come back for it.
  expect(Object.keys(localStorage).sort()).toEqual(['alice_quickReplies', 'vrel.theme']);
  expect(deleteSdkDatabases).toHaveBeenCalled();
});

test.each(['chats', 'unsent'] as const)('%s that wait after the end of a session wait for one person alone', (what) => {
  localStorage.setItem('vq.openPayments', '[]');
  keepForReturn('alice', what);
  clearFormerChats();
  // Kept chats hold back the whole clearing; kept unsent texts let the databases and the open
  // payments go.
  expect(deleteSdkDatabases).toHaveBeenCalledTimes(what === 'chats' ? 0 : 1);
  expect(localStorage.getItem('vq.openPayments')).toBe(what === 'chats' ? '[]' : null);
  takeOverChats('alice');
  expect(localStorage.getItem(UNSENT)).toBe('a text');
  // Needed again: `takeOverChats` forgets the entry even when the same person returns.
  keepForReturn('alice', what);
  takeOverChats('ben');
  expect(localStorage.getItem(UNSENT)).toBeNull();
});

test.each([
  ['chats', { vrel_expired_user: 'alice', vrel_unsent_user: 'alice' }],
  ['unsent', { vrel_expired_user: '', vrel_unsent_user: 'alice' }],
  ['nothing', { vrel_expired_user: '', vrel_unsent_user: '' }],
])('%s that an earlier version of the app left waits as it did there', (kept, entries) => {
  for (const [key, value] of Object.entries(entries)) localStorage.setItem(key, value);
  clearFormerChats();
  // In the first row both entries name alice, and 'chats' is looked up first, so nothing is
  // deleted at the start.
  expect(deleteSdkDatabases).toHaveBeenCalledTimes(kept === 'chats' ? 0 : 1);
  expect(localStorage.getItem(UNSENT)).toBe(kept === 'nothing' ? null : 'a text');
  takeOverChats('ben');
  // The earlier entries must go as well, or they would be read again at the next start.
  expect(Object.keys(localStorage)).toEqual([]);
});
