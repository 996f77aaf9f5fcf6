// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest';
import { clearFormerChats, keepChatsOfExpired, takeOverChats } from './formerChats';

const deleteSdkDatabases = vi.hoisted(() => vi.fn(async () => 1));
vi.mock('@/diagnostics/localDbCleanup', () => ({ deleteSdkDatabases }));

const UNSENT = 'vrel:unstoredtexts:alice:1';

beforeEach(() => {
  localStorage.clear();
  localStorage.setItem(UNSENT, 'a text');
  vi.clearAllMocks();
});

test('who signs out leaves nothing of his chats behind, but what only this browser has', () => {
  const kept = ['vrel.theme', 'alice_quickReplies'];
  for (const key of ['vrel:draftledger:alice', 'vq.openPayments', ...kept]) localStorage.setItem(key, '[]');
  keepChatsOfExpired('');
  clearFormerChats();
  expect(Object.keys(localStorage).sort()).toEqual(['alice_quickReplies', 'vrel.theme', 'vrel_expired_user']);
  expect(deleteSdkDatabases).toHaveBeenCalled();
});

test('what was not sent when a session expired waits for its writer alone', () => {
  keepChatsOfExpired('alice');
  clearFormerChats();
  takeOverChats('alice');
  expect(localStorage.getItem(UNSENT)).toBe('a text');
  keepChatsOfExpired('alice');
  takeOverChats('ben');
  expect(localStorage.getItem(UNSENT)).toBeNull();
});
