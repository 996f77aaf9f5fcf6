// @vitest-environment jsdom
import { afterEach, expect, test, vi } from 'vitest';
import { localKeysLike, onLocalChange, readLocal, removeLocalLives, writeLocal } from './storage';

afterEach(() => {
  vi.restoreAllMocks();
  localStorage.clear();
});

test('what a full storage refuses lives as long as the page, or until another tab has written it', () => {
  const setItem = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new Error('full');
  });
  const heard = vi.fn();
  const stop = onLocalChange(() => 'vrel.theme', heard);
  expect(writeLocal('vrel.theme', 'dark')).toBe(false);
  expect([readLocal('vrel.theme'), localKeysLike('vrel.theme')]).toEqual(['dark', ['vrel.theme']]);
  setItem.mockRestore();
  localStorage.setItem('vrel.theme', 'light');
  dispatchEvent(new StorageEvent('storage', { key: 'vrel.theme' }));
  expect(readLocal('vrel.theme')).toBe('light');
  expect(heard).toHaveBeenCalledTimes(2);
  stop();
});

test('the end of a life takes all that is declared so, and nothing else', () => {
  const kept = ['ann_quickReplies', 'vrel.theme'];
  for (const key of [...kept, 'vq.openPayments', 'vrel:draftledger:ann', 'vrel:draftledger:ben']) {
    localStorage.setItem(key, '[]');
  }
  removeLocalLives('chats');
  expect(Object.keys(localStorage).sort()).toEqual(kept);
});
