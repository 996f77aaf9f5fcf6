// @vitest-environment jsdom
import { render } from '@testing-library/react';
import { expect, test } from 'vitest';
import type { ImMessage } from '@/im/types';
import { ArrivalVoice } from './ArrivalVoice';

test('what others write is read out, also several messages at once, but nothing that was there before', () => {
  const now = Date.now();
  const text = (content: string, sendTime: number, sendID = 'ben') =>
    ({
      clientMsgID: content,
      contentType: 101,
      sendID,
      senderNickname: 'Ben',
      sendTime,
      textElem: { content },
    }) as ImMessage;
  const before = [text('old', now - 60_000)];
  const { container, rerender } = render(<ArrivalVoice messages={before} selfID="ann" />);
  expect(container.textContent).toBe('');
  const later = [text('one', now + 1000), text('two', now + 2000), text('mine', now + 3000, 'ann')];
  rerender(<ArrivalVoice messages={[...before, ...later]} selfID="ann" />);
  expect([...container.querySelectorAll('p')].map((line) => line.textContent)).toEqual(['Ben: one', 'Ben: two']);
});
