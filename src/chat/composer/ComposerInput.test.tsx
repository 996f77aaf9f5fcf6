// @vitest-environment jsdom
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { createRef } from 'react';
import { beforeEach, expect, test, vi } from 'vitest';
import { ComposerInput } from './ComposerInput';
import type { ComposerInputHandle } from './useComposerText';

const onDraftChange = vi.fn();
const onSend = vi.fn();
const handle = createRef<ComposerInputHandle>();

const area = () => screen.getByRole<HTMLTextAreaElement>('textbox');
/**
 * Gives null instead of throwing, since an empty field has no send button and the tests check for
 * that.
 */
const sendButton = () => screen.queryByRole<HTMLButtonElement>('button', { name: 'send' });
const write = (value: string) => fireEvent.input(area(), { target: { value } });

/**
 * The limit of 10 is what the last test counts against.
 */
function open(initialDraft: string) {
  const calls = { onDraftChange, onSend, onType: () => undefined };
  render(<ComposerInput ref={handle} initialDraft={initialDraft} maxChars={10} {...calls} />);
}

beforeEach(() => {
  vi.resetAllMocks();
  open('');
});

test('what an input method composes is no draft yet, and nothing is written into it', () => {
  fireEvent.compositionStart(area());
  write('ni');
  // Held back while composing: the field keeps "ni" until the composition ends. Then the held text
  // replaces it and is the only draft reported.
  handle.current?.setText('from elsewhere');
  expect(area().value).toBe('ni');
  expect(onDraftChange).not.toHaveBeenCalled();
  fireEvent.compositionEnd(area());
  expect(area().value).toBe('from elsewhere');
  expect(onDraftChange.mock.calls).toEqual([['from elsewhere']]);
});

test('the caret stands right without the focus, also where it would take that along, as on iPhones before 2025', () => {
  // beforeEach has already opened a field. It has to go, so that the new one is mounted with the
  // spy in place and is the only textbox.
  cleanup();
  const { setSelectionRange } = HTMLTextAreaElement.prototype;
  const placing = vi.spyOn(HTMLTextAreaElement.prototype, 'setSelectionRange');
  placing.mockImplementation(function (this: HTMLTextAreaElement, ...range) {
    // Plays a browser in which placing the caret also takes the focus, except in a hidden field.
    if (this.style.visibility !== 'hidden') this.focus();
    setSelectionRange.apply(this, range);
  });
  open('begun');
  expect(area().selectionStart).toBe(5);
  handle.current?.setText('ab', 1);
  // The caret starts at 1, after the "a". Each emoji is two UTF-16 units long, so two of them move
  // it to 5.
  handle.current?.insertText('🙂');
  handle.current?.insertText('🙂');
  expect([area().value, area().selectionStart]).toEqual(['a🙂🙂b', 5]);
  expect(document.activeElement).toBe(document.body);
});

test('a page that is hidden in the middle of a word keeps the word', () => {
  fireEvent.compositionStart(area());
  write('hel');
  // No compositionEnd comes first, so the unfinished word has to be reported by the hiding itself.
  fireEvent(window, new Event('pagehide'));
  expect(onDraftChange).toHaveBeenLastCalledWith('hel');
});

test('sends the trimmed text and is empty afterwards', () => {
  write(' \n ');
  expect(sendButton()).toBeNull();
  write(' hello\n');
  // The fallback satisfies the type; without a button the click would hit the field and the next
  // line would fail.
  fireEvent.click(sendButton() ?? area());
  expect(onSend.mock.calls).toEqual([['hello']]);
  expect(area().value).toBe('');
  expect(onDraftChange).toHaveBeenLastCalledWith('');
});

test('counts code points near the limit and sends nothing beyond it', () => {
  write('12345678');
  expect(screen.queryByText('input.counter')).toBeNull();
  // Ten code points but twelve UTF-16 units: exactly at the limit, so the counter shows and
  // sending still works.
  write('12345678🙂🙂');
  expect(screen.queryByText('input.counter')).not.toBeNull();
  expect(sendButton()?.disabled).toBe(false);
  write('12345678🙂🙂!');
  expect(sendButton()?.disabled).toBe(true);
});
