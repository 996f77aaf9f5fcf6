/*
 * Checks what a push message carries and where one may be sent. The first test compares whole
 * payloads for a text, a custom message, a call and a group; the second tries addresses both by
 * their URL and through the agent that makes the connection.
 */
import { get } from 'node:https';
import { expect, test } from 'vitest';
import type { ImMessage } from '@/im/types';
import { isPushEndpoint, pushAgent } from './pushAddress';
import { pushPayload } from './sendPush';

const from = { sendID: '2', senderNickname: 'Ben', groupID: '' };
const text = { contentType: 101, textElem: { content: 'hi' } };
const packet = { contentType: 110, customElem: { data: '{"customType":930}', extension: '', description: 'x' } };

// The call goes in as type 200 and comes out as 205 with `isRinging`. In a group the sender's name
// moves into the text and `senderID` is left out.
test.each([
  ['a text', { ...from, ...text }, 'Ben', { conversationID: 'si_1_2', senderID: '2', contentType: 101, text: 'hi' }],
  [
    'money',
    { ...from, ...packet },
    'Ben',
    { conversationID: 'si_1_2', senderID: '2', contentType: 110, customType: 930 },
  ],
  [
    'a call',
    { ...from, ...packet, customElem: { ...packet.customElem, data: '{"customType":200}' } },
    'Ben',
    { conversationID: 'si_1_2', senderID: '2', contentType: 110, customType: 205, isRinging: true },
  ],
  [
    'a group',
    { ...from, ...text, groupID: '7' },
    'Walks',
    { conversationID: 'sg_7', contentType: 101, text: 'Ben: hi' },
  ],
])('%s is pushed with what the worker words it from', (_, message, title, data) => {
  // The round trip through JSON drops undefined fields, as sending does.
  expect(JSON.parse(JSON.stringify(pushPayload('1', message as ImMessage, 'Walks', 3)))).toEqual({
    title,
    body: '',
    badge: 3,
    data,
  });
});

test('nothing is pushed to this machine or its neighbours', async () => {
  // The number 2130706433 and the IPv6 form ending in 7f00:1 are both other spellings of
  // 127.0.0.1.
  const inner = ['127.0.0.1', '10.1.2.3', '192.168.1.1:8443', '[::1]', '[::ffff:7f00:1]', '2130706433', 'a.localhost'];
  expect(inner.filter((host) => isPushEndpoint(`https://${host}/push`))).toEqual([]);
  expect(isPushEndpoint('no address')).toBe(false);
  expect(isPushEndpoint('https://fcm.googleapis.com/fcm/send/x')).toBe(true);
  // a name of a neighbour
  const failure = new Promise((resolve) => get('https://localhost/', { agent: pushAgent }).on('error', resolve));
  expect(String(await failure)).toContain('no push service');
});
