// @vitest-environment jsdom
import { act, renderHook } from '@testing-library/react';
import { expect, test } from 'vitest';
import { saveDraft } from '@/conversations/draftSaver';
import type { ImMessage } from '@/im/types';
import { clearStoredConversation, dropDeletedStoredMessage } from '@/messages/useMessageStore';
import { useWritingAbout } from './useWritingAbout';

const message = (clientMsgID: string) => ({ clientMsgID, contentType: 101, seq: 1, sendTime: 1 }) as ImMessage;

test.each(['replyTo', 'editing'] as const)('%s ends with its message, and with no other', (what) => {
  const chosen = message(what);
  const { result } = renderHook(() => useWritingAbout('chat'));
  act(() => result.current[1]({ [what]: chosen }));
  act(() => dropDeletedStoredMessage('another'));
  act(() => clearStoredConversation('chat', 99));
  expect(result.current[0]).toEqual({ [what]: chosen });
  act(() => dropDeletedStoredMessage(chosen.clientMsgID));
  expect(result.current[0]).toEqual({});
});

test('an answer that is left with the chat has its quote at the next visit, a later text has none', () => {
  const visit = () => renderHook(() => useWritingAbout('left'));
  const first = visit();
  act(() => first.result.current[1]({ replyTo: message('asked') }));
  saveDraft('left', 'Yes, and');
  first.unmount();
  const second = visit();
  expect(second.result.current[0].replyTo?.clientMsgID).toBe('asked');
  second.unmount();
  saveDraft('left', '');
  visit().unmount();
  saveDraft('left', 'By the way');
  expect(visit().result.current[0]).toEqual({});
});
