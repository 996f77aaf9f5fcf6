// @vitest-environment jsdom
import { beforeEach, expect, test } from 'vitest';
import { ignoreSecondTaps } from './secondTaps';

let reached: string[];
beforeEach(() => {
  document.body.innerHTML = `
    <div id="stack"></div>
    <section data-vq-role="page">
      <header class="vq-topbar"><button id="back" class="vq-iconbtn"></button></header><button id="row"></button>
    </section>
    <section data-vq-role="page">
      <header class="vq-topbar"><button id="nextBack" class="vq-iconbtn"></button></header>
      <button id="photo"></button><button id="call" data-danger="true"></button>
    </section>
    <div class="vq-overlay"><button id="item"></button></div>
    <div class="vq-overlay"><div role="alertdialog"><button id="answer"></button></div></div>
    <div class="vq-overlay"><div role="alertdialog">
      <button id="cancel"></button><button id="delete" class="vq-btn--danger"></button>
    </div></div>
    <div class="vq-overlay"><header class="vq-topbar"><button id="close" class="vq-iconbtn"></button></header><div class="vq-pad"><button id="key"></button></div></div>`;
  reached = [];
  for (const button of document.querySelectorAll('button')) {
    button.addEventListener('click', ({ target }) => reached.push((target as Element).id));
  }
  return ignoreSecondTaps();
});

function tap(id: string, at: number, { x = 200, detail = 1 } = {}) {
  const click = new MouseEvent('click', { bubbles: true, cancelable: true, clientX: x, clientY: 500, detail });
  Object.defineProperty(click, 'timeStamp', { value: at });
  document.getElementById(id)?.dispatchEvent(click);
}

const touch = (id: string) =>
  document.getElementById(id)?.dispatchEvent(new MouseEvent('pointerdown', { bubbles: true }));

test.each([
  ['the menu that has opened, by a double tap', 'row', 'item', 300, false],
  ['the menu that has opened, by whoever knows it', 'row', 'item', 500, true],
  ['the red button that has come under the finger', 'row', 'delete', 1400, false],
  ['the red button, once the question was read', 'row', 'delete', 1600, true],
  ['the harmless button beside it', 'row', 'cancel', 500, true],
  ['the page below an answered question', 'delete', 'row', 1400, false],
  ['the next sheet after a question', 'cancel', 'close', 1400, false],
  ['a key of the PIN after a question', 'cancel', 'key', 500, true],
  ['the next question', 'answer', 'cancel', 500, true],
  ['what lies there on the next page, by whoever knows the way', 'row', 'photo', 250, true],
  ['a call that would begin there', 'row', 'call', 1400, false],
  ['a call that would begin there, once the same page has moved on', 'photo', 'call', 1400, false],
  ['the page below, after an answer on a page', 'call', 'row', 700, true],
  ['the way back, page after page', 'back', 'nextBack', 100, true],
  ['the way back, below a layer that had one there', 'close', 'back', 300, false],
  ['the same button', 'row', 'row', 100, true],
])('%s', (_, first, second, ms, isReached) => {
  tap(first, 5000);
  tap(second, 5000 + ms);
  expect(reached).toEqual(isReached ? [first, second] : [first]);
});

test('a tap at another place and a key of the keyboard always count', () => {
  tap('row', 5000);
  tap('delete', 5100, { x: 250 });
  tap('row', 5200, { x: 250, detail: 0 });
  expect(reached).toEqual(['row', 'delete', 'row']);
});

test('a tap does not reach the screen that has come under the finger, nor does the next one', () => {
  touch('row');
  tap('cancel', 5000);
  tap('delete', 6400);
  expect(reached).toEqual([]);
});

test('a finger that comes down beside a page that slides in is meant for that page', () => {
  touch('stack');
  tap('photo', 5000);
  expect(reached).toEqual(['photo']);
});

test('what is tapped again while its page leaves does not reach the page below', () => {
  tap('photo', 5000);
  document.getElementById('photo')?.closest('section')?.setAttribute('data-anim', 'leave');
  tap('row', 7000);
  expect(reached).toEqual(['photo']);
});
