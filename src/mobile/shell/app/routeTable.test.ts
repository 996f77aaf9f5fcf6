// @vitest-environment jsdom
import { expect, test } from 'vitest';
import type { PathOfPage } from '@/mobile/shell/frame/pagePaths';
import { matchRoute } from './routeTable';

const leads = <Path extends string>(path: PathOfPage<Path>): boolean => matchRoute(path) !== null;

test('the type check knows which paths lead to a page', () => {
  const id: string = 'c1';
  const part = id ? 'info' : 'media/files';
  expect([leads('/wallet'), leads(`/chat/${id}/${part}`), leads(`/moments?focus=${id}`)]).toEqual([true, true, true]);
  const misspelt = [
    // @ts-expect-error
    leads('/walet'),
    // @ts-expect-error
    leads(`/chat/${id}/inof`),
    // @ts-expect-error
    leads(`/group/${id}/members/${id}`),
    // @ts-expect-error
    leads(id),
  ];
  expect(misspelt).toEqual([false, false, false, false]);
});
