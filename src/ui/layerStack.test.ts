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
  const uncover = coverLayers();
  const later = open('dialog');
  const question = open('alertdialog');
  expect([before, later, question].map(({ isWaiting }) => isWaiting())).toEqual([true, true, false]);
  uncover();
  expect([before, later, question].map(({ isWaiting }) => isWaiting())).toEqual([false, false, false]);
});
