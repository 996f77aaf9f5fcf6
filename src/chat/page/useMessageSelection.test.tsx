// @vitest-environment jsdom
import { act, renderHook } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { collectWithToast } from '@/chat/actions/forward';
import { initI18n } from '@/i18n/i18n';
import type { ImMessage } from '@/im/types';
import { useMessageSelection } from './useMessageSelection';

vi.mock('@/chat/actions/forward');

const text = (clientMsgID: string) => ({ clientMsgID, contentType: 101, status: 2 }) as ImMessage;

test('messages that were dealt with end their own selection, not one that was begun meanwhile', async () => {
  await initI18n({ lng: 'en', resources: {} }, []);
  const messages = [text('a'), text('b')];
  const options = { conversationID: 'c', messages, imageGroups: new Map(), privileged: false };
  const { result } = renderHook(() => useMessageSelection(options));
  const selected = () => [...(result.current.rows?.selected ?? [])];
  const start = (id: string) => act(() => result.current.start([text(id)]));
  /** gives what lets the answer arrive */
  const collect = () => {
    let arrive = () => {};
    vi.mocked(collectWithToast).mockReturnValueOnce(new Promise((resolve) => (arrive = resolve)));
    act(() => result.current.bottomBar?.props.onCollect());
    return () => act(async () => arrive());
  };

  start('a');
  const arrive = collect();
  start('b');
  await arrive();
  expect(selected()).toEqual(['b']);
  await collect()();
  expect(selected()).toEqual([]);
});
