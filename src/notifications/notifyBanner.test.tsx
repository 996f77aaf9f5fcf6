// @vitest-environment jsdom
import { act, renderHook } from '@testing-library/react';
import { createElement } from 'react';
import { expect, test, vi } from 'vitest';
import { PageContext } from '@/mobile/shell/frame/pageContext';
import { offerNotificationsAfterFirstMessage, useNotifyBanner } from './notifyBanner';

vi.mock('./permission', () => ({ useNotificationPermission: () => ({ state: 'default', request: vi.fn() }) }));

test('the question does not push the chats down while somebody looks at them', () => {
  const list = { active: true };
  const { result, rerender } = renderHook(useNotifyBanner, {
    wrapper: ({ children }) => createElement(PageContext, { value: { ...list, isRoot: true } }, children),
  });
  const show = (active: boolean) => {
    list.active = active;
    rerender();
  };
  offerNotificationsAfterFirstMessage();
  act(() => void dispatchEvent(new Event('vrelmoot:first-message')));
  expect(result.current.visible).toBe(false);
  show(false);
  show(true);
  expect(result.current.visible).toBe(true);
  act(() => result.current.close());
  show(false);
  show(true);
  expect(result.current.visible).toBe(false);
});
