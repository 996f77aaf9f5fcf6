// @vitest-environment jsdom
import { renderHook } from '@testing-library/react';
import { beforeEach, expect, test, vi } from 'vitest';
import type { ImMessage } from '@/im/types';
import { PageContext } from '@/mobile/shell/frame/pageContext';
import { finishEdit, isEditOvertaken } from './unfinishedEdits';
import { useComposerDraft } from './useComposerDraft';

const drafts = vi.hoisted(() => ({ saved: '', isPending: false, shown: { text: '', localOnly: false } }));
vi.mock('@/conversations/draftSaver', () => ({
  draftTextOf: () => drafts.saved,
  saveDraft: (_: string, text: string) => {
    drafts.saved = text;
    drafts.isPending = true;
  },
  flushAllDrafts: async () => undefined,
  useDraftState: () => drafts.shown,
}));

const message = { clientMsgID: 'm1', textElem: { content: 'as sent' } } as ImMessage;

/** An input with its draft, in a chat whose saved draft is `saved`. */
function openChat(saved = '') {
  drafts.saved = saved;
  drafts.isPending = false;
  drafts.shown = { text: saved, localOnly: false };
  const input = { text: saved };
  const type = (text: string) => {
    input.text = text;
    hook.result.current.keepText(text);
  };
  const handle = {
    current: {
      focus: () => undefined,
      blur: () => undefined,
      getText: () => input.text,
      setText: type,
      insertText: () => undefined,
      deleteBackward: () => undefined,
    },
  };
  const page = { active: true };
  const onBegin = vi.fn();
  const onFollow = vi.fn();
  const changes = { onBegin, onFollow };
  const hook = renderHook(
    ({ editing }: { editing?: ImMessage }) => useComposerDraft('c1', handle, { editing, ...changes }),
    {
      initialProps: {},
      wrapper: ({ children }) => <PageContext value={{ active: page.active, isRoot: false }}>{children}</PageContext>,
    },
  );
  const cover = (isCovered: boolean) => {
    page.active = !isCovered;
    hook.rerender({});
  };
  const receive = (text: string) => {
    if (!drafts.isPending) drafts.saved = text;
    drafts.shown = { text, localOnly: false };
    hook.rerender({});
  };
  return { hook, input, type, receive, cover, onBegin, onFollow };
}

beforeEach(() => finishEdit(message));

test('a draft from another device replaces only what nobody changed here', () => {
  const { input, type, receive } = openChat('milk');
  receive('milk, bread');
  expect(input.text).toBe('milk, bread');
  // sent there
  receive('');
  expect(input.text).toBe('');
  receive('milk, bread');
  type('milk, bread and tea');
  receive('nothing');
  expect(input.text).toBe('milk, bread and tea');
});

test('a draft that was typed here goes at once when it is sent from another device', () => {
  const { input, type, receive } = openChat();
  vi.spyOn(document, 'hasFocus').mockReturnValue(true);
  type('on my way');
  drafts.isPending = false;
  receive('');
  expect([input.text, drafts.saved]).toEqual(['', '']);
});

test('what was sent from the same chat on a page above is gone here too', () => {
  const { input, type, cover } = openChat();
  type('half a sentence');
  cover(true);
  drafts.saved = '';
  cover(false);
  expect(input.text).toBe('');
});

test('what a draft answers is asked for with each draft from elsewhere, and noted with one that begins here', () => {
  const { hook, type, receive, cover, onBegin, onFollow } = openChat();
  cover(true);
  // an answer without a word yet
  cover(false);
  expect(onFollow).not.toHaveBeenCalled();
  type('h');
  type('half a sentence');
  expect(onBegin).toHaveBeenCalledTimes(1);
  drafts.isPending = false;
  receive('');
  expect(onFollow).toHaveBeenCalledTimes(1);
  receive('begun there');
  expect(onFollow).toHaveBeenCalledTimes(2);
  cover(true);
  // the same text, which may answer another message now
  cover(false);
  expect(onFollow).toHaveBeenCalledTimes(3);
  hook.rerender({ editing: message });
  receive('sent there');
  expect([onBegin.mock.calls.length, onFollow.mock.calls.length]).toEqual([1, 3]);
});

test('the draft rests while a message is edited and is there again afterwards', () => {
  const { hook, input, type } = openChat('half a thought');
  hook.rerender({ editing: message });
  expect(input.text).toBe('as sent');
  type('as meant');
  expect(drafts.saved).toBe('half a thought');
  hook.rerender({});
  expect(input.text).toBe('half a thought');
  // the edit was neither stored nor given up
  hook.rerender({ editing: message });
  expect(input.text).toBe('as meant');
});

test('an edit follows the message until something is typed, and knows when it was overtaken', () => {
  const { hook, input, type } = openChat();
  const saying = (content: string) => ({ ...message, textElem: { content } }) as ImMessage;
  hook.rerender({ editing: message });
  hook.rerender({ editing: saying('corrected') });
  expect(input.text).toBe('corrected');
  type('corrected twice');
  expect(isEditOvertaken(saying('corrected'))).toBe(false);
  hook.rerender({ editing: saying('by a colleague') });
  expect([input.text, isEditOvertaken(saying('by a colleague'))]).toEqual(['corrected twice', true]);
});

test('a text that could not be sent comes back unless something else was written', () => {
  const { hook, input, type } = openChat();
  hook.result.current.giveBack('first');
  expect(input.text).toBe('first');
  type('second');
  hook.result.current.giveBack('first');
  expect([input.text, drafts.saved]).toEqual(['second', 'second']);
});
