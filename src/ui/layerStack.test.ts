// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { coverLayers, openLayer } from './layerStack';

function open(role: string) {
  const element = document.createElement('div');
  element.setAttribute('role', role);
  element.className = 'vq-overlay';
  document.body.append(element);
  const close = openLayer({ element, dismiss: () => {} });
  return { close, isWaiting: () => element.hasAttribute('data-covered') };
}

test('sheets wait below what takes the whole screen, also one that opens meanwhile; a question does not', () => {
  const before = open('dialog');
  const uncover = coverLayers({ takesNew: true });
  const later = open('dialog');
  const question = open('alertdialog');
  expect([before, later, question].map(({ isWaiting }) => isWaiting())).toEqual([true, true, false]);
  uncover();
  expect([before, later, question].map(({ isWaiting }) => isWaiting())).toEqual([false, false, false]);
});

test('a call over a picture over a sheet: each brings back what it has covered', () => {
  const sheet = open('dialog');
  const uncoverPicture = coverLayers();
  const menu = open('dialog');
  const endCall = coverLayers({ takesNew: true });
  const states = () => [sheet, menu].map(({ isWaiting }) => isWaiting());
  expect(states()).toEqual([true, true]);
  endCall();
  expect(states()).toEqual([true, false]);
  uncoverPicture();
  expect(states()).toEqual([false, false]);
});

test('nobody reaches the pages below what takes the whole screen; afterwards the focus is back', async () => {
  document.body.insertAdjacentHTML('beforeend', '<div class="vq-stack"><button>Photo</button></div>');
  const pages = document.querySelector('.vq-stack');
  const photo = document.querySelector('button');
  photo?.focus();
  const uncover = coverLayers();
  expect(pages?.hasAttribute('inert')).toBe(true);
  // as the browser does with what goes out of reach
  photo?.blur();
  open('dialog').close();
  expect(pages?.hasAttribute('inert')).toBe(true);
  uncover();
  await Promise.resolve();
  expect(pages?.hasAttribute('inert')).toBe(false);
  expect(document.activeElement).toBe(photo);
});

test('whoever typed into a sheet before a call types on in the same field, also after a tap beside it', () => {
  const sheet = document.createElement('div');
  sheet.innerHTML = '<input name="amount"><input name="note">';
  document.body.append(sheet);
  const close = openLayer({ element: sheet, dismiss: () => {} });
  const field = () => document.activeElement?.getAttribute('name');
  expect(field()).toBe('amount');
  for (const name of ['note', 'amount', 'note']) {
    sheet.querySelector<HTMLElement>(`[name="${name}"]`)?.focus();
    const endCall = coverLayers({ takesNew: true });
    (document.activeElement as HTMLElement).blur();
    endCall();
    expect(field()).toBe(name);
  }
  close();
});
