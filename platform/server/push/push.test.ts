import { expect, test } from 'vitest';
import type { ImMessage } from '@/im/types';
import { pushPayload } from './sendPush';

const from = { sendID: '2', senderNickname: 'Ben', groupID: '' };
const text = { contentType: 101, textElem: { content: 'hi' } };
const packet = { contentType: 110, customElem: { data: '{"customType":930}', extension: '', description: 'x' } };

test.each([
  ['a text', { ...from, ...text }, 'Ben', { conversationID: 'si_1_2', senderID: '2', contentType: 101, text: 'hi' }],
  [
    'money',
    { ...from, ...packet },
    'Ben',
    { conversationID: 'si_1_2', senderID: '2', contentType: 110, customType: 930 },
  ],
  [
    'a group',
    { ...from, ...text, groupID: '7' },
    'Walks',
    { conversationID: 'sg_7', contentType: 101, text: 'Ben: hi' },
  ],
])('%s is pushed with what the worker words it from', (_, message, title, data) => {
  expect(JSON.parse(JSON.stringify(pushPayload('1', message as ImMessage, 'Walks', 3)))).toEqual({
    title,
    body: '',
    badge: 3,
    data,
  });
});
