// @vitest-environment jsdom
import { act, fireEvent, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import type { Moment } from '@/api/momentsApi';
import { initI18n } from '@/i18n/i18n';
import { CommentSheet, useCommentSheet } from './CommentSheet';
import { momentsStore } from './momentsStore';

vi.stubGlobal('CSS', { escape: (text: string) => text });

function Feed() {
  const { target, open, close } = useCommentSheet();
  return (
    <>
      {['snow', 'tea'].map((momentID) => (
        <button key={momentID} type="button" onClick={() => open({ momentID })}>
          {momentID}
        </button>
      ))}
      <CommentSheet target={target} onClose={close} />
    </>
  );
}

test('a comment is kept until it has arrived, and closes no field in which more is written', async () => {
  await initI18n({ lng: 'en', resources: {} }, []);
  const post = {} as Moment;
  momentsStore.setState({ byId: { snow: post, tea: post } });
  let arrive = (_: boolean) => {};
  vi.spyOn(momentsStore, 'addComment').mockImplementation(() => new Promise((resolve) => (arrive = resolve)));
  render(<Feed />);
  const field = () => screen.queryByRole<HTMLTextAreaElement>('textbox')?.value;
  const open = (post: string) => fireEvent.click(screen.getByText(post));
  const write = (value: string) => fireEvent.input(screen.getByRole('textbox'), { target: { value } });
  const send = () => fireEvent.keyDown(screen.getByRole('textbox'), { key: 'Enter' });

  open('snow');
  write('Sledges out!');
  send();
  open('tea');
  // as the next page would, if the app ended now
  open('snow');
  expect(field()).toBe('Sledges out!');
  open('tea');
  write('Green');
  await act(async () => arrive(true));
  expect(field()).toBe('Green');
  send();
  write('Green, please');
  await act(async () => arrive(true));
  expect(field()).toBe('Green, please');
  send();
  await act(async () => arrive(true));
  expect(field()).toBeUndefined();
  open('snow');
  expect(field()).toBe('');
});
