// @vitest-environment jsdom
import { act, renderHook } from '@testing-library/react';
import type { ReactNode } from 'react';
import { beforeEach, expect, test } from 'vitest';
import { PageContext } from './pageContext';
import { useClosePage } from './useClosePage';
import { createNavState, popPage, pushPage, useNavStore } from './useNavStore';

const paths = () => useNavStore.getState().stacks.chats.map(({ path }) => path);

beforeEach(() => useNavStore.setState(createNavState('')));

/** The hook in a page that is on top, or covered. */
function renderPage(below?: `/group/${string}/manage`) {
  // The wrapper reads this variable on each render, so setActive has to rerender for the hook to
  // see a change.
  let active = true;
  const wrapper = ({ children }: { children: ReactNode }) => (
    <PageContext value={{ active, isRoot: false }}>{children}</PageContext>
  );
  const { result, rerender } = renderHook(() => useClosePage(below), { wrapper });
  return {
    // The callback is read at the time of the call, since a rerender may have replaced it.
    close: () => act(() => result.current()),
    setActive(value: boolean) {
      active = value;
      rerender();
    },
  };
}

test('a covered page closes when the user is back on it, and nothing else closes before', () => {
  pushPage('/group/g/manage');
  const page = renderPage();
  pushPage('/group/g/members');
  page.setActive(false);
  // Not on top, the hook only notes that the close is due; its effect carries it out once active
  // is true again.
  page.close();
  expect(paths()).toEqual(['/chats', '/group/g/manage', '/group/g/members']);
  act(() => void popPage());
  page.setActive(true);
  expect(paths()).toEqual(['/chats']);
});

test.each([
  ['closes with it when it lies right under it', '/group/g/manage', ['/chats', '/chat/c']],
  ['stays when it is another one', '/group/other/manage', ['/chats', '/chat/c', '/group/g/manage']],
] as const)('the page below %s', (_, below, expected) => {
  pushPage('/chat/c');
  pushPage('/group/g/manage');
  pushPage('/group/g/members');
  const page = renderPage(below);
  page.close();
  // A second call finds the page no longer on top and pops nothing; otherwise /chat/c would go too
  // in the first case.
  page.close();
  expect(paths()).toEqual(expected);
});
