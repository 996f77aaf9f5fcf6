// @vitest-environment jsdom
import { act, renderHook } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { draftTextOf, saveDraft, useDraftVersion } from './draftSaver';

vi.mock('@/im/imsdk', () => ({ IMSDK: {} }));

test('a row that has shown a text while it was typed does not keep it when it is deleted at once', async () => {
  vi.useFakeTimers();
  const row = renderHook(() => {
    useDraftVersion('si_a_b');
    return draftTextOf('si_a_b');
  });
  saveDraft('si_a_b', 'no');
  row.rerender();
  expect(row.result.current).toBe('no');
  saveDraft('si_a_b', '');
  await act(() => vi.advanceTimersByTimeAsync(1500));
  expect(row.result.current).toBe('');
  vi.useRealTimers();
});
