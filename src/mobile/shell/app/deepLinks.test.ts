import { beforeEach, expect, test, vi } from 'vitest';
import { unansweredInvite } from '@/store/unansweredInvite';
import { createLaunchUrlQueue, offerPageLink, parseDeepLink } from './deepLinks';

const link = (token: string, host = 'vrelmoot.com') => `https://${host}/#/join/group?t=${token}`;

test.each([
  ['an invite link', link('abcd-_12'), 'abcd-_12'],
  [
    'with slashes after the path, capitals in the host',
    'https://APP.Vrelmoot.COM/x?y#/join/group//?t=abcdefgh',
    'abcdefgh',
  ],
  ['the longest token', link('a'.repeat(128)), 'a'.repeat(128)],
  ['a token too long', link('a'.repeat(129)), undefined],
  ['a token too short', link('abcdefg'), undefined],
  ['a token with a dot', link('abc.defgh'), undefined],
  ['another host', link('abcdefgh', 'vrelmoot.com.evil.example'), undefined],
  ['no https', link('abcdefgh').replace('https', 'http'), undefined],
  ['a longer path', 'https://vrelmoot.com/#/join/group/x?t=abcdefgh', undefined],
  ['a token outside the fragment', 'https://vrelmoot.com/?t=abcdefgh#/join/group', undefined],
  ['no address', 'join', undefined],
])('%s', (_, url, token) => {
  expect(parseDeepLink(url)?.token).toBe(token);
});

const stored = new Map<string, string>();
const storage = {
  read: (key: string) => stored.get(key) ?? null,
  write: (key: string, text: string) => stored.set(key, text),
};
let time = 0;
/** A page of the same tab. */
const openPage = () => createLaunchUrlQueue(parseDeepLink, storage, () => time);

beforeEach(() => {
  stored.clear();
  time = 1_000_000;
});

test('the link that launched the app is followed once, however often the page reloads', () => {
  const first = openPage();
  expect(first.offer(link('waiting1'), 'launch')).toBe(true);
  const second = openPage();
  expect(second.offer(link('waiting1'), 'launch')).toBe(true);
  expect(second.take()?.token).toBe('waiting1');
  expect(second.take()).toBeNull();
  expect(openPage().offer(link('waiting1'), 'launch')).toBe(false);
  expect(openPage().offer(link('waiting1'), 'open')).toBe(true);
});

test('the same link twice counts once, another one takes its place', () => {
  const queue = openPage();
  const listener = vi.fn();
  queue.subscribe(listener);
  queue.offer(link('first-one'), 'open');
  time += 2999;
  expect(queue.offer(link('first-one'), 'open')).toBe(false);
  expect(queue.offer(link('other-one'), 'open')).toBe(true);
  expect(listener).toHaveBeenCalledTimes(2);
  expect(queue.take()?.token).toBe('other-one');
  time += 3000;
  expect(queue.offer(link('other-one'), 'open')).toBe(true);
});

test('an invite link waits for whoever has to sign in first, also when the page begins anew', () => {
  vi.stubGlobal('location', { hash: '#/join/group?t=signed-out' });
  vi.stubGlobal('sessionStorage', { getItem: storage.read, setItem: storage.write });
  offerPageLink();
  expect(unansweredInvite.read()).toBe('signed-out');
  vi.unstubAllGlobals();
});
