// @vitest-environment jsdom
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { i18n, initI18n } from '@/i18n/i18n';
import { acceptConfirm, cancelConfirm } from './feedback';
import { TextField } from './TextField';
import { useFeedbackStore } from './useFeedbackStore';
import { useTextEdit } from './useTextEdit';

beforeEach(async () => {
  if (!i18n.isInitialized) await initI18n({ lng: 'en', resources: {} }, []);
});
afterEach(cleanup);

/** What a page that edits a text publishes. */
const published: string[] = [];

function Editor({ saved }: { saved: string }) {
  const edit = useTextEdit(saved);
  const publish = async () => {
    if (await edit.mayReplace()) published.push(edit.text);
  };
  return (
    <>
      <TextField {...edit.field} ariaLabel="Text" />
      <button type="button" disabled={!edit.isChanged} onClick={() => void publish()}>
        Publish
      </button>
    </>
  );
}

const field = () => screen.getByRole<HTMLInputElement>('textbox');
const button = () => screen.getByRole<HTMLButtonElement>('button');
const answer = (settle: () => unknown) => act(async () => void settle());

test('an editor that was left open never puts the old text back unasked', async () => {
  const { rerender } = render(<Editor saved="Meet at 5" />);
  rerender(<Editor saved="Meet at 6" />);
  expect([field().value, button().disabled]).toEqual(['Meet at 6', true]);

  fireEvent.input(field(), { target: { value: 'Meet at 6, room 2' } });
  rerender(<Editor saved="Called off" />);
  expect([field().value, button().disabled]).toEqual(['Meet at 6, room 2', false]);
  await answer(() => fireEvent.click(button()));
  expect(useFeedbackStore.getState().confirm).not.toBeNull();
  await answer(cancelConfirm);
  expect(published).toEqual([]);
  await answer(() => fireEvent.click(button()));
  await answer(acceptConfirm);
  expect(published).toEqual(['Meet at 6, room 2']);

  // its own event, or a save whose answer was lost
  rerender(<Editor saved="Meet at 6, room 2" />);
  expect(button().disabled).toBe(true);
});
